import { expect, test } from "vitest";
import { documentOf, everything, heading, paragraph, text } from "../testing/documents";
import {
  bibliographyLabel,
  citationLabel,
  referenceItems,
  validateReference,
  listedHeadings,
} from "./references";

test("collects what contents, notes and bibliographies list", () => {
  const { headings, notes, footnotes, citations } = referenceItems(everything.doc);
  expect(headings.at(-1)).toEqual({ level: 1, title: "Pictures", href: "TamwickHeading6" });
  expect(notes).toEqual([{ number: 1, text: "An endnote & more." }]);
  expect(footnotes).toEqual([{ number: 1, text: "A footnote.\nIts second line." }]);
  expect(citations.map(({ key }) => key)).toEqual(["curie", "noether"]);
  expect(citations.map(citationLabel)).toEqual(["(Curie, 1911)", "(Noether, 1918)"]);
  expect(citations.map(bibliographyLabel)).toEqual([
    "Curie (1911). Radioactivity. Gauthier.",
    "Noether (1918). Invariants.",
  ]);
});

test("contents list no heading without words", () => {
  const headings = ["a", " ", "", "b"].map((title) => ({ level: 1, title }));
  expect(listedHeadings(headings, 1).map(({ title }) => title)).toEqual(["a", "b"]);
});

test("a heading's title has its line breaks, and neither its notes nor deleted words", () => {
  const note = { type: "footnote", attrs: { text: "n" } } as const;
  const attrs = { id: 1, author: "Ada", date: "2026-01-01T00:00:00.000Z" };
  const deleted = text("9", { type: "deletion", attrs });
  const model = documentOf({
    type: "blockquote",
    content: [paragraph("p"), heading(2, "a", { type: "hardBreak" }, deleted, "b", note)],
  });
  expect(referenceItems(model.doc).headings).toEqual([
    { level: 2, title: "a\nb", href: "TamwickHeading1" },
  ]);
});

const source = { key: " ", author: "a", year: "1", title: "t", publisher: "" };

test.each<[string, object | undefined, string]>([
  ["tableOfContents", undefined, "Choose 1–6 heading levels."],
  ["tableOfContents", { levels: 2.5 }, "Choose 1–6 heading levels."],
  ["endnote", { text: "a".repeat(10_001) }, "Enter a note of up to 10,000 characters."],
  ["footnote", { text: "\v" }, "Enter a note of up to 10,000 characters."],
  ["citation", { ...source, publisher: undefined }, "Invalid citation."],
  ["citation", { ...source, title: "a\tb" }, "Invalid citation."],
  ["citation", { ...source, key: "" }, "Enter the author, year and title."],
  ["citation", { ...source, year: " " }, "Enter the author, year and title."],
])("refuses a %s with %j", (type, attrs, sentence) => {
  expect(() => validateReference({ type, attrs })).toThrow(sentence);
});

test("accepts a source without a publisher, and a key of one blank", () => {
  validateReference({ type: "citation", attrs: source });
});
