import { expect, test } from "vitest";
import { documentStatePart } from "../../../core/office/state-part";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import type { BlockNode, ImageNode } from "../../model/rich-document";
import { cell, documentOf, paragraph, row } from "../../testing/documents";
import { smallPng } from "../../testing/pictures";
import { readRichDocument } from "../read-document";
import { saveOverImport } from "../save-over-import";
import { freshParts } from "../write-document";

const picture: ImageNode = { type: "image", attrs: { src: smallPng, width: 40, height: 20 } };

/** A file of another program, which says more of the picture's paragraph than we do. */
function foreignFile() {
  const files = freshParts(documentOf(paragraph("Before"), picture), new Date());
  files.delete(documentStatePart);
  const written = Buffer.from(files.get("word/document.xml")!).toString();
  const format = `<w:pageBreakBefore/><w:spacing w:before="480" w:after="60"/><w:ind w:left="700"/>`;
  const changed = written.replace(
    /(<w:pPr>)(<w:jc w:val="left"\/><\/w:pPr><w:r><w:drawing>)/,
    `$1${format}$2`,
  );
  return writeOfficeArchive(files.set("word/document.xml", Buffer.from(changed)));
}

const bodyOf = (archive: Uint8Array) =>
  Buffer.from(validateOfficeArchive(archive).get("word/document.xml")!).toString();

test("a picture of another size keeps its distance and page", async () => {
  const archive = foreignFile();
  const { model, editable } = readRichDocument(archive);
  expect(editable).toBe(true);
  const [before, old] = model.doc.content as [BlockNode, ImageNode];
  const edited = { ...old, attrs: { ...old.attrs, width: 80, height: 40, alt: "A river" } };
  const saved = await saveOverImport(
    { ...model, doc: { type: "doc", content: [before, edited] } },
    archive,
  );
  expect(bodyOf(saved)).toMatch(
    /<w:pageBreakBefore( w:val="1")?\/>.*<w:spacing w:before="480" w:after="60".*<w:ind w:left="700".*cx="762000" cy="381000".*descr="A river"/,
  );
  expect(readRichDocument(saved).model.doc.content![1]).toMatchObject(edited);
});

test("a photo fits into the page or its cell, and leaves the rest of the file as it was", async () => {
  const archive = foreignFile();
  const { model } = readRichDocument(archive);
  const photo: ImageNode = { type: "image", attrs: { src: smallPng, width: 1200, height: 800 } };
  const cells = row({ type: "tableCell", content: [photo] }, cell("beside"));
  const content = [...model.doc.content!, photo, { type: "table", content: [cells] } as BlockNode];
  const saved = await saveOverImport({ ...model, doc: { type: "doc", content } }, archive);
  const widths = Array.from(
    bodyOf(saved).matchAll(/<wp:extent cx="(\d+)"/g),
    ([, cx]) => +cx / 9525,
  );
  expect(widths.map(Math.round)).toEqual([40, 600, 311]);
  expect(bodyOf(saved)).toContain(`<w:spacing w:before="480" w:after="60"`);
});

test("each picture has a number of its own, whether old, new or copied", async () => {
  const archive = foreignFile();
  const { model } = readRichDocument(archive);
  const [before, old] = model.doc.content!;
  const content = [picture, before, old, paragraph("between"), old, picture];
  const saved = await saveOverImport({ ...model, doc: { type: "doc", content } }, archive);
  const numbers = [...bodyOf(saved).matchAll(/<wp:docPr id="(\d+)"/g)].map(([, id]) => id);
  expect(new Set(numbers).size).toBe(4);
});
