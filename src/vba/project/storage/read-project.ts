// Reads the macro project of an Office file, `vbaProject.bin`: the source of its modules,
// its code page and its constants. Compiled code is never looked at.

import {
  allEntries,
  type CompoundStorage,
  type CompoundStream,
} from "../../../core/office/compound/compound-file";
import { isCompoundFile, readCompound } from "../../../core/office/compound/read-compound";
import type { VbaModuleType } from "../../host";
import { largestModule, mostModules, type CompilerConstants } from "../../project-rules";
import { decoder, type Decode } from "./code-pages";
import { decompressVba } from "./compression";
import {
  ifSound,
  moduleDirectories,
  type DirectoryLayout,
  type DirectoryModule,
  type ModuleDirectory,
} from "./directory";
import { projectCodepage, readVbaProjectConstants } from "./project-information";
import { declaredTypes } from "./project-stream";

export const largestBinary = 8 * 1024 * 1024;

/** A module with all that its project tells about the place where it is stored. */
export type StoredVbaModule = Omit<DirectoryModule, "isStandard"> & {
  type: VbaModuleType;
  source: string;
};

export type StoredVbaProject = {
  codepage: number;
  modules: readonly StoredVbaModule[]; // in the order of the directory
  compilerConstants: CompilerConstants;
  /**
   * Positions in the unpacked `dir` stream, not in the file.
   */
  directoryLayout: DirectoryLayout;
};

export function readVbaBinary(bytes: Uint8Array): StoredVbaProject {
  return storedProject(openVbaBinary(bytes));
}

export function openVbaBinary(bytes: Uint8Array): CompoundStorage {
  // Size and signature are checked before anything is parsed. The `instanceof` also catches
  // callers that get round the types at run time.
  if (!(bytes instanceof Uint8Array) || bytes.length > largestBinary || !isCompoundFile(bytes))
    throw new Error("Invalid embedded VBA project.");
  return readCompound(bytes);
}

/**
 * The order matters: the code page comes from the directory and must be known before names,
 * sources and declarations can be decoded.
 */
export function storedProject(root: CompoundStorage): StoredVbaProject {
  const streams = streamsByPath(root);
  const packedDirectory = streams.get("vba/dir");
  if (!packedDirectory) throw new Error("VBA directory is missing.");
  const dir = Buffer.from(decompressVba(packedDirectory.read()));
  const codepage = projectCodepage(dir);
  const decode = decoder(codepage);
  const { layout, modules } = readModules(moduleDirectories(dir, decode), streams, decode);
  const declared = declaredTypes(streams.get("project"), decode);
  // `isStandard` is taken out of each module, and the more exact `type` stands in its place.
  return {
    codepage,
    modules: modules.map(({ isStandard, ...module }) => ({
      ...module,
      type: moduleType(declared.get(module.name.toLowerCase()), isStandard),
    })),
    compilerConstants: readVbaProjectConstants(dir, codepage),
    directoryLayout: layout,
  };
}

type Streams = ReadonlyMap<string, CompoundStream>;

function streamsByPath(root: CompoundStorage): Streams {
  const streams = new Map<string, CompoundStream>();
  for (const { path, entry } of allEntries(root)) {
    if (entry.type === "storage") continue;
    // Paths are compared in lower case, so "VBA/dir" is found as "vba/dir". Two streams that
    // differ only in case would be ambiguous and are refused.
    const key = path.join("/").toLowerCase();
    if (streams.has(key)) throw new Error("Duplicate VBA stream.");
    streams.set(key, entry);
  }
  return streams;
}

/**
 * Of all the places where the modules may be listed, one must lead to their source. A stranger's
 * project can list thousands, so together they unpack no more than one project can hold.
 */
function readModules(places: ModuleDirectory[], streams: Streams, decode: Decode) {
  // Shared by all places and never reset between them. Once it is used up, the next module that
  // unpacks to anything fails, and its place drops out.
  let left = mostModules * largestModule;
  function sourceOf({ streamName, sourceOffset }: DirectoryModule): string {
    const stream = streams.get(`vba/${streamName.toLowerCase()}`);
    if (!stream || sourceOffset >= stream.size) throw undecodable();
    const packed = stream.read().subarray(sourceOffset);
    const bytes = decompressVba(packed, Math.min(left, largestModule));
    left -= bytes.length;
    const source = decode(bytes);
    // The limit is checked again because UTF-8 can be longer: "€" is one byte in code page 1252
    // and three here.
    if (source.includes("\0") || Buffer.byteLength(source) > largestModule) throw undecodable();
    return source;
  }

  const found = places.flatMap(({ layout, modules }) => {
    if (!haveOwnNames(modules)) return [];
    // One module that can't be read discards its whole place. A place with no modules gives an
    // empty list, which still counts as found, so an empty project can be read.
    const read = ifSound(() => modules.map((each) => ({ ...each, source: sourceOf(each) })));
    return read ? [{ layout, modules: read }] : [];
  });
  // Two readable places are as bad as none, since nothing tells which one is meant.
  if (found.length !== 1) throw undecodable();
  return found[0]!;
}

function undecodable(): Error {
  return new Error("The VBA module directory could not be decoded unambiguously.");
}

function haveOwnNames(modules: readonly DirectoryModule[]): boolean {
  // Case is ignored, as in the lookup of declared types: "A" and "a" make a set of one for two
  // modules.
  return new Set(modules.map(({ name }) => name.toLowerCase())).size === modules.length;
}

function moduleType(declared: VbaModuleType | undefined, isStandard: boolean): VbaModuleType {
  // The directory knows only standard or not, so class, document and form all agree with
  // `isStandard` being false.
  if (declared && (declared === "standard") !== isStandard)
    throw new Error("VBA project item type does not match its directory.");
  // Without a declaration the finer type is unknown, and any module that isn't standard counts as
  // a document.
  return declared ?? (isStandard ? "standard" : "document");
}
