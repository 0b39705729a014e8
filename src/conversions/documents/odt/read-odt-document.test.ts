import { expect, test } from "vitest";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import { documentLines } from "../testing/document-lines";
import { readOdtDocument } from "./read-odt-document";
import { odtFile, odtStyle } from "./testing/odt-file";

type Markup = Parameters<typeof odtFile>[0];

const linesOf = (markup: Markup) => documentLines({ doc: readOdtDocument(odtFile(markup)).doc });
const read = (body: string, automatic = "") => linesOf({ body, automatic });

test.each([
  ["layout as one blank", "<text:p>  a\n\t b  </text:p>", ["a b"]],
  [
    "typed blanks",
    `<text:p>a<text:s/>b <text:s text:c="+3"/><text:s text:c="0"/>c</text:p>`,
    ["a b    c"],
  ],
  ["blanks at both ends that were typed", "<text:p><text:s/>a<text:s/></text:p>", [" a "]],
  ["tabs and line breaks", "<text:p>a<text:tab/>b<text:line-break/>c</text:p>", ["a\tb↵c"]],
  ["a word over a bookmark", `<text:p>Hel<text:bookmark text:name="x"/>lo</text:p>`, ["Hello"]],
  ["blanks on both sides of a picture", "<text:p>a <svg:g>x</svg:g> b</text:p>", ["a  b"]],
  ["one blank between formatted words", "<text:p>a <text:span> b</text:span></text:p>", ["a b"]],
  [
    "the text of fields",
    "<text:p>page <text:page-number>3</text:page-number></text:p>",
    ["page 3"],
  ],
  [
    "what was filled in",
    "<text:p>Dear <loext:content-control>Ada</loext:content-control></text:p>",
    ["Dear Ada"],
  ],
  [
    "no notes",
    "<text:p>a<text:note><text:note-body><text:p>b</text:p></text:note-body></text:note>c</text:p>",
    ["ac"],
  ],
  [
    "comments and CDATA",
    "<text:p>a<!-- <text:s/> --><![CDATA[<text:s/>]]></text:p>",
    ["a<text:s/>"],
  ],
  [
    "no deleted text",
    "<text:tracked-changes><text:changed-region><text:deletion><text:p>9</text:p></text:deletion></text:changed-region></text:tracked-changes><text:p><text:change/>12 days</text:p>",
    ["12 days"],
  ],
  ["headings", `<text:h>a</text:h><text:h text:outline-level="9">b</text:h>`, ["# a", "###### b"]],
  [
    "lists and sections as paragraphs",
    "<text:section><text:list><text:list-item><text:p>a</text:p><text:p/></text:list-item></text:list></text:section>",
    ["a", ""],
  ],
  [
    "text in frames before the paragraph beside which it stands",
    "<text:p>Dear Ada,<draw:frame><draw:text-box><text:p>Main Street 5</text:p></draw:text-box></draw:frame></text:p>",
    ["Main Street 5", "Dear Ada,"],
  ],
  [
    "safe links alone",
    `<text:p><text:a xlink:href="https://example.org/">a</text:a><text:a xlink:href="http://example.org/">b</text:a><text:a xlink:href="https://ada@example.org/">c</text:a></text:p>`,
    ["[link href=https://example.org/: a]bc"],
  ],
])("reads %s", (_, body, lines) => {
  expect(read(body)).toEqual(lines);
});

const styled = `<text:p text:style-name="P">a<text:span text:style-name="T">b</text:span></text:p>`;

test.each([
  [`fo:font-weight="600"`, `fo:font-weight="500"`, "[bold: a]b"],
  [`fo:font-weight="bold"`, `fo:font-weight="bolder"`, "[bold: ab]"],
  [`fo:font-style="italic"`, `fo:font-style="normal"`, "[italic: a]b"],
  [
    `style:text-underline-style="solid"`,
    `style:text-underline-style="wave" style:text-underline-type="none"`,
    "[underline: a]b",
  ],
  [`style:text-position="super 58%"`, `style:text-position="0% 100%"`, "[superscript: a]b"],
  [`style:text-position="sub"`, `style:text-position="33%"`, "[subscript: ab]"],
  [`fo:font-size="96.5pt"`, `fo:font-size="6px"`, "[fontSize=96.5pt: a][fontSize=6px: b]"],
  [`fo:font-family="'Some Font'"`, `fo:font-family=""`, "[fontFamily=Some Font: a]b"],
  [`style:font-name="F"`, `style:font-name="unknown"`, "[fontFamily=Face: ab]"],
  [
    `fo:background-color="#FFFF00"`,
    `fo:background-color="transparent"`,
    "[backgroundColor=#ffff00: a]b",
  ],
  [
    `fo:color="#AA0000"`,
    `style:use-window-font-color="true"`,
    "[color=#aa0000 colorAutomatic=false: a][colorAutomatic=true: b]",
  ],
])("text with %s, and in it %s", (paragraph, span, line) => {
  const automatic = odtStyle("paragraph", "P", paragraph) + odtStyle("text", "T", span);
  const fonts = `<style:font-face style:name="F" svg:font-family="Face"/>`;
  expect(linesOf({ body: styled, automatic, fonts })).toEqual([line]);
});

test("the notice says that tracked changes aren't shown", () => {
  const warning = (body: string) => readOdtDocument(odtFile({ body })).warning;
  const changes = (content: string) =>
    `<text:tracked-changes>${content}</text:tracked-changes><text:p>a</text:p>`;
  expect(warning(changes(""))).toBeUndefined();
  expect(warning(changes("<text:changed-region/>"))).toMatch(/^Tracked changes are shown as if/);
});

test("styles build on others, and those of the content win", () => {
  const common =
    `<style:default-style style:family="paragraph"><style:text-properties fo:font-size="9pt"/></style:default-style>` +
    odtStyle("paragraph", "base", `fo:font-style="italic"`, `style:parent-style-name="unknown"`) +
    odtStyle("paragraph", "P", `fo:font-weight="bold"`);
  const automatic = odtStyle("paragraph", "P", "", `style:parent-style-name="base"`);
  const body = `<text:p text:style-name="P">a</text:p>`;
  expect(linesOf({ body, common, automatic })).toEqual(["[italic fontSize=9pt: a]"]);
});

/** Each style builds on the next one, and the last on none. */
const chain = (length: number) =>
  Array.from({ length }, (_, i) =>
    odtStyle("text", `T${i}`, `fo:font-weight="bold"`, `style:parent-style-name="T${i + 1}"`),
  ).join("");
const spans = (count: number) => `<text:p>${"<text:span/>".repeat(count)}</text:p>`;
const deep = (depth: number) =>
  `${"<text:section>".repeat(depth)}${"</text:section>".repeat(depth)}`;
const firstOfChain = `<text:p><text:span text:style-name="T0">a</text:span></text:p>`;

test.each<[string, string, string?]>([
  [
    "This OpenDocument font size is not qualified for editable conversion. The original is unchanged.",
    "",
    odtStyle("text", "T", `fo:font-size="120%"`),
  ],
  ["Invalid OpenDocument text color.", "", odtStyle("text", "T", `fo:color="red"`)],
  ["Invalid OpenDocument highlight color.", "", odtStyle("text", "T", `fo:background-color=""`)],
  ["Invalid OpenDocument font name.", "", odtStyle("text", "T", `fo:font-family="a&lt;b"`)],
  ["Invalid OpenDocument style name.", "", odtStyle("text", "")],
  ["Ambiguous OpenDocument style definition.", "", odtStyle("text", "T").repeat(2)],
  ["Too many OpenDocument styles.", "", odtStyle("graphic", "G").repeat(10_001)],
  ["OpenDocument style inheritance is cyclic or too deep.", firstOfChain, chain(65)],
  [
    "OpenDocument style inheritance is cyclic or too deep.",
    firstOfChain,
    odtStyle("text", "T0", "", `style:parent-style-name="T0"`),
  ],
  ["Invalid OpenDocument space count.", `<text:p><text:s text:c="3.0"/></text:p>`],
  [
    "OpenDocument repeated spaces exceed the paragraph limit.",
    `<text:p><text:s text:c="100001"/></text:p>`,
  ],
  [
    "OpenDocument expanded text exceeds its safe limit.",
    `<text:p>a<text:s text:c="100000"/></text:p>`,
  ],
  [
    "OpenDocument expanded text exceeds its safe limit.",
    `<text:p><text:s text:c="100000"/></text:p>`.repeat(42),
  ],
  ["This OpenDocument text is too complex.", spans(40_001)],
  // The text itself is the first element, with depth 0.
  ["This OpenDocument body is too complex.", "<text:p/>".repeat(40_000)],
])("refuses: %s", (sentence, body, automatic) => {
  expect(() => read(body, automatic)).toThrow(sentence);
});

test("reads what is just within the limits", () => {
  expect(read(firstOfChain, chain(64))).toEqual(["[bold: a]"]);
  expect(read(spans(40_000))).toEqual([""]);
  expect(read("<text:p/>".repeat(39_999))).toHaveLength(39_999);
  expect(read(deep(55))).toEqual([]);
  expect(read(`<text:p><text:s text:c="100000"/></text:p>`.repeat(41))).toHaveLength(41);
});

test.each([
  ["OpenDocument text content is missing.", {}],
  ["This is not an OpenDocument text body.", { "content.xml": "<a/>" }],
  [
    "OpenDocument must contain one document body.",
    {
      "content.xml": `<document-content xmlns="urn:oasis:names:tc:opendocument:xmlns:office:1.0"/>`,
    },
  ],
  [
    "OpenDocument must contain one text body.",
    {
      "content.xml": `<document-content xmlns="urn:oasis:names:tc:opendocument:xmlns:office:1.0"><body><spreadsheet/></body></document-content>`,
    },
  ],
])("refuses a package: %s", (sentence, parts) => {
  const files = Object.entries({ mimetype: "a", ...parts });
  const bytes = writeOfficeArchive(new Map(files.map(([name, text]) => [name, Buffer.from(text)])));
  expect(() => readOdtDocument(bytes)).toThrow(sentence);
});
