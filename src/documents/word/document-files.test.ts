// Word files in the hands of the real store: opened, edited, saved and opened again.

import { readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach, expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { macroFormats } from "../../core/office/macros/macro-formats";
import type { OfficeFiles } from "../../core/office/office-files";
import { NS } from "../../core/office/office-xml";
import { officePackages } from "../../core/office/office-packages";
import { createStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { wordFiles } from "../../core/office/testing/own-package";
import { contentTypes, partText, relationships } from "../../core/office/testing/package-of";
import { readOfficeArchive } from "../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../core/office/zip/write-archive";
import { DocumentStore } from "../../core/store/document-store";
import { fakeFormats } from "../../core/store/testing/fake-formats";
import { sameDocument } from "../model/canonical";
import type { RichDocument } from "../model/rich-document";
import { documentOf, everything, paragraph } from "../testing/documents";
import { editorCopy } from "../testing/editor-copy";
import { documentFiles } from "./document-files";
import { documentTextRuns } from "./patch/patch-text";
import { writeRichDocument } from "./write-document";

const fixtures = path.resolve("tests/fixtures/word");

let folder: string;
let store: DocumentStore;
beforeEach(() => {
  folder = scratchFolder();
  store = new DocumentStore(path.join(folder, "data"), path.join(folder, "workspace"), {
    ...fakeFormats,
    document: documentFiles,
    packages: officePackages,
  });
});

async function openFile(name: string, content: Uint8Array) {
  const file = path.join(folder, name);
  writeFileSync(file, content);
  const view = await store.open(file);
  return { ...view, file, model: view.model as RichDocument };
}

const fixture = (name: string) => readFileSync(path.join(fixtures, name));
const parts = (file: string) => readOfficeArchive(readFileSync(file), { allowMacros: true });
const reopened = async (file: string) =>
  store.session((await store.open(file)).id).model as RichDocument;
const textOf = ({ doc }: RichDocument) =>
  documentTextRuns(doc)
    .map(({ text }) => text)
    .join("");

/** Names of the parts that are not the same in both. */
function differences(one: OfficeFiles, other: OfficeFiles): string[] {
  const names = new Set([...one.keys(), ...other.keys()]);
  return [...names].filter(
    (name) =>
      Buffer.compare(one.get(name) ?? Buffer.alloc(0), other.get(name) ?? Buffer.alloc(0)) !== 0,
  );
}

test("an own document opens as it was saved", async () => {
  const { id } = store.create("document");
  const file = path.join(folder, "own.docx");
  await store.save(id, everything, file);
  expect(await reopened(file)).toEqual(everything);
});

test("an unchanged file is saved byte for byte", async () => {
  const { id, file, model } = await openFile("a.docx", fixture("python-docx.docx"));
  await store.save(id, editorCopy(model));
  expect(readFileSync(file).equals(fixture("python-docx.docx"))).toBe(true);
});

test("after changed words, only the body of the file differs, save after save", async () => {
  const { id, file, model, editable } = await openFile("a.docx", fixture("python-docx.docx"));
  expect(editable).toBe(true);
  const original = parts(file);
  const first = editorCopy(model, { Monday: "Tuesday" });
  await store.save(id, first);
  const second = editorCopy(first, { "meet again": "dance" });
  await store.save(id, second);
  expect(differences(original, parts(file))).toEqual(["word/document.xml"]);
  expect(textOf(await reopened(file))).toContain("We agreed to dance on Tuesday.");
});

test("after larger edits, what other programs keep in the file is still there", async () => {
  const { id, file, model } = await openFile("a.docx", fixture("python-docx.docx"));
  const original = parts(file);
  let edited = model;
  for (const words of ["one", "two", "three"]) {
    edited = {
      ...edited,
      doc: { ...edited.doc, content: [...edited.doc.content!, paragraph(words)] },
    };
    await store.save(id, edited);
    const outside = differences(original, parts(file)).filter((name) => !name.startsWith("word/"));
    expect(outside).toEqual(["customXml/tamwick-zezavav.xml"]);
    expect(await reopened(file)).toEqual(edited);
  }
});

test("a file that the model can't hold opens as text, and says why", async () => {
  const text = "<w:p><w:r><w:t>We agreed to meet again.</w:t></w:r></w:p><w:sdt/>";
  const { editable, reason, model } = await openFile("a.docx", writeOfficeArchive(wordFiles(text)));
  expect(editable).toBe(false);
  expect(reason).toMatch(/^This Word file stays read-only to preserve [a-z].*[^.]\.$/);
  expect(textOf(model)).toContain("We agreed to meet again.");
});

test("changes that were hidden when the file was saved show when it opens", async () => {
  const hidden: RichDocument = { ...documentOf(paragraph("a")), review: { display: "final" } };
  const { model, dirty } = await openFile("a.docx", await writeRichDocument(hidden));
  expect([model.review!.display, dirty]).toEqual(["markup", false]);
});

const by = 'w:author="Ada" w:date="2026-12-01T09:00:00Z"';
const comments = (author: string) =>
  `<w:comments xmlns:w="${NS.word}"><w:comment w:id="0" w:author="${author}"><w:p><w:r><w:t>Sure?</w:t></w:r></w:p></w:comment></w:comments>`;

test.each([
  [
    "a changed contract with comments",
    `<w:p><w:pPr><w:rPr><w:ins ${by}/></w:rPr></w:pPr><w:ins ${by}><w:r><w:t>44</w:t></w:r></w:ins></w:p>`,
    "Ada",
    "This Word file stays read-only to preserve complex tracked revisions. Added and deleted words are marked, and not accepted yet.",
  ],
  [
    "a draft with a hidden remark",
    `<w:p><w:r><w:t>44</w:t></w:r><w:r><w:rPr><w:vanish/></w:rPr><w:t> or 40</w:t></w:r></w:p>`,
    "Ada",
    "This Word file stays read-only to preserve text formatting: vanish. What the original hides, such as notes to its authors, is shown here as well.",
  ],
  [
    "a comment without a proper author",
    `<w:p><w:commentRangeStart w:id="0"/><w:r><w:t>44</w:t></w:r><w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r></w:p>`,
    " ",
    "This Word file stays read-only, because the editor can’t hold all of it. Invalid document comment.",
  ],
])("%s says how its text differs from the original", async (_, body, author, expected) => {
  const files = wordFiles(body, { "word/comments.xml": comments(author) });
  expect((await openFile("a.docx", writeOfficeArchive(files))).reason).toBe(expected);
});

test.each([
  ["<w:p/>".repeat(2_001), "2,000 paragraphs", 2_000, 0],
  [`<w:p><w:r><w:t>${"x".repeat(1_000_001)}</w:t></w:r></w:p><w:p/>`, "1,000,000 letters", 1, 1e6],
])("a long file that opens as text says that its end isn't shown", async (body, end, ...sizes) => {
  const files = writeOfficeArchive(wordFiles(`${body}<w:sdt/>`));
  const { reason, model } = await openFile("a.docx", files);
  expect(reason).toContain(`. Only its first ${end} are shown here.`);
  expect([model.doc.content!.length, textOf(model).trim().length]).toEqual(sizes);
});

test("a Strict file opens as a copy that loses nothing", async () => {
  const strict = createStrictOffice(await writeRichDocument(everything), "document");
  const { id, model } = await openFile("a.docx", strict);
  expect(model).toEqual(everything);
  expect(store.session(id).path).toBeUndefined();
});

test("macros stay with the file through every save", async () => {
  const macroFile = wordFiles("<w:p><w:r><w:t>Run me.</w:t></w:r></w:p>", {
    "[Content_Types].xml": contentTypes(
      { "word/document.xml": macroFormats.docm.macroType },
      `<Default Extension="bin" ContentType="application/vnd.ms-office.vbaProject"/>`,
    ),
    "word/_rels/document.xml.rels": relationships({ rId1: ["vbaProject", "vbaProject.bin"] }),
    "word/vbaProject.bin": "the project",
  });
  const { id, file, model } = await openFile("a.docm", writeOfficeArchive(macroFile));
  let edited = editorCopy(model, { Run: "Walk" });
  await store.save(id, edited);
  edited = { ...edited, doc: documentOf(paragraph("Walk me."), paragraph("Twice.")).doc };
  await store.save(id, edited);
  expect(partText(parts(file), "word/vbaProject.bin")).toBe("the project");
  expect(sameDocument(await reopened(file), edited)).toBe(true);
});

test("a template opens as a new document", async () => {
  const template = officeTemplateKind(await writeRichDocument(everything), "document", true);
  expect(await openFile("a.dotx", template.bytes)).toMatchObject({
    model: everything,
    name: "a.docx",
  });
});
