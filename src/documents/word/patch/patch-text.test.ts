import { expect, test } from "vitest";
import { wordFiles } from "../../../core/office/testing/own-package";
import { partText } from "../../../core/office/testing/package-of";
import type { Mark, ParagraphNode, RichDocument } from "../../model/rich-document";
import { documentOf, paragraph, text } from "../../testing/documents";
import { patchImportedText } from "./patch-text";

const bold: Mark = { type: "bold" };

const run = (content: string, properties = "") => `<w:r>${properties}${content}</w:r>`;
const t = (value: string) =>
  `<w:t${/^ | $/.test(value) ? ` xml:space="preserve"` : ""}>${value}</w:t>`;
const original = wordFiles(
  `<w:p><w:pPr><w:tabs><w:tab w:val="left" w:pos="720"/></w:tabs></w:pPr>` +
    run(t("One ")) +
    run(t("") + t("two")) +
    run("<w:tab/>") +
    run(t("bold"), "<w:rPr><w:b/></w:rPr>") +
    run(t(" end 😀")) +
    `</w:p>`,
  { "word/styles.xml": "untouched" },
);
const imported = documentOf(paragraph("One ", "two", "\t", text("bold", bold), text(" end 😀")));

/** All texts of the saved body, in their elements. */
function patched(edited: RichDocument): string | undefined {
  const files = patchImportedText(original, imported, edited);
  if (!files) return undefined;
  expect(partText(files, "word/styles.xml")).toBe("untouched");
  const elements = partText(files, "word/document.xml").matchAll(
    /<w:t\b([^>]*)>([^<]*)|<w:tab\/><\/w:r>/g,
  );
  return [...elements]
    .map(([, space, value]) =>
      value === undefined ? "→" : value + (/preserve/.test(space) ? "·" : ""),
    )
    .join("|");
}

/** As the editor hands it back: equal runs joined, and attributes that say nothing. */
const edited = (...content: ParagraphNode["content"] & object) =>
  documentOf({ type: "paragraph", attrs: { textAlign: null, keepNext: false }, content });

test.each<[string, RichDocument, string | undefined]>([
  [
    "nothing changed",
    edited(text("One two\t"), text("bold", bold), text(" end 😀")),
    "One ·||two|→|bold| end 😀·",
  ],
  [
    "a word changed",
    edited(text("One three\t"), text("bold", bold), text(" end 😀")),
    "One ·||three|→|bold| end 😀·",
  ],
  [
    "words changed on both sides",
    edited(text("A two\t"), text("bolder", bold), text(" end 😁")),
    "A ·||two|→|bolder| end 😁·",
  ],
  ["a whole run deleted", edited(text("One two\t end 😀")), "One ·||two|→|| end 😀·"],
  [
    "text across runs deleted",
    edited(text("Oo\t"), text("bold", bold), text(" end 😀")),
    "O·||o|→|bold| end 😀·",
  ],
  ["the tab deleted", edited(text("One two"), text("bold", bold), text(" end 😀")), undefined],
  ["a tab typed", edited(text("One \ttwo\t"), text("bold", bold), text(" end 😀")), undefined],
  [
    "a word made bold",
    edited(text("One "), text("two", bold), text("\t"), text("bold", bold), text(" end 😀")),
    undefined,
  ],
  ["a paragraph added", documentOf(...imported.doc.content!, paragraph("more")), undefined],
  ["another page", { ...imported, layout: { paper: "A4" } }, undefined],
])("%s", (_, model, texts) => {
  expect(patched(model)).toBe(texts);
});

test("blanks that only indent the markup are no text, and never become any", () => {
  const markup = `<w:p>${run("<w:t>\n  one\n</w:t>")}</w:p>`;
  const files = patchImportedText(
    wordFiles(markup),
    documentOf(paragraph("one")),
    documentOf(paragraph("one ")),
  );
  expect(partText(files!, "word/document.xml")).toContain(`<w:t xml:space="preserve">one </w:t>`);
});
