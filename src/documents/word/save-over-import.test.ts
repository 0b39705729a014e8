import { expect, test } from "vitest";
import type { OfficeFiles } from "../../core/office/office-files";
import { NS } from "../../core/office/office-xml";
import { documentStatePart } from "../../core/office/state-part";
import { relationships } from "../../core/office/testing/package-of";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../core/office/zip/write-archive";
import { sameDocument } from "../model/canonical";
import type { BlockNode, InlineNode } from "../model/rich-document";
import { paragraph } from "../testing/documents";
import { importWordDocument } from "./import/import-document";
import { p, r, w, wordPackage } from "./import/testing/read-word";
import { saveOverImport } from "./save-over-import";

/** What is there after two edits that write the text anew, each saved over the file before it. */
async function savedTwice(original: OfficeFiles): Promise<OfficeFiles> {
  const { model } = importWordDocument(original);
  let archive: Uint8Array = writeOfficeArchive(original);
  for (const defaultFont of ["Georgia", model.layout!.defaultFont]) {
    const edited = { ...model, layout: { ...model.layout, defaultFont } };
    archive = await saveOverImport(edited, archive);
  }
  return validateOfficeArchive(archive);
}

const bold = `<w:b/><w:color w:val="2E74B5"/>`;

test.each([
  ["neither bold nor coloured", "heading 1", "", ""],
  ["bold and blue", "heading 1", bold, ""],
  ["bold by their style alone", "heading 1", bold, w("b", 0)],
  ["headings by their place in the outline", "Chapter", "", ""],
])("headings that are %s stay so through larger edits", async (_, name, look, own) => {
  const styles = `<w:style w:type="paragraph" w:styleId="a1">${w("name", name)}
    <w:pPr>${w("keepNext") + w("outlineLvl", 0)}</w:pPr><w:rPr>${look}</w:rPr></w:style>`;
  const original = wordPackage(p(r("A heading", own), w("pStyle", "a1")), { styles });
  const { model } = importWordDocument(original);
  const saved = await savedTwice(original);
  saved.delete(documentStatePart);
  const read = importWordDocument(saved).model;
  const [heading] = read.doc.content!;
  expect(heading.type).toBe("heading");
  expect(sameDocument({ ...read, doc: { type: "doc", content: [heading] } }, model)).toBe(true);
});

test("a header keeps its place and its style, also with another text", async () => {
  const original = wordPackage(p(r("text")), {
    // The header of even pages is switched off, as in most files of Word.
    section: `<w:headerReference w:type="even" r:id="even"/><w:headerReference w:type="default" r:id="top"/>`,
    links: { even: ["header", "header2.xml"], top: ["header", "header1.xml"] },
    files: { "word/header2.xml": `<w:hdr xmlns:w="${NS.word}"><w:p/></w:hdr>` },
    header1: p(r("Top"), w("pStyle", "small") + w("jc", "right")),
    styles:
      `<w:style w:styleId="small">${w("name", "header")}${w("basedOn", "quiet")}</w:style>` +
      `<w:style w:styleId="quiet">${w("name", "Quiet")}<w:rPr>${w("sz", 16)}</w:rPr></w:style>`,
  });
  const { model } = importWordDocument(original);
  let archive: Uint8Array = writeOfficeArchive(original);
  const headerAfter = async (header: string) => {
    const content = [...model.doc.content!, paragraph(header)];
    const edited = {
      ...model,
      doc: { ...model.doc, content },
      layout: { ...model.layout, header },
    };
    archive = await saveOverImport(edited, archive);
    return partText("word/header1.xml");
  };
  const partText = (part: string) =>
    Buffer.from(validateOfficeArchive(archive).get(part)!).toString();
  for (const _ of ["first", "second"]) {
    expect(await headerAfter("Top")).toContain(`"right"`);
    expect(partText("word/styles.xml")).toMatch(/"small".*"quiet".*<w:sz w:val="16"\/>/);
  }
  expect(await headerAfter("Edited ")).toMatch(/"right".*>Edited</);
  expect(await headerAfter("Two\nlines")).toMatch(/>Two<.*>lines</);
});

test("a file of ours that Word has saved keeps its styles, and no old model", async () => {
  const styles = `<w:style w:styleId="quiet">${w("name", "Quiet")}</w:style>`;
  const original = wordPackage(p(r("First")), { styles });
  const { model } = importWordDocument(original);
  const saveWith = async (words: string, archive: Uint8Array) => {
    const doc = { ...model.doc, content: [...model.doc.content!, paragraph(words)] };
    return validateOfficeArchive(await saveOverImport({ ...model, doc }, archive));
  };
  const files = await saveWith("more", writeOfficeArchive(original));
  files.set("customXml/item1.xml", files.get(documentStatePart)!);
  files.delete(documentStatePart);
  const links = Buffer.from(files.get("word/_rels/document.xml.rels")!).toString();
  const renamed = links.replace(documentStatePart, "customXml/item1.xml");
  files.set("word/_rels/document.xml.rels", Buffer.from(renamed));
  const about = relationships({ rId1: ["customXmlProps", "itemProps1.xml"] });
  files.set("customXml/_rels/item1.xml.rels", Buffer.from(about));
  files.set("customXml/itemProps1.xml", Buffer.from("<props/>"));
  const saved = await saveWith("other", writeOfficeArchive(files));
  expect([...saved.keys()].filter((part) => part.startsWith("customXml/"))).toEqual([
    documentStatePart,
  ]);
  expect(Buffer.from(saved.get("word/styles.xml")!).toString()).toContain("Quiet");
});

test("a file without any text keeps its styles with the first words", async () => {
  const original = wordPackage("", {
    styles: `<w:style w:styleId="a">${w("name", "Quiet")}</w:style>`,
  });
  const { model } = importWordDocument(original);
  const edited = { ...model, doc: { ...model.doc, content: [paragraph("First")] } };
  const saved = validateOfficeArchive(await saveOverImport(edited, writeOfficeArchive(original)));
  expect(Buffer.from(saved.get("word/styles.xml")!).toString()).toContain("Quiet");
});

test("what was deleted is nowhere in the file that is sent on", async () => {
  const link = `<w:hyperlink r:id="rId7">${r("Our offer")}</w:hyperlink>`;
  const original = wordPackage(p(r("First")) + p(r("See ") + link) + p(r("Last")), {
    links: { rId7: ["hyperlink", "https://example.org/secret"], rId8: ["styles", "styles.xml"] },
    styles: "",
  });
  const { model } = importWordDocument(original);
  const [first, second, last] = model.doc.content!;
  const texts = (second as { content: InlineNode[] }).content;
  const shorter = { ...second, content: texts.slice(0, 1) } as BlockNode;
  for (const content of [
    [first!, last!],
    [first!, shorter, last!],
  ]) {
    const edited = { ...model, doc: { ...model.doc, content } };
    const saved = validateOfficeArchive(await saveOverImport(edited, writeOfficeArchive(original)));
    const all = [...saved.values()].map((part) => Buffer.from(part).toString()).join("");
    expect(all).not.toMatch(/secret|Our offer/);
    expect(all).toContain('Target="styles.xml"');
  }
});
