/*
 * Writes small documents as OpenDocument archives and checks them from two sides. Where the exact
 * markup matters, the archive is unpacked and its content compared as text, so the names of styles
 * and the order of attributes are part of what is held fast. Where only the meaning matters, the
 * archive goes back through the reader and the model or its lines are compared. The last cases
 * check that tables which can't be written refuse with a sentence.
 */
import { expect, test } from "vitest";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { documentLayout } from "../../../documents/model/layout";
import type { Mark, RichDocument, TextNode } from "../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  everything,
  heading,
  item,
  paragraph,
  row,
  text,
} from "../../../documents/testing/documents";
import { documentLines } from "../testing/document-lines";
import { readOdtDocument } from "./read-odt-document";
import { writeOdtDocument } from "./write-odt-document";

const part = (model: RichDocument, name = "content.xml") =>
  Buffer.from(validateOfficeArchive(writeOdtDocument(model)).get(name)!).toString();
const bodyOf = (model: RichDocument) => /<office:text>(.*)<\/office:text>/s.exec(part(model))![1];

test("names its type first, uncompressed, where programs look for it", () => {
  // A ZIP entry starts with 30 fixed bytes, then its name. "mimetype" has 8 letters and the type
  // 39, so the text ends at byte 77. An extra field between them or compressed content would break
  // the match.
  const start = Buffer.from(writeOdtDocument(documentOf())).toString("latin1", 30, 77);
  expect(start).toBe("mimetypeapplication/vnd.oasis.opendocument.text");
});

// Two spaces become one element with the count 2. A carriage return with its line feed is one
// break, a lone one is another. The whole body is compared, so nothing else may be written around
// the paragraph.
test.each([
  ["a  b", `a<text:s text:c="2"/>b`],
  ["x\r\ny\r", "x<text:line-break/>y<text:line-break/>"],
  ["<a\t&", "&lt;a<text:tab/>&amp;"],
])("writes the text %j", (value, markup) => {
  expect(bodyOf(documentOf(paragraph(value)))).toBe(
    `<text:p text:style-name="TamwickPageStart">${markup}</text:p>`,
  );
});

const bold: Mark = { type: "bold" };
const look = (attrs: object): Mark => ({ type: "textStyle", attrs });

// Cyrillic gets the plain attributes alone, Chinese repeats them for Asian scripts and Arabic for
// complex ones. In the last case the automatic colour wins, so the red isn't written.
test.each<[string, TextNode, string]>([
  ["all scripts", text("Ж", bold), `fo:font-weight="bold"`],
  [
    "Chinese letters",
    text("漢", bold, look({ fontSize: "9pt" })),
    `fo:font-weight="bold" fo:font-size="9pt" style:font-weight-asian="bold" style:font-size-asian="9pt"`,
  ],
  [
    "Arabic letters",
    text("ع", { type: "italic" }, look({ fontFamily: "A&B" })),
    `fo:font-style="italic" fo:font-family="A&amp;B" style:font-style-complex="italic" style:font-family-complex="A&amp;B"`,
  ],
  [
    "lowered text in an automatic colour",
    text("2", { type: "subscript" }, look({ color: "#ff0000", colorAutomatic: true })),
    `style:text-position="sub 58%" style:use-window-font-color="true"`,
  ],
])("the look of %s", (_, run, attributes) => {
  // The same run stands twice around the x. The expected text closes the automatic styles right
  // behind this style, so another one added there for the second run would fail.
  expect(part(documentOf(paragraph(run, "x", run)))).toContain(
    `<style:style style:name="TamwickText1" style:family="text"><style:text-properties ${attributes}/></style:style></office:automatic-styles>`,
  );
});

test("the first block names the page, also when it is a table in a quote", () => {
  const first = (...content: RichDocument["doc"]["content"] & object) =>
    part(documentOf(...content));
  const table = { type: "table" as const, content: [row(cell("a"))] };
  // The rule stands before the heading, yet the heading carries the page's style and the paragraph
  // behind it has none.
  const withHeading = first({ type: "horizontalRule" }, heading(2, "a"), paragraph("b"));
  expect(withHeading).toContain(
    `<text:h text:style-name="TamwickPageStart" text:outline-level="2">a</text:h><text:p>b</text:p>`,
  );
  // Without it, other programs show the title as plain text.
  expect(withHeading).toContain(`style:parent-style-name="Heading 2"`);
  const withTable = first({ type: "blockquote", content: [table] }, paragraph("b"));
  expect(withTable).toContain(
    `<style:style style:name="TamwickTable1" style:family="table" style:master-page-name="TamwickStandard">`,
  );
  expect(withTable).toContain(`<text:p>a</text:p>`);
  expect(withTable).toContain(`<text:p>b</text:p>`);
});

test("lists keep their bullets and numbers", () => {
  const inner = { type: "bulletList" as const, content: [item(paragraph("b"))] };
  const list = {
    type: "orderedList" as const,
    attrs: { start: 3 },
    content: [item(paragraph("a"), inner)],
  };
  // The paragraph before the list takes the page's style, so those in the list can be expected
  // without one.
  const written = part(documentOf(paragraph("Terms"), list));
  expect(written).toContain(
    '<text:list text:style-name="TamwickNumbers"><text:list-item text:start-value="3"><text:p>a</text:p>' +
      '<text:list text:style-name="TamwickBullets"><text:list-item><text:p>b</text:p></text:list-item></text:list>',
  );
  expect(written).toContain(
    '<text:list-style style:name="TamwickNumbers"><text:list-level-style-number',
  );
});

test("a table in a list ends the list, which goes on behind it with its numbers", () => {
  const table = { type: "table" as const, content: [row(cell("b"))] };
  const list = {
    type: "orderedList" as const,
    content: [item(paragraph("a"), table, paragraph("c")), item(paragraph("d"))],
  };
  // The paragraph c belongs to the item that the table cut in two. It comes back in a list header,
  // which has no number, so d gets the next one.
  const written = bodyOf(documentOf(paragraph("Terms"), list));
  expect(written).toMatch(/<text:p>a<\/text:p><\/text:list-item><\/text:list><table:table /);
  expect(written).toContain(
    '</table:table><text:list text:style-name="TamwickNumbers" text:continue-list="list1">' +
      "<text:list-header><text:p>c</text:p></text:list-header><text:list-item><text:p>d</text:p>",
  );
});

test("tracked changes are accepted, and code is text", () => {
  const change = (type: "insertion" | "deletion"): Mark => ({
    type,
    attrs: { id: 1, author: "Ada", date: "2024-05-31T09:00:00Z" },
  });
  const model = documentOf(
    paragraph(text("9", change("deletion")), text("12", change("insertion")), " days"),
    { type: "codeBlock", content: [text("go();\n  stop();")] },
  );
  expect(documentLines(readOdtDocument(writeOdtDocument(model)))).toEqual([
    "12 days",
    "go();↵  stop();",
  ]);
});

test("a copy opens again with its looks, its tables and its page", () => {
  const copy = readOdtDocument(writeOdtDocument(everything));
  const { defaultFont, defaultSize, defaultLigatures, ...page } = documentLayout(everything.layout);
  // The copy's layout is compared without these three. This makes sure that they had values to
  // take off, since toEqual passes over fields that are undefined.
  expect([defaultFont, defaultSize, defaultLigatures]).not.toContain(undefined);
  expect(copy.layout).toEqual(page);
  // Whatever came through once comes through again as it is.
  const model: RichDocument = { kind: "document", doc: copy.doc, layout: copy.layout };
  expect(readOdtDocument(writeOdtDocument(model))).toEqual({ doc: copy.doc, layout: copy.layout });
  expect(documentLines(copy)).toEqual(
    expect.arrayContaining([
      expect.stringContaining("[superscript: 2] H[subscript: 2]O"),
      expect.stringContaining("[link href=mailto:ada@example.org:  or a letter]"),
      expect.stringContaining(
        `(table wordTableGrid=[2000,3000,4000] wordTableWidth={"kind":"points"`,
      ),
      expect.stringMatching(/^\| \(header\) .* A \| \(header\) \{colspan=2 .* B and C \|$/),
    ]),
  );
});

test("long books open again", () => {
  // Each paragraph has 80,001 characters, 1,600,020 in all. The full stop keeps the last space
  // from standing at the end.
  const words = "a ".repeat(40_000);
  const book = documentOf(...Array.from({ length: 20 }, () => paragraph(`${words}.`)));
  expect(readOdtDocument(writeOdtDocument(book)).doc).toEqual(book.doc);
  const link: Mark = { type: "link", attrs: { href: "https://example.org/" } };
  // Every second run is bold, so neighbours differ and can't be joined into one, while all share
  // the link.
  const links = Array.from({ length: 19_998 }, (_, i) => text("a", ...(i % 2 ? [bold] : []), link));
  const index = documentOf(paragraph(...links));
  expect(readOdtDocument(writeOdtDocument(index)).doc).toEqual(index.doc);
});

// A header cell beside a plain one in the same row refuses, and so does a header row behind a
// plain one. toThrow looks for the sentence within the message.
test.each([
  [
    "Mixed header cells are outside this OpenDocument table conversion. The original is unchanged.",
    [row({ ...cell("a"), type: "tableHeader" }, cell("b"))],
  ],
  [
    "OpenDocument repeated table headers must precede the other rows. The original is unchanged.",
    [row(cell("a")), row({ ...cell("b"), type: "tableHeader" })],
  ],
])("refuses: %s", (sentence, content) => {
  expect(() => writeOdtDocument(documentOf({ type: "table", content }))).toThrow(sentence);
});
