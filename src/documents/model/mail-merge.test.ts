import { expect, test } from "vitest";
import { documentOf, paragraph, text } from "../testing/documents";
import { mergeDocument } from "./mail-merge";
import { textOf } from "./references";

const letter = documentOf(
  paragraph("Dear {{Name}}, {{Name}} of {{City }}"),
  paragraph(
    { type: "footnote", attrs: { text: "{{Name}}" } },
    text("{{Na", { type: "bold" }),
    "me}}",
  ),
);
const headings = ["Name", "City "];

test("writes one letter for each recipient", () => {
  const letters = mergeDocument(letter, headings, [["Ada", "London"], ["{{City }} $&"]]);
  expect(letters.map(({ doc }) => textOf(doc))).toEqual([
    "Dear Ada, Ada of London{{Name}}",
    "Dear {{City }} $&, {{City }} $& of {{Name}}",
  ]);
  expect(letters[0].doc.content![1]).toEqual(letter.doc.content![1]);
});

const rows = [["Ada"]];

test.each<[string, string[], string[][], string]>([
  ["headings twice", ["a", "a"], rows, "Use unique recipient column headings."],
  ["a blank heading", [" "], rows, "Use unique recipient column headings."],
  ["101 rows", headings, Array(101).fill([]), "Merge 1–100 recipients at a time."],
  ["another case", ["name", "City "], rows, "Recipient column missing: Name"],
  ["a value too many", headings, [["a"], ["a", "b", "c"]], "Invalid recipient row 2."],
])("refuses %s", (_, columns, recipients, sentence) => {
  expect(() => mergeDocument(letter, columns, recipients)).toThrow(sentence);
});

test("refuses a letter without fields", () => {
  expect(() => mergeDocument(documentOf(paragraph("{{}}")), headings, rows)).toThrow(
    "Insert merge fields such as {{First name}} in the document first.",
  );
});
