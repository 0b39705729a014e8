import { expect, test } from "vitest";
import {
  compoundRoot,
  compoundStream,
  findStream,
} from "../../../core/office/compound/compound-file";
import { readCompound } from "../../../core/office/compound/read-compound";
import { writeCompound } from "../../../core/office/compound/write-compound";
import { changesNotice } from "../converted-copy";
import { documentLines } from "../testing/document-lines";
import { readLegacyWord } from "./read-legacy-word";
import { legacyWordStoryText } from "./story-text";
import { writeLegacyWordText } from "./write-legacy-word";

type Streams = { document: Buffer; table: Buffer };

function streamsOf(file: Uint8Array): Streams {
  const read = (name: string) => Buffer.from(findStream(readCompound(file), name)!.read());
  return { document: read("WordDocument"), table: read("1Table") };
}

/** A file of ours whose streams have been changed. */
function changed(text: string, change: (streams: Streams) => void): Uint8Array {
  const streams = streamsOf(writeLegacyWordText(text));
  change(streams);
  return writeCompound(
    compoundRoot([
      compoundStream("WORDDOCUMENT", streams.document),
      compoundStream("1Table", streams.table),
    ]),
  );
}

const textStart = 2048;
const place = (structure: number) => 154 + 8 * structure; // in the header
const pieceTable = 33;

type Piece = { text: string; width?: 1 | 2; change?: number; start?: number };

/** A file whose text stands in these pieces. `records` are the properties they refer to. */
function inPieces(
  pieces: Piece[],
  records = Buffer.alloc(0),
  change: (streams: Streams) => void = () => {},
): Uint8Array {
  return changed("", (streams) => {
    const positions = Buffer.alloc(4 * (pieces.length + 1));
    const descriptors = Buffer.alloc(8 * pieces.length);
    let at = textStart;
    let characters = 0;
    pieces.forEach(({ text, width = 2, change = 0, start = characters }, i) => {
      positions.writeUInt32LE(start, 4 * i);
      streams.document.write(text, at, width === 1 ? "latin1" : "utf16le");
      descriptors.writeUInt32LE(width === 1 ? at * 2 + 0x40000000 : at, 8 * i + 2);
      descriptors.writeUInt16LE(change, 8 * i + 6);
      at += text.length * width;
      characters += text.length;
    });
    positions.writeUInt32LE(characters, 4 * pieces.length);
    const head = Buffer.of(2, 0, 0, 0, 0);
    head.writeUInt32LE(positions.length + descriptors.length, 1);
    const list = Buffer.concat([records, head, positions, descriptors]);
    streams.document.writeUInt32LE(characters, 76);
    streams.document.writeUInt32LE(streams.table.length, place(pieceTable));
    streams.document.writeUInt32LE(list.length, place(pieceTable) + 4);
    streams.table = Buffer.concat([streams.table, list]);
    change(streams);
  });
}

test.each([
  ["breaks of all kinds", "a\vb\n\f日本\r\rc", ["a↵b", "(pageBreak)", "日本", "", "c"]],
  ["nothing", "", [""]],
  ["cells", "a\tb", ["a\tb"]],
])("writes and reads %s", (_, text, lines) => {
  expect(documentLines(readLegacyWord(writeLegacyWordText(text)).model)).toEqual(lines);
});

test("keeps the formatting pages that other programs need", () => {
  const pages = (paragraphs: number) => {
    const { document, table } = streamsOf(writeLegacyWordText("a\r".repeat(paragraphs)));
    const start = document.readUInt32LE(place(13));
    const count = (document.readUInt32LE(place(13) + 4) - 4) / 8;
    return Array.from({ length: count }, (_, i) => {
      const page = 512 * table.readUInt32LE(start + 4 * (count + 1 + i));
      return document[page + 511];
    });
  };
  expect([pages(29), pages(30)]).toEqual([[29], [29, 1]]);
  const flags = (template: boolean) =>
    streamsOf(writeLegacyWordText("a", { template })).document.readUInt16LE(10);
  expect([flags(false), flags(true)]).toEqual([0x1204, 0x1205]);
});

test("refuses text that the format can't hold", () => {
  expect(writeLegacyWordText("a".repeat(99_999))).toBeInstanceOf(Uint8Array);
  expect(() => writeLegacyWordText("a".repeat(100_000))).toThrow("Bounded text only");
  for (const text of ["a".repeat(100_001), "\x07", "\ud800"])
    expect(() => writeLegacyWordText(text)).toThrow("Bounded well-formed passive text only");
});

test.each<[string, Piece[], string]>([
  [
    "one and two bytes a character",
    [{ text: "\x93\x80\x94", width: 1 }, { text: "日\r" }],
    "“\x80”日\r",
  ],
  [
    "fields by their results",
    [{ text: "a\x13 LINK \x13 inner \x14x\x15\x14b\x15\x13 none \x15c\x15\x14" }],
    "abc",
  ],
  [
    "words with their reading above them",
    [
      {
        text: '\x13 EQ \\* "Font:MS Mincho" \\o\\ad(\\s\\up 9(とう),東)\x15京\x13 EQ \\f(1,2)\x15',
      },
    ],
    "東京",
  ],
  ["hyphens of both kinds", [{ text: "A\x1e4 co\x1fop" }], "A\u20114 co\u00adop"],
  ["cell ends, and no anchors", [{ text: "a\x07b\x01\x02" }], "a\tb"],
  ["a deleted piece", [{ text: "9", change: 0x0182 }, { text: "12 days" }], "12 days"],
  [
    "a piece whose properties delete it",
    [
      { text: "9", change: 1 },
      { text: "12 days", change: 3 },
    ],
    "12 days",
  ],
])("reads %s", (_, pieces, text) => {
  const deletion = Buffer.from([1, 6, 0, 0x35, 0x08, 1, 0x00, 0x08, 1]); // bold and deleted
  expect(legacyWordStoryText(inPieces(pieces, deletion)).text).toBe(text);
});

test("each row of a table is a line of its own, and so is the text around it", () => {
  const [cells, inner, end, behind] = ["a\rb\x07", "c\rd\r\r\x07", "\x07", "behind\r"];
  const isIn = [0x16, 0x24, 1]; // a table
  const isEnd = [0x17, 0x24, 1]; // of a row
  const runs: [text: string, properties: number[]][] = [
    ["title\r", []],
    [cells, isIn],
    ["c\rd\r", [...isIn, 0x4b, 0x24, 1]],
    ["\r", [...isIn, 0x4b, 0x24, 1, 0x4c, 0x24, 1]],
    ["\x07", isIn],
    [end, [...isIn, ...isEnd, 0x08, 0xd6, 2, 0, 0, ...isIn.slice(0, 2), 0]],
    [behind, []],
  ];
  const hidden = Buffer.from([1, 3, 0, 0x3c, 0x08, 1]);
  const pieces = [
    { text: "title" },
    { text: "\r", change: 1 },
    { text: cells + inner + end + behind },
  ];
  const file = inPieces(pieces, hidden, ({ document }) => {
    const page = 512 * Math.ceil((textStart + 2) / 512) + 512;
    let at = textStart;
    runs.forEach(([text, properties], i) => {
      document.writeUInt32LE(at, page + 4 * i);
      at += 2 * text.length;
      const place = 200 + 40 * i;
      document[page + 4 * (runs.length + 1) + 13 * i] = place / 2;
      const words = Math.ceil((properties.length + 2) / 2);
      document.set([0, words, 0, 0, ...properties], page + place);
    });
    document.writeUInt32LE(at, page + 4 * runs.length);
    document[page + 511] = runs.length;
  });
  expect(documentLines(readLegacyWord(file).model)).toEqual(["title", "a↵b\tc\td↵", "behind"]);
});

test("hidden text is left out, and the notice says so", () => {
  const hidden = Buffer.from([1, 3, 0, 0x3c, 0x08, 1]);
  const pieces = [{ text: "Price 10 " }, { text: "(our cost 4) ", change: 1 }, { text: "euros" }];
  const { model, reason } = readLegacyWord(inPieces(pieces, hidden));
  expect(documentLines(model)).toEqual(["Price 10 euros"]);
  expect(reason).toContain("Hidden text was left out.");
  expect(readLegacyWord(writeLegacyWordText("a")).reason).not.toContain("Hidden");
});

test("leaves out what a tracked change deleted, if the formatting can be read", () => {
  const read = (firstRun: number, mark = 1) =>
    legacyWordStoryText(
      changed("912 days", ({ document }) => {
        const page = 512 * Math.ceil(document.readUInt32LE(28) / 512);
        const end = document.readUInt32LE(28);
        [textStart, firstRun, end].forEach((at, i) => document.writeUInt32LE(at, page + 4 * i));
        document.set([100, 0], page + 12); // the first run has properties
        document.set([3, 0x00, 0x08, mark], page + 200);
        document[page + 511] = 2;
      }),
    );
  const accepted = { text: "12 days\r", notices: [changesNotice] };
  expect(read(textStart + 2)).toEqual(accepted);
  expect(read(textStart + 2, 0x81)).toEqual(accepted); // as Word 97 wrote it
  expect(read(textStart + 2, 0x80)).toEqual({ text: "912 days\r", notices: [] });
  expect(read(textStart - 1).text).toBe("912 days\r");
});

test.each([
  ["shown text of a hidden style", [0x81, 0], "9"],
  ["text that only its style hides", [0x80, 0], ""],
  ["hidden text of another style", [1, 1], "12 days\r"],
  ["text that says the opposite of a style without a say", [0x81, 1], "12 days\r"],
])("%s", (_, [mark, style], shown) => {
  const file = changed("912 days", (streams) => {
    const { document } = streams;
    const end = document.readUInt32LE(28);
    const page = 512 * Math.ceil(end / 512);
    [textStart, textStart + 2, end].forEach((at, i) => document.writeUInt32LE(at, page + 4 * i));
    document.set([100, 0], page + 12); // the first run has properties
    document.set([3, 0x3c, 0x08, mark!], page + 200);
    document[page + 511] = 2;
    document[page + 512 + 8] = 100;
    document.set([1, style!], page + 512 + 200);
    // Two styles, of which the first hides its text.
    const said = (properties: number[]) => [
      ...[22 + properties.length, 0, 0, 0, 0xf1, 0xff, 2, 0, 0, 0, 0, 0, 1, 0, 65, 0, 0, 0],
      ...[2, 0, 0, 0, properties.length, 0, ...properties, 0],
    ];
    const sheet = [4, 0, 2, 0, 10, 0, ...said([0x3c, 0x08, 1]), ...said([0x35, 0x08, 1])];
    document.writeUInt32LE(streams.table.length, place(1));
    document.writeUInt32LE(sheet.length, place(1) + 4);
    streams.table = Buffer.concat([streams.table, Buffer.from(sheet)]);
  });
  expect(legacyWordStoryText(file).text).toBe(shown);
});

const header = (at: number, value: number) =>
  changed("text", ({ document }) => document.writeUInt16LE(value, at));
const cut = (file: Uint8Array, change: (bytes: Buffer) => void) => {
  const bytes = Buffer.from(file);
  change(bytes);
  return bytes;
};
const plain = writeLegacyWordText("text");

test.each<[string, () => Uint8Array]>([
  ["Choose a Word 97–2003 binary DOC or DOT file up to 10 MiB.", () => plain.subarray(0, 511)],
  [
    "Choose a Word 97–2003 binary DOC or DOT file up to 10 MiB.",
    () => cut(plain, (b) => b.fill(0, 0, 1)),
  ],
  ["Invalid binary Office sector size.", () => cut(plain, (b) => b.writeUInt16LE(10, 30))],
  ["Invalid binary Office sector count.", () => cut(plain, (b) => b.writeUInt32LE(1_000, 44))],
  ["This binary Word file is damaged or unsupported.", () => plain.subarray(0, 2_000)],
  [
    "This binary Word file exceeds the import limits.",
    () => writeCompound(compoundRoot([compoundStream("a", new Uint8Array(8 * 1024 * 1024 + 1))])),
  ],
  ["This file has no Word document stream.", () => writeCompound(compoundRoot([]))],
  ["Use a Word 97 or later binary document.", () => header(2, 0xc0)],
  ["Password-protected or obfuscated Word documents remain unchanged.", () => header(10, 0x1304)],
  ["The Word text table is missing.", () => header(10, 0x1004)],
  ["Invalid Word header.", () => header(32, 1_001)],
  [
    "Invalid Word document header.",
    () => changed("", (streams) => (streams.document = streams.document.subarray(0, 30))),
  ],
  ["Import up to one million text characters.", () => header(78, 0x10)],
  ["Unsupported Word piece table.", () => header(152, 33)],
  ["Invalid Word text table.", () => header(place(pieceTable), 0xffff)],
  [
    "Invalid Word property record.",
    () => inPieces([{ text: "a", change: 0x0100 }], Buffer.of(1, 20, 0)),
  ],
  ["Unsupported Word text record.", () => inPieces([], Buffer.of(3))],
  ["Invalid Word piece count.", () => inPieces([])],
  ["Invalid Word character ordering.", () => inPieces([{ text: "a", start: 1 }])],
  ["Word text extends outside its stream.", () => inPieces([{ text: "a".repeat(3_000) }])],
  ["Invalid Unicode in Word text.", () => inPieces([{ text: "\ud800" }])],
  ["The Word main text is incomplete.", () => header(76, 6)],
  ["Word fields are too deeply nested.", () => inPieces([{ text: "\x13".repeat(33) }])],
  ["The Word field structure is incomplete.", () => inPieces([{ text: "\x13\x14a" }])],
])("refuses: %s", (sentence, file) => {
  expect(() => legacyWordStoryText(file())).toThrow(sentence);
});
