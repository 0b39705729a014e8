import fc from "fast-check";
import { expect, test } from "vitest";
import {
  allEntries,
  compoundRoot,
  compoundStream,
  findStream,
  withEntries,
  withStream,
  type CompoundStorage,
} from "./compound-file";
import { field, free, header, smallStreamLimit } from "./layout";
import { readCompound } from "./read-compound";
import { writeCompound } from "./write-compound";

const bytesOf = (length: number) =>
  Uint8Array.from({ length }, (_, at) => (at * 31 + length) % 251);
const marks = Uint8Array.from({ length: 36 }, (_, at) => at + 1);

const text = (bytes: Uint8Array = new Uint8Array()) => Buffer.from(bytes).toString("latin1");

/** Every stream with its bytes and every storage with its marks, by path. */
function content(storage: CompoundStorage): [string, string][] {
  return [...allEntries(storage)]
    .map(({ path, entry }): [string, string] => [
      path.join("/"),
      text(entry.type === "stream" ? entry.read() : entry.marks),
    ])
    .sort(([one], [other]) => (one < other ? -1 : 1));
}

test("storages, class ids, times and streams of all sizes outlast a new file", () => {
  // The last one needs more table sectors than the header can list.
  const sizes = [0, 1, 64, 65, smallStreamLimit - 1, smallStreamLimit, 4097, 8_000_000];
  const inner = { type: "storage", name: "Inner", marks, entries: [] } as const;
  const streams = sizes.map((size) => compoundStream(`s${size}`, bytesOf(size)));
  const outer = { type: "storage", name: "Outer", marks, entries: [inner, ...streams] } as const;
  const root = { ...compoundRoot([outer]), marks };
  const read = readCompound(writeCompound(root));
  expect(read.marks).toEqual(marks);
  expect(content(read)).toEqual(content(root));
});

/** The entries below one in the root's search tree, as other programs walk it. */
function searchTree(file: Buffer, id: number): { names: string[]; black: number; isRed: boolean } {
  if (id === free) return { names: [], black: 0, isRed: false };
  const at = (file.readUInt32LE(header.directoryStart) + 1) * 512 + id * field.size;
  const entry = file.subarray(at, at + field.size);
  const left = searchTree(file, entry.readUInt32LE(field.left));
  const right = searchTree(file, entry.readUInt32LE(field.right));
  const isRed = entry.readUInt8(field.color) === 0;
  expect(left.black).toBe(right.black);
  expect(isRed && (left.isRed || right.isRed)).toBe(false);
  const name = entry.toString("utf16le", 0, entry.readUInt16LE(field.nameLength) - 2);
  return {
    names: [...left.names, name, ...right.names],
    black: left.black + (isRed ? 0 : 1),
    isRed,
  };
}

test("other programs find every name in the directory", () => {
  const ordered = ["a", "B", "_", "é", "ß", "dir", "helper", "Sheet1", "Sheet11", "_VBA_PROJECT"];
  for (let count = 0; count <= ordered.length; count += 1) {
    const names = ordered.slice(0, count);
    const streams = names.map((name) => compoundStream(name, bytesOf(1))).reverse();
    const file = Buffer.from(writeCompound(compoundRoot(streams)));
    const root = (file.readUInt32LE(header.directoryStart) + 1) * 512;
    expect(searchTree(file, file.readUInt32LE(root + field.child)).names).toEqual(names);
  }
});

test("streams are replaced, added and removed in a copy", () => {
  const vba = { type: "storage", name: "VBA", marks, entries: [compoundStream("dir", bytesOf(9))] };
  const before = compoundRoot([vba as CompoundStorage, compoundStream("PROJECT", bytesOf(5))]);
  const edited = withStream(
    withStream(before, ["vba", "DIR"], bytesOf(7)),
    ["VBA", "x"],
    bytesOf(2),
  );
  expect(content(edited)).toEqual([
    ["PROJECT", text(bytesOf(5))],
    ["VBA", text(marks)],
    ["VBA/dir", text(bytesOf(7))],
    ["VBA/x", text(bytesOf(2))],
  ]);
  expect(findStream(before, "VBA", "dir")!.read()).toEqual(bytesOf(9));
  const without = withEntries(edited, ({ name }) => name !== "dir");
  expect(content(without).map(([place]) => place)).toEqual(["PROJECT", "VBA", "VBA/x"]);
  expect(() => writeCompound(compoundRoot([vba, vba] as CompoundStorage[]))).toThrow("named VBA");
});

/** A file of two large streams, changed where `change` is told the first one's entry. */
function damaged(change: (file: Buffer, entry: number) => void): CompoundStorage {
  const streams = ["a", "b"].map((name) => compoundStream(name, bytesOf(5000)));
  const file = Buffer.from(writeCompound(compoundRoot(streams)));
  change(file, (file.readUInt32LE(header.directoryStart) + 1) * 512 + field.size);
  return readCompound(file);
}

const sentence = "This file is damaged.";

test.each<[string, (file: Buffer, entry: number) => void]>([
  ["claims the sectors of another", (file, entry) => file.writeUInt32LE(10, entry + field.start)],
  [
    "is longer than its sectors",
    (file, entry) => file.writeUInt32LE(9e6, entry + field.streamSize),
  ],
  ["begins behind the end", (file, entry) => file.writeUInt32LE(9e6, entry + field.start)],
  [
    "runs in a ring",
    (file, entry) => {
      const table = (file.readUInt32LE(header.tableList) + 1) * 512;
      file.writeUInt32LE(0, table + 4);
      file.writeUInt32LE(1e9, entry + field.streamSize);
    },
  ],
])("a stream that %s is refused, and the others still open", (_, change) => {
  const root = damaged(change);
  expect(findStream(root, "b")!.read()).toEqual(bytesOf(5000));
  expect(() => findStream(root, "a")!.read()).toThrow(sentence);
});

test("a directory in a ring is refused", () => {
  const ring = (file: Buffer, entry: number) => file.writeUInt32LE(2, entry + field.left);
  expect(() => damaged(ring)).toThrow(sentence);
});

test("random damage ends in one sentence, and never in more bytes than the file has", () => {
  const streams = [1, 80, 5000].map((size) => compoundStream(`s${size}`, bytesOf(size)));
  const inner = { type: "storage", name: "Inner", entries: streams } as const;
  const whole = writeCompound(compoundRoot([inner, ...streams]));
  const places = fc.oneof(fc.nat(header.size + 80), fc.nat(whole.length - 1));
  const change = fc.tuple(places, fc.constantFrom(0, 1, 2, 5, 127, 255));
  fc.assert(
    fc.property(fc.array(change, { minLength: 1, maxLength: 6 }), fc.nat(), (changes, cut) => {
      const file = whole.slice(0, cut % 5 === 0 ? cut % whole.length : whole.length);
      for (const [at, byte] of changes) file[at] = byte;
      try {
        const sizes = content(readCompound(file)).map(([, text]) => text.length);
        expect(sizes.reduce((sum, size) => sum + size, 0)).toBeLessThanOrEqual(file.length);
      } catch (error) {
        expect((error as Error).message).toContain(sentence);
      }
    }),
    { numRuns: 2000 },
  );
});
