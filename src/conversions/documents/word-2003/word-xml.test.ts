import { expect, test } from "vitest";
import { parseBoundedXml } from "../../../core/office/xml/bounded-xml";
import type { RichDocument } from "../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  styled,
  text,
} from "../../../documents/testing/documents";
import { documentTextCopy } from "../text-copy/document-text-copy";
import { documentLines } from "../testing/document-lines";
import { readWordXmlDocument } from "./read-word-xml";
import { writeWordXmlDocument } from "./write-word-xml";

const names =
  `xmlns:w="http://schemas.microsoft.com/office/word/2003/wordml" ` +
  `xmlns:wx="http://schemas.microsoft.com/office/word/2003/auxHint"`;
const read = (content: string) =>
  readWordXmlDocument(parseBoundedXml(`<w:wordDocument ${names}>${content}</w:wordDocument>`));
const readBody = (content: string) => read(`<w:body>${content}</w:body>`);
const run = (properties: string, letters = "a") =>
  `<w:r><w:rPr>${properties}</w:rPr><w:t>${letters}</w:t></w:r>`;

test("reads the names and values of Word 2003", () => {
  const model = read(`
    <w:fonts><w:defaultFonts w:ascii="Arial"/></w:fonts>
    <w:styles>
      <w:style w:type="paragraph" w:default="on" w:styleId="Standard">
        <w:name w:val="Normal"/><w:rsid w:val="1"/><w:rPr><w:sz w:val="28"/></w:rPr>
      </w:style>
    </w:styles>
    <w:body><wx:sect><wx:sub-section>
      <w:p><w:pPr><w:spacing w:line="300" w:line-rule="at-least"/><w:ind w:first-line="200" w:first-line-chars="0"/></w:pPr>
        ${run(`<w:b w:val="on"/><w:sz-cs w:val="20"/>`, "bold")}${run(`<w:b w:val="off"/><w:i/>`, "<![CDATA[not]]>")}</w:p>
      <w:tbl><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid>
        <w:tr><w:tc><w:tcPr><w:vmerge w:val="restart"/></w:tcPr><w:p/></w:tc></w:tr>
        <w:tr><w:tc><w:tcPr><w:vmerge/></w:tcPr><w:p/></w:tc></w:tr></w:tbl>
      </wx:sub-section><w:sectPr><w:pgSz w:w="11906" w:h="16838"/></w:sectPr></wx:sect></w:body>`);
  const [first, , ...cells] = documentLines(model);
  expect(first).toBe(
    "{spaceBefore=0 spaceAfter=0 lineHeight=1 lineRule=atLeast lineSpacing=15 indentFirst=10} " +
      "[bold fontFamily=Times New Roman fontSize=14pt: bold][italic fontFamily=Times New Roman fontSize=14pt: not]",
  );
  expect(cells).toEqual([expect.stringContaining("rowspan=2"), "| "]);
  expect(model.layout).toMatchObject({ paper: "A4", defaultSize: 14 });
});

test("a heading that is no item of its style's list is no list", () => {
  const list = `<w:listPr><w:ilvl w:val="0"/><w:ilfo w:val="0"/></w:listPr>`;
  const { doc } = readBody(`<w:p><w:pPr>${list}<w:outlineLvl w:val="0"/></w:pPr>${run("")}</w:p>`);
  expect(doc.content![0]!.type).toBe("heading");
});

test.each([
  [
    "This Word XML contains unsupported objects, fields, links, lists or review structures. The original is unchanged.",
    () => readBody(`<w:p><w:hlink w:dest="https://example.org"/></w:p>`),
  ],
  [
    "This Word XML contains unsupported objects, fields, links, lists or review structures.",
    () => readBody(`<w:p><w:pPr><w:listPr/></w:pPr></w:p>`),
  ],
  [
    "This is not a Word 2003 XML document.",
    () => readWordXmlDocument(parseBoundedXml(`<a ${names}/>`)),
  ],
  ["Word XML requires exactly one document body.", () => read("")],
  ["Unsupported Word XML document properties or root content.", () => read("<w:docPr/><w:body/>")],
  ["Duplicate Word XML styles.", () => read("<w:styles/><w:styles/><w:body/>")],
  [
    "Unsupported Word XML formatting: latentStyles",
    () => read("<w:styles><w:latentStyles/></w:styles><w:body/>"),
  ],
  [
    "Unsupported Word XML namespace in document content.",
    () => readBody(`<w:p>${run("<wx:font/>")}</w:p>`),
  ],
  ["Unsupported Word XML inherited attribute.", () => readBody(`<w:p xml:lang="en"/>`)],
  ["Unsupported Word XML attribute namespace.", () => readBody(`<w:p id="1"/>`)],
  [
    "Unsupported Word XML character-based indentation or automatic spacing.",
    () => readBody(`<w:p><w:pPr><w:ind w:first-line-chars="100"/></w:pPr></w:p>`),
  ],
  [
    "Multiple Word XML sections are not implemented yet.",
    () => readBody("<w:p><w:pPr><w:sectPr/></w:pPr></w:p><w:sectPr/>"),
  ],
  [
    "This Word XML structure cannot be imported as an editable copy: This Word file stays read-only to preserve ",
    () => readBody(`<w:p>${run(`<w:highlight w:val="nonsense"/>`)}</w:p>`),
  ],
])("refuses: %s", (sentence, reading) => {
  expect(reading).toThrow(sentence);
});

test("writes what it reads", () => {
  const model: RichDocument = {
    ...documentOf(
      heading(2, "Title"),
      paragraph("one ", text("two", { type: "bold" }), { type: "hardBreak" }, "\tthree"),
      { type: "pageBreak" },
      styled({ lineRule: "atLeast", lineSpacing: 20 }, "four"),
      { type: "table", content: [row(cell("a", { rowspan: 2 }), cell("b")), row(cell("c"))] },
    ),
    layout: { paper: "A5", landscape: true, defaultFont: "Georgia" },
  };
  const bytes = writeWordXmlDocument(model);
  const file = Buffer.from(bytes).toString();
  for (const words of [
    `w:default="on"`,
    `w:fareast="Georgia"`,
    `w:line-rule="at-least"`,
    "<w:vmerge",
  ])
    expect(file).toContain(words);
  expect(file).not.toContain("bookmark");
  const again = readWordXmlDocument(parseBoundedXml(bytes));
  expect(documentTextCopy(again)).toBe(documentTextCopy(model));
  expect(again.doc.content?.map(({ type }) => type)).toEqual(
    model.doc.content?.map(({ type }) => type),
  );
  expect(again.layout).toMatchObject({ paper: "A5", landscape: true, defaultFont: "Georgia" });
});

test.each<[string, RichDocument]>([
  [
    "This document structure is not implemented in Word 2003 XML export.",
    documentOf({ type: "bulletList", content: [item(paragraph("a"))] }),
  ],
  [
    "Headers, footers and review data are outside this Word XML conversion.",
    { ...documentOf(paragraph("a")), layout: { pageNumbers: true } },
  ],
  [
    "Unsupported Word XML formatting: hyperlink",
    documentOf(paragraph(text("a", { type: "link", attrs: { href: "https://example.org" } }))),
  ],
  [
    "Unsupported Word XML namespace in document content.",
    documentOf(paragraph(text("a", { type: "textStyle", attrs: { ligatures: "all" } }))),
  ],
])("doesn't write what it can't hold: %s", (sentence, model) => {
  expect(() => writeWordXmlDocument(model)).toThrow(sentence);
});
