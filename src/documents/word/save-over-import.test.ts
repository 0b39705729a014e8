import { expect, test } from "vitest";
import { validateOfficeArchive } from "../../core/office/read-archive";
import { documentStatePart } from "../../core/office/state-part";
import { writeOfficeArchive } from "../../core/office/write-archive";
import { sameDocument } from "../model/canonical";
import { paragraph } from "../testing/documents";
import { importWordDocument } from "./import/import-document";
import { p, r, w, wordPackage } from "./import/testing/read-word";
import { saveOverImport } from "./save-over-import";

test.each([
  ["neither bold nor coloured", ""],
  ["bold and blue", `<w:b/><w:color w:val="2E74B5"/>`],
])("headings that are %s stay so through larger edits", async (_, look) => {
  const styles = `<w:style w:type="paragraph" w:styleId="berschrift1">${w("name", "heading 1")}
    <w:pPr>${w("outlineLvl", 0)}</w:pPr><w:rPr>${look}</w:rPr></w:style>`;
  const original = wordPackage(p(r("A heading"), w("pStyle", "berschrift1")), { styles });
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
