// Writes the `dir` stream of a project anew around its modules. Whatever says nothing
// about them stays as it was read, byte for byte.

import type { PlannedVbaModule } from "../source/plan-changes";
import type { Encode } from "./code-pages";
import { kinds, recordHeader, type DirectoryLayout } from "./directory";
import type { StoredVbaModule } from "./read-project";

const none = Buffer.alloc(0);
/**
 * Serves as the four-byte payload of both the source offset and the help context.
 */
const zero = Buffer.alloc(4);
/** The cookies of compiled code. These say that there is none. */
const noCookie = Buffer.from([0xff, 0xff]);

export function writeVbaModuleDirectory(
  dir: Buffer,
  layout: DirectoryLayout,
  plan: readonly PlannedVbaModule[],
  encode: Encode,
): Buffer {
  // Buffer.from copies the bytes here, so the two patches below leave the caller's `dir` as it
  // was. The layout's positions count from the start of `dir`, which is also where this copy
  // starts.
  const start = Buffer.from(dir.subarray(0, layout.modulesStart));
  start.writeUInt16LE(plan.length, layout.countPosition);
  start.set(noCookie, layout.projectCookiePosition);
  const modules = plan.flatMap((module) =>
    module.original
      ? keptRecords(dir, module, module.original, encode)
      : newRecords(module, encode),
  );
  return Buffer.concat([start, ...modules, dir.subarray(layout.terminatorPosition)]);
}

function keptRecords(
  dir: Buffer,
  { name }: PlannedVbaModule,
  original: StoredVbaModule,
  encode: Encode,
): Buffer[] {
  // Payloads that replace the stored ones, by record kind. The offset becomes 0 because the module
  // streams are rewritten with nothing in front of their source.
  const changed = new Map<number, Uint8Array>([
    [kinds.sourceOffset, zero],
    [kinds.cookie, noCookie],
  ]);
  // With an unchanged name the stored name bytes are carried over instead of being encoded again.
  // The stream name has no entry here, so a renamed module stays in its old stream.
  if (name !== original.name)
    changed.set(kinds.name, encode(name)).set(kinds.nameUnicode, utf16(name));

  const records: Buffer[] = [];
  let at = original.directoryStart;
  while (at < original.directoryEnd) {
    const kind = dir.readUInt16LE(at);
    // A record is its kind in two bytes, its payload length in four, then the payload. A length of
    // 4 therefore moves `at` on by the header and 4 bytes.
    const end = at + recordHeader + dir.readUInt32LE(at + 2);
    records.push(record(kind, changed.get(kind) ?? dir.subarray(at + recordHeader, end)));
    at = end;
  }
  // A record whose length runs past the module's end leaves `at` beyond it. Without this check,
  // bytes of the next module would be copied twice.
  if (at !== original.directoryEnd) throw new Error("VBA directory module bounds changed.");
  return records;
}

function newRecords({ name, streamName }: PlannedVbaModule, encode: Encode): Buffer[] {
  return [
    record(kinds.name, encode(name)),
    record(kinds.nameUnicode, utf16(name)),
    record(kinds.streamName, encode(streamName)),
    record(kinds.streamNameUnicode, utf16(streamName)),
    record(kinds.description, none),
    record(kinds.descriptionUnicode, none),
    record(kinds.sourceOffset, zero),
    record(kinds.helpContext, zero),
    record(kinds.cookie, noCookie),
    record(kinds.standard, none),
    record(kinds.moduleEnd, none),
  ];
}

/**
 * The length counts bytes, not characters: `utf16("Main")` is stored with length 8.
 */
export function record(kind: number, data: Uint8Array): Buffer {
  const header = Buffer.alloc(recordHeader);
  header.writeUInt16LE(kind);
  header.writeUInt32LE(data.length, 2);
  return Buffer.concat([header, data]);
}

export function utf16(text: string): Buffer {
  return Buffer.from(text, "utf16le");
}
