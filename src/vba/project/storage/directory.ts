// The `dir` stream of a macro project, unpacked: records that tell about the project, its
// references and its modules. Only the modules are taken apart here. Whatever else stands
// there is never touched, so positions are part of what is found.

import { isStoredName, mostModules } from "../../project-rules";
import { decodeUtf16, type Decode } from "./code-pages";

/** What each record begins with, in bytes: its kind and the length of its data. */
export const recordHeader = 6;
const largestRecord = 65_536;

/** The kinds of records, by what they hold. */
export const kinds = {
  codepage: 0x0003,
  version: 0x0009,
  constants: 0x000c,
  constantsUnicode: 0x003c,
  modules: 0x000f,
  projectCookie: 0x0013,
  name: 0x0019,
  nameUnicode: 0x0047,
  streamName: 0x001a,
  streamNameUnicode: 0x0032,
  description: 0x001c,
  descriptionUnicode: 0x0048,
  sourceOffset: 0x0031,
  helpContext: 0x001e,
  cookie: 0x002c,
  standard: 0x0021,
  notStandard: 0x0022, // a class, a document or a form: the PROJECT stream tells
  readOnly: 0x0025,
  private: 0x0028,
  moduleEnd: 0x002b,
  end: 0x0010,
} as const;

export type DirectoryModule = {
  name: string;
  streamName: string;
  sourceOffset: number; // in its stream, where the packed source begins
  isStandard: boolean;
  readOnly: boolean;
  directoryStart: number;
  directoryEnd: number;
};

export type DirectoryLayout = {
  countPosition: number; // of the number of modules, two bytes
  projectCookiePosition: number; // two bytes
  modulesStart: number;
  terminatorPosition: number;
};

export type ModuleDirectory = { layout: DirectoryLayout; modules: DirectoryModule[] };

const modulesHeader = Buffer.from([0x0f, 0, 2, 0, 0, 0]);
const mostPlaces = 32;

/**
 * Where the modules may be listed. Nothing tells it, and references can hold the same bytes
 * by chance: what counts are the places from which the records lead exactly to the end.
 */
export function moduleDirectories(dir: Buffer, decode: Decode): ModuleDirectory[] {
  const found: ModuleDirectory[] = [];
  let places = 0;
  for (let at = dir.indexOf(modulesHeader); at >= 0; at = dir.indexOf(modulesHeader, at + 1)) {
    places += 1;
    if (places > mostPlaces) throw new Error("Ambiguous VBA directory.");
    const directory = ifSound(() => modulesFrom(dir, at, decode));
    if (directory) found.push(directory);
  }
  return found;
}

/** Nothing where reading fails, for whatever reason: then something else stood there. */
export function ifSound<Result>(read: () => Result): Result | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

function modulesFrom(dir: Buffer, start: number, decode: Decode): ModuleDirectory {
  const records = new Records(dir, start);
  const count = records.next(kinds.modules, 2).readUInt16LE();
  if (count > mostModules) throw unexpected();
  records.next(kinds.projectCookie, 2);
  const modulesStart = records.at;
  const modules = Array.from({ length: count }, () => nextModule(records, decode));
  const terminatorPosition = records.at;
  records.next(kinds.end, 0);
  if (dir.subarray(records.at).some((byte) => byte !== 0)) throw unexpected();
  return {
    layout: {
      countPosition: start + recordHeader,
      projectCookiePosition: modulesStart - 2,
      modulesStart,
      terminatorPosition,
    },
    modules,
  };
}

function nextModule(records: Records, decode: Decode): DirectoryModule {
  const directoryStart = records.at;
  const ownName = decode(records.next(kinds.name));
  const name = records.isNext(kinds.nameUnicode) ? records.nextUnicode(kinds.nameUnicode) : ownName;
  const ownStream = decode(records.next(kinds.streamName));
  const streamName = records.nextUnicode(kinds.streamNameUnicode) || ownStream;
  if (!isStoredName(name) || !isStoredName(streamName) || /[\\/]/.test(streamName))
    throw unexpected();
  records.next(kinds.description);
  records.next(kinds.descriptionUnicode);
  const sourceOffset = records.next(kinds.sourceOffset, 4).readUInt32LE();
  records.next(kinds.helpContext);
  records.next(kinds.cookie, 2);
  const isStandard = records.isNext(kinds.standard);
  records.next(isStandard ? kinds.standard : kinds.notStandard, 0);
  const readOnly = records.isNext(kinds.readOnly);
  if (readOnly) records.next(kinds.readOnly, 0);
  if (records.isNext(kinds.private)) records.next(kinds.private, 0);
  records.next(kinds.moduleEnd, 0);
  const directoryEnd = records.at;
  return { name, streamName, sourceOffset, isStandard, readOnly, directoryStart, directoryEnd };
}

/** Goes from record to record. Fails at the first one that is of another kind. */
class Records {
  readonly #dir: Buffer;
  at: number;

  constructor(dir: Buffer, at: number) {
    this.#dir = dir;
    this.at = at;
  }

  isNext(kind: number): boolean {
    return this.#dir.readUInt16LE(this.at) === kind;
  }

  next(kind: number, expectedSize?: number): Buffer {
    const size = this.#dir.readUInt32LE(this.at + 2);
    const end = this.at + recordHeader + size;
    const isSound = size <= largestRecord && end <= this.#dir.length;
    if (!this.isNext(kind) || !isSound || size !== (expectedSize ?? size)) throw unexpected();
    const data = this.#dir.subarray(this.at + recordHeader, end);
    this.at = end;
    return data;
  }

  nextUnicode(kind: number): string {
    return decodeUtf16(this.next(kind));
  }
}

function unexpected(): Error {
  return new Error("Unexpected VBA directory record.");
}
