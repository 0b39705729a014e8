import { expect, test } from "vitest";
import { validateOfficeArchive } from "../../core/office/read-archive";
import { documentStatePart } from "../../core/office/state-part";
import { writeOfficeArchive } from "../../core/office/write-archive";
import { sameDocument } from "../model/canonical";
import { paragraph } from "../testing/documents";
import { importWordDocument } from "./import/import-document";
import { p, r, w, wordPackage } from "./import/testing/read-word";
import { saveOverImport } from "./save-over-import";

const bold = `<w:b/><w:color w:val="2E74B5"/>`;

test.each([
  ["neither bold nor coloured", "heading 1", "", ""],
  ["bold and blue", "heading 1", bold, ""],
  ["bold by their style alone", "heading 1", bold, w("b", 0)],
  ["headings by their place in the outline", "Chapter", "", ""],
])("headings that are %s stay so through larger edits", async (_, name, look, own) => {
  const styles = `<w:style w:type="paragraph" w:styleId="a1">${w("name", name)}
    <w:pPr>${w("outlineLvl", 0)}</w:pPr><w:rPr>${look}</w:rPr></w:style>`;
  const original = wordPackage(p(r("A heading", own), w("pStyle", "a1")), { styles });
  const { model } = importWordDocument(original);
  let archive = writeOfficeArchive(original);
  for (const words of ["one", "two"]) {
    const content = [...model.doc.content!, paragraph(words)];
    archive = await saveOverImport({ ...model, doc: { type: "doc", content } }, archive);
  }
  const saved = validateOfficeArchive(archive);
  saved.delete(documentStatePart);
  const read = importWordDocument(saved).model;
  const [heading] = read.doc.content!;
  expect(heading.type).toBe("heading");
  expect(sameDocument({ ...read, doc: { type: "doc", content: [heading] } }, model)).toBe(true);
});
