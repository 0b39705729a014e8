/*
 * Builds ZIP archives in memory, sound ones and ones spoiled on purpose, and checks which of them
 * the reader takes and with what sentence it refuses the rest. The bytes from `makeZip` go to
 * `readOfficeArchive`, which works on this thread, or to `readAside`, and both must give the same
 * parts or the same refusal. Later tests send parts through the writer and back, and pin the
 * digest that serves to compare whole sets of parts. The tests share a few constant samples and
 * change none of them, so they can run in any order.
 */
import { randomBytes } from "node:crypto";
import { crc32, deflateRawSync } from "node:zlib";
import { expect, test } from "vitest";
import { archiveDigest } from "../archive-digest";
import { compoundRoot, compoundStream } from "../compound/compound-file";
import { writeCompound } from "../compound/write-compound";
import { makeZip, u16, u32, type ZipEntry } from "../testing/make-zip";
import { readAside, readOfficeArchive } from "./read-archive";
import { joinEntries, packAside, writeOfficeArchive } from "./write-archive";

const text = "Some words, some words, some words";
const MiB = 1024 * 1024;

/** An extra field that gives a name in Unicode. */
function unicodePath(rawName: string, name: string): Buffer {
  // `checkUnicodePath` wants this layout: the byte 1, four bytes of CRC-32 over the raw name, then
  // the name in UTF-8. For "a.xml" that makes 1 + 4 + 5 = 10 bytes of content. A different
  // `rawName` spoils the checksum, and a different `name` makes the two paths conflict.
  const content = [1, ...u32(crc32(rawName)), ...Buffer.from(name)];
  return Buffer.from([...u16(0x7075, content.length), ...content]);
}

/**
 * Twelve bytes without a signature, in the order `descriptorEnd` compares them: checksum, packed
 * size, unpacked size.
 */
const descriptorOf = (data: string) => u32(crc32(data), deflateRawSync(data).length, data.length);

test.each<[string, ZipEntry]>([
  ["a deflated part", { name: "a.xml", data: text }],
  ["a stored part", { name: "a.xml", data: text, method: 0 }],
  ["a folder deflated to nothing", { name: "word/" }],
  ["a stored folder with options of deflation", { name: "word/", method: 0, flags: 2 }],
  ["a part with another time in its own header", { name: "a.xml", data: text, localTime: 1 }],
  ["a name in UTF-8", { name: "é.xml", data: text, flags: 0x800 }],
  ["a signed descriptor", { name: "a.xml", data: text, flags: 8 }],
  [
    "an unsigned descriptor",
    { name: "a.xml", data: text, flags: 8, descriptor: Buffer.from(descriptorOf(text)) },
  ],
  ["an equal Unicode path", { name: "a.xml", data: text, extra: unicodePath("a.xml", "a.xml") }],
  ["a part of 8 MiB", { name: "a.xml", data: Buffer.alloc(8 * MiB) }],
])("reads %s", async (_, entry) => {
  // The longest comment a ZIP can have puts the end record at the very last place where
  // `findEndRecord` looks.
  const archive = makeZip([entry], { comment: "c".repeat(0xffff) });
  const files = readOfficeArchive(archive);
  // Only the part of 8 MiB is large enough for `readAside` to use another thread; the others take
  // the same path as in `readOfficeArchive`.
  expect(archiveDigest(await readAside(archive), "")).toBe(archiveDigest(files, ""));
  expect([...files.keys()]).toEqual([entry.name]);
  // Folders have no data, and the reader gives them as empty parts.
  expect(Buffer.from([...files.values()][0]!).equals(Buffer.from(entry.data ?? ""))).toBe(true);
});

test("an archive of only an end record has no parts", () => {
  expect(readOfficeArchive(makeZip([])).size).toBe(0);
});

const part = { name: "a.xml", data: text };
/**
 * Unpacks to 68 bytes where the entry states 34, so inflating stops at the output limit.
 */
const twice = deflateRawSync(Buffer.from(text + text));
/**
 * Serves three ways: one byte is too short for a stored part of 34, breaks off as a deflate
 * stream, and is left over behind a complete one.
 */
const other = Buffer.from("x");

// Checks run in a fixed order, so a case must pass the earlier ones to reach its own sentence. 21
// bytes are one short of an end record. "A b" and "a%20b" both have the key "a b". Eight zero
// bytes of extra data are two empty fields with the id 0, and the second is a duplicate; three
// bytes cannot even hold a field's header.
test.each<[string, Uint8Array]>([
  ["Invalid or damaged Office archive.", Buffer.alloc(21)],
  [
    "directory is missing or truncated.",
    makeZip([part], { comment: "c".repeat(65535), after: "x" }),
  ],
  [
    "A password protects this file.",
    writeCompound(compoundRoot([compoundStream("EncryptedPackage", Buffer.from(text))])),
  ],
  ["directory is missing or truncated.", writeCompound(compoundRoot([]))],
  ["Split or ZIP64 Office archives are unsupported.", makeZip([part], { disk: 1 })],
  ["Invalid Office archive directory entry.", makeZip([part], { count: 2 })],
  ["Encrypted or unsupported Office archive compression.", makeZip([{ ...part, flags: 1 }])],
  ["Encrypted or unsupported", makeZip([{ ...part, flags: 2, method: 0 }])],
  ["Invalid Office archive filename.", makeZip([{ name: Buffer.from([0xff]), flags: 0x800 }])],
  ["This archive filename encoding is unsupported.", makeZip([{ name: "é.xml" }])],
  ["Duplicate or aliased Office archive part.", makeZip([{ name: "A b" }, { name: "a%20b" }])],
  ["Digitally signed Office packages", makeZip([{ name: "_xmlsignatures/sig1.xml" }])],
  ["Signed or macro-enabled files", makeZip([{ name: "word/vbaProject.bin" }])],
  ["Links or special files are unsupported", makeZip([{ ...part, mode: 0o120777 }])],
  ["Invalid Office archive directory data.", makeZip([{ name: "word/", data: text }])],
  ["Truncated Office archive extra field.", makeZip([{ ...part, extra: Buffer.alloc(3) }])],
  ["Invalid Office archive extra field.", makeZip([{ ...part, extra: Buffer.alloc(8) }])],
  [
    "ZIP64 or encrypted Office archives are unsupported.",
    makeZip([{ ...part, localExtra: Buffer.from(u16(0x9901, 0)) }]),
  ],
  ["Invalid Unicode archive path.", makeZip([{ ...part, extra: unicodePath("b.xml", "a.xml") }])],
  ["Conflicting Office archive paths.", makeZip([{ ...part, extra: unicodePath("a.xml", "b") }])],
  ["local filename or bounds.", makeZip([{ ...part, localName: "b.xml" }])],
  ["Conflicting Office archive local metadata.", makeZip([{ ...part, localFlags: 2 }])],
  ["Conflicting Office archive sizes or checksum.", makeZip([{ ...part, localSize: 1 }])],
  [
    "Invalid Office archive data descriptor.",
    makeZip([{ ...part, flags: 8, descriptor: Buffer.alloc(16) }]),
  ],
  ["Overlapping or unindexed Office archive data.", makeZip([{ ...part, before: "stub" }])],
  ["Unindexed Office archive data.", makeZip([part], { gap: "gap" })],
  ["Stored Office part length disagrees.", makeZip([{ ...part, method: 0, packed: other }])],
  ["Damaged or oversized compressed Office part.", makeZip([{ ...part, packed: twice }])],
  ["Damaged or oversized compressed Office part.", makeZip([{ ...part, packed: other }])],
  [
    "Unconsumed compressed Office part data.",
    makeZip([{ ...part, packed: Buffer.concat([deflateRawSync(Buffer.from(text)), other]) }]),
  ],
  ["checksum or length disagrees.", makeZip([{ ...part, checksum: 1 }])],
])("refuses: %s", (sentence, bytes) => {
  expect(() => readOfficeArchive(bytes)).toThrow(
    expect.objectContaining({ status: 400, message: expect.stringContaining(sentence) as string }),
  );
});

/**
 * 34 × 5,000 = 170,000 bytes, above the 65,536 from which a deflated part goes to another thread.
 */
const long = text.repeat(5_000);

test.each<Partial<ZipEntry>>([
  { packed: deflateRawSync(Buffer.from(long + text)) },
  { packed: other },
  { packed: Buffer.concat([deflateRawSync(Buffer.from(long)), other]) },
  { checksum: 1 },
])("refuses damage of large parts on other threads, too: %#", async (damage) => {
  const archive = makeZip([part, { name: "b.xml", data: long, ...damage }]);
  // The expected sentence comes from the reader on this thread, so the two ways cannot drift
  // apart.
  const refusal = { status: 400, message: messageOf(() => readOfficeArchive(archive)) };
  await expect(readAside(archive)).rejects.toMatchObject(refusal);
  // A spare part is never unpacked, so its damage goes unnoticed and it comes empty. The headers
  // are still checked.
  expect((await readAside(archive, { spare: "b.xml" })).get("b.xml")).toHaveLength(0);
});

function messageOf(read: () => unknown): string {
  try {
    read();
  } catch (error) {
    return (error as Error).message;
  }
  // Stands outside the `try`; inside, it would be caught and returned as if it were a refusal.
  throw new Error("Nothing was refused.");
}

// Names are judged after percent-decoding, too: "a%2Fb.xml" turns from one segment into two, and
// "%2e%2e" becomes "..". The full stop in "path." tells this refusal from the one for a broken
// escape.
test.each([
  ["/a", "path."],
  ["a//b.xml", "path."],
  ["./a.xml", "path."],
  ["a/../b.xml", "path."],
  ["a%2Fb.xml", "path."],
  ["%2e%2e/b.xml", "path."],
  ["a\\b.xml", "path."],
  ["a%zz.xml", "path encoding."],
])("refuses the name %s", (name, sentence) => {
  expect(() => readOfficeArchive(makeZip([{ name }]))).toThrow(
    `Invalid Office archive ${sentence}`,
  );
});

// Five parts of 7 MiB are each within the limit for one part, but the fifth brings the total to 35
// MiB. The status 413 sets these apart from damaged files, which get 400.
test.each<[string, () => Uint8Array]>([
  ["a part over 8 MiB", () => makeZip([{ name: "a", size: 8 * MiB + 1 }])],
  [
    "parts over 32 MiB in all",
    () => makeZip([1, 2, 3, 4, 5].map((n) => ({ name: `${n}`, size: 7 * MiB }))),
  ],
  ["over 2,000 parts", () => makeZip(Array.from({ length: 2001 }, (_, n) => ({ name: `${n}` })))],
  ["a file over 32 MiB", () => new Uint8Array(32 * MiB + 1)],
])("refuses %s before unpacking anything", (_, bytes) => {
  expect(() => readOfficeArchive(bytes())).toThrow(
    expect.objectContaining({
      status: 413,
      message: "Office file exceeds the editing limits",
    }),
  );
});

test("what is written reads back in its order, and the same parts give the same bytes", async () => {
  // The samples take different ways through the writer: empty parts are stored, the random bytes
  // are long enough to be sampled and do not shrink, and the long text is deflated, by `packAside`
  // on another thread. "é.xml" needs the UTF-8 flag, without which the reader refuses it.
  const files = new Map([
    ["10", Buffer.from(text)], // a plain object would put the digits in order
    ["9", Buffer.alloc(0)],
    ["word/", Buffer.alloc(0)],
    ["é.xml", Buffer.from("é")],
    ["word/media/photo.jpg", randomBytes(300_000)],
    ["long.xml", Buffer.from(long)],
  ]);
  // Fixed, because the writer otherwise takes the current time, and two calls could then differ in
  // their headers.
  const mtime = new Date(2024, 1, 29, 12, 30, 10);
  const bytes = writeOfficeArchive(files, { mtime });
  const [again, aside] = [writeOfficeArchive(files, { mtime }), await packAside(files, { mtime })];
  expect([again, joinEntries(aside)].every((same) => Buffer.from(same).equals(bytes))).toBe(true);
  const back = readOfficeArchive(bytes);
  // Lists of pairs, so that the order of the parts counts as well.
  expect(Array.from(back, ([name, part]) => [name, Buffer.from(part)])).toEqual([...files]);
  expect(archiveDigest(back, "9")).toBe(archiveDigest(files, "9"));
});

test("the digest depends on the content alone", () => {
  const digest = (parts: [string, string][]) =>
    archiveDigest(new Map(parts.map(([name, part]) => [name, Buffer.from(part)])), "state");
  const expected = digest([
    ["a", "1"],
    ["B", "2"],
    ["state", "x"],
  ]);
  // Another order and another "state" change nothing: the part named by the second argument is
  // left out.
  expect(
    digest([
      ["B", "2"],
      ["state", "y"],
      ["a", "1"],
    ]),
  ).toBe(expected);
  // "state" is missing here, which alone would not matter; the changed "B" makes the difference.
  expect(
    digest([
      ["a", "1"],
      ["B", "3"],
    ]),
  ).not.toBe(expected);
  // "B", zero, "2", "a", zero, "1": in the order of UTF-16 code units
  expect(expected).toBe("ddec611dbe698876c50ae209de002fe5d343f91e2b45b7873b07f7cc61b313a8");
});
