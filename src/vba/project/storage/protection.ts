// Whether a macro project may be rewritten. Its protection is read and respected, never
// changed or removed.

import { findStream, type CompoundStorage } from "../../../core/office/compound/compound-file";
import { headerLines, largestMetadata } from "./project-stream";

/** Fails for projects that are locked, hidden or have a password. */
export function assertVbaProjectWritable(root: CompoundStorage): void {
  // Unlike `declaredTypes`, which accepts a missing stream, this fails without one: nothing would
  // show that the project is unlocked.
  const stream = findStream(root, "PROJECT");
  if (!stream || stream.size > largestMetadata)
    throw new Error("VBA project protection metadata is missing.");
  // Latin-1 turns each byte into one character, so the code page needn't be known. The lines
  // looked for have ASCII names.
  const values = protectionValues(Buffer.from(stream.read()).toString("latin1"));
  const id = values.get("id") ?? "";
  if (!/^\{[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\}$/i.test(id))
    throw new Error("VBA project identity is invalid.");
  // A missing value becomes an empty one, which `protectionData` refuses. A project that lacks one
  // of the three is therefore not taken for unprotected.
  const [locks, password, visibility] = ["cmg", "dpb", "gc"].map((key) =>
    protectionData(values.get(key) ?? "", id).toString("hex"),
  );
  if (locks !== "00000000" || password !== "00" || visibility !== "ff")
    throw new Error("Protected VBA projects remain unchanged. Edit an unlocked copy in Office.");
}

function protectionValues(text: string): Map<string, string> {
  const values = new Map<string, string>();
  for (const line of headerLines(text)) {
    // Names match in either case, but a line with anything behind the closing quote is passed
    // over.
    const [, name, value] = /^(ID|CMG|DPB|GC)="([^"]*)"$/i.exec(line) ?? [];
    if (name === undefined) continue;
    const key = name.toLowerCase();
    if (values.has(key)) throw new Error("Duplicate VBA protection metadata.");
    values.set(key, value!);
  }
  return values;
}

/** Decrypts a value. Each byte was mixed with those around it, beginning with a random one. */
function protectionData(value: string, projectId: string): Buffer {
  if (!/^([\da-f]{2}){8,80}$/i.test(value)) throw new Error("VBA protection metadata is invalid.");
  const [seed, version, key, ...rest] = Buffer.from(value, "hex");
  // The sum of all characters of the id, braces included, modulo 256. Upper and lower case give
  // different sums, so the id must come in as it was written.
  const projectKey = Buffer.from(projectId).reduce((sum, byte) => (sum + byte) & 0xff, 0);
  if ((seed! ^ version!) !== 2 || (seed! ^ key!) !== projectKey)
    throw new Error("VBA protection metadata is inconsistent.");

  const decrypted = Buffer.alloc(rest.length);
  // Each plain byte is the stored byte XOR the sum of the stored byte two places before and the
  // previous plain byte. The first uses `version` and `projectKey`, the second `key` and the first
  // plain byte. `before` only waits for its turn as `twoBefore`.
  let [twoBefore, before, plain] = [version!, key!, projectKey];
  rest.forEach((byte, at) => {
    plain = byte ^ ((twoBefore + plain) & 0xff);
    decrypted[at] = plain;
    [twoBefore, before] = [before, byte];
  });
  // Two bits of the seed tell how many filler bytes come first, 0 to 3: a seed of 0x15 gives 2.
  // Then come four bytes with the length, which must match the rest exactly.
  const ignored = (seed! & 6) >> 1;
  if (decrypted.length < ignored + 4) throw new Error("VBA protection metadata is truncated.");
  const data = decrypted.subarray(ignored + 4);
  if (decrypted.readUInt32LE(ignored) !== data.length)
    throw new Error("VBA protection metadata has invalid bounds.");
  return data;
}
