import { expect, test } from "vitest";
import { normalizeStrictOffice } from "../../core/office/strict/strict-office";
import type { Mark } from "../../documents/model/rich-document";
import {
  atTheLimits,
  documentOf,
  everything,
  heading,
  item,
  paragraph,
  text,
} from "../../documents/testing/documents";
import { readRichDocument } from "../../documents/word/read-document";
import { readDocumentFormat, writeDocumentFormat } from "./document-formats";
import { flatPackage } from "./flat-package/flat-package";
import { documentLines } from "./testing/document-lines";

const mebibyte = 1024 * 1024;
const long = atTheLimits["20,000 nodes"]!;

test.each([
  ["everything", everything],
  ["a long document", long],
])("a flat copy of %s comes back exactly", async (_, model) => {
  const copy = await writeDocumentFormat(model, "flatopc");
  expect(readDocumentFormat(copy, "xml")).toEqual({
    model,
    editable: true,
    preserveArchive: false,
    originalPreserved: true,
    reason: "Converted Flat Open XML copy. The original XML is unchanged.",
  });
});

test("so do Strict copies", async () => {
  for (const format of ["strictdocx", "strictdotx"]) {
    const copy = normalizeStrictOffice(await writeDocumentFormat(everything, format), "document");
    expect(copy.strict).toBe(true);
    expect(readRichDocument(copy.bytes).model).toEqual(everything);
  }
});

const part = (name: string, content: string) =>
  `<pkg:part pkg:name="${name}" pkg:contentType="application/xml">${content}</pkg:part>`;
const xmlData = "<pkg:xmlData><a/></pkg:xmlData>";
const flat = (...parts: string[]) =>
  Buffer.from(`<pkg:package xmlns:pkg="${flatPackage}">${parts.join("")}</pkg:package>`);

test("opens flat packages of other programs, and refuses what would open read-only", async () => {
  const copy = Buffer.from(await writeDocumentFormat(documentOf(heading(1, "a")), "flatopc"));
  const edited = (from: string, to: string) => Buffer.from(copy.toString().replace(from, to));
  const { model } = readDocumentFormat(edited(">a</w:t>", ">b</w:t>"), "xml");
  expect(documentLines(model)).toEqual([expect.stringMatching(/^# .*b\]$/)]);
  expect(() => readDocumentFormat(edited("<w:sectPr>", "<w:altChunk/><w:sectPr>"), "xml")).toThrow(
    "This Word file stays read-only to preserve ",
  );
});

test.each<[string, Uint8Array, string]>([
  ["Invalid Flat Open XML part.", flat(part("/a", xmlData), part("a", xmlData)), "xml"],
  ["Invalid Flat Open XML part.", flat(part("/../a", xmlData)), "xml"],
  ["Invalid Flat Open XML part.", flat(part("/", xmlData)), "xml"],
  ["Invalid Flat Open XML content.", flat(part("/a", "<pkg:xmlData>a</pkg:xmlData>")), "xml"],
  ["This is not a Word XML document.", Buffer.from("<a/>"), "xml"],
  ["Unsupported document format.", Buffer.from(""), "pdf"],
  ["Import a document up to 10 MiB.", Buffer.alloc(10 * mebibyte + 1, " "), "html"],
  ["Open a single-file web document up to 10 MiB.", Buffer.alloc(10 * mebibyte + 1, " "), "mht"],
  ["The letters of this web page can’t be read.", Buffer.of(0xff), "htm"],
])("refuses: %s", (sentence, bytes, extension) => {
  expect(() => readDocumentFormat(bytes, extension)).toThrow(sentence);
});

test("the largest file opens, with an empty paragraph where there is no text", () => {
  const { model, reason } = readDocumentFormat(Buffer.alloc(10 * mebibyte, " "), "htm");
  expect(documentLines(model)).toEqual([""]);
  expect(reason).toBe(
    "Converted HTM copy. Text, headings and supported basic formatting and table grids are imported; other layout, pictures, references and advanced features may not transfer. The original file is unchanged.",
  );
});

test("a text longer than a run may be goes on in the next one", () => {
  const endless = `${"a".repeat(99_999)}😀b`;
  const { model } = readDocumentFormat(Buffer.from(endless), "html");
  expect(model.doc.content![0]!.content).toMatchObject([
    { text: endless.slice(0, 99_999) },
    { text: "😀b" },
  ]);
});

test("web copies open again with changes as if they were accepted, and say so", async () => {
  const change = { author: "Ada", date: "2024-05-31T09:00:00Z" };
  const deletion: Mark = { type: "deletion", attrs: { id: 1, ...change } };
  const insertion: Mark = { type: "insertion", attrs: { id: 2, ...change } };
  const deleted = text("9", { type: "bold" }, deletion);
  const list = documentOf(heading(2, deleted, text("a", insertion)), {
    type: "orderedList",
    content: [item(paragraph("b"))],
  });
  for (const [format, notice] of [
    ["html", "Converted HTML copy."],
    ["mhtml", "Converted single-file web document."],
  ] as const) {
    const copy = readDocumentFormat(await writeDocumentFormat(list, format), format);
    expect(documentLines(copy.model)).toEqual(["## a", "b"]);
    expect(copy.reason).toMatch(notice);
    expect(copy.reason).toMatch("Tracked changes are shown as if they were accepted");
  }
});

test("a web copy keeps blanks and empty lines, and has its notes at the end", async () => {
  const note = (type: "footnote" | "endnote", words: string) =>
    ({ type, attrs: { text: words } }) as const;
  const model = documentOf(
    paragraph("a  b", note("footnote", "first\nline"), " c", note("endnote", "last")),
    paragraph(),
    paragraph("d", { type: "hardBreak" }),
  );
  const copy = readDocumentFormat(await writeDocumentFormat(model, "html"), "html");
  expect(documentLines(copy.model)).toEqual([
    "a  b[superscript: [1]] c[superscript: [E1]]",
    "",
    "d↵",
    "## Footnotes",
    "[1] first↵line",
    "## Endnotes",
    "[E1] last",
  ]);
});

test("refuses copies that are too large, and formats that it doesn't know", async () => {
  // Each character takes five in XML.
  const model = documentOf(...Array.from({ length: 17 }, () => paragraph("&".repeat(100_000))));
  await expect(writeDocumentFormat(model, "flatopc")).rejects.toThrow(
    "Converted document exceeds 10 MiB.",
  );
  await expect(writeDocumentFormat(model, "pdf")).rejects.toThrow("Choose a document format.");
});
