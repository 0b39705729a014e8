import { describe, expect, test } from "vitest";
import { NS } from "../../../../core/office/office-xml";
import { p, phrases, r, readWord, w, type WordParts } from "../testing/read-word";

const size = (width: number, height: number, more = "") =>
  `<w:pgSz w:w="${width}" w:h="${height}" ${more}/>`;
const columns = (attributes: string, content = "") => `<w:cols ${attributes}>${content}</w:cols>`;

test.each([
  [
    "no size",
    "",
    { paper: "Letter", landscape: false, top: 1, defaultFont: "Arial", defaultSize: 12 },
  ],
  ["a rounded size", size(11900, 16840), { paper: "A4", landscape: false }],
  ["a wide page", size(15840, 12240), { paper: "Letter", landscape: true }],
  [
    "margins",
    `<w:pgMar w:top="720" w:left="1800" w:gutter="0"/>`,
    { top: 0.5, left: 1.25, right: 1 },
  ],
  [
    "two columns",
    columns(`w:num="2" w:space="360" w:sep="1"`),
    { columns: 2, columnGap: 0.25, columnSeparator: true },
  ],
  [
    "columns without a distance",
    columns(`w:num="3"`),
    { columns: 3, columnGap: 0.5, columnSeparator: false },
  ],
  ["one column", columns(`w:num="1" w:sep="1"`), { paper: "Letter" }],
])("a page with %s", (_, section, expected) => {
  const { layout, issues } = readWord(p(), { section });
  expect(issues).toEqual([]);
  expect(layout).toMatchObject(expected);
});

test.each([
  ["multiple document sections", { section: size(12240, 15840) }, p() + "<w:sectPr/>"],
  ["section formatting: titlePg", { section: w("titlePg") }],
  ["custom page numbering", { section: `<w:pgNumType w:start="2"/>` }],
  ["custom page numbering", { section: `<w:pgNumType w:fmt="lowerRoman"/>` }],
  ["duplicate text-column definitions", { section: columns("") + columns("") }],
  ["custom text-column definitions", { section: columns(`w:num="2"`, w("col")) }],
  ["unsupported text-column count", { section: columns(`w:num="4"`) }],
  ["unequal or invalid text-column settings", { section: columns(`w:equalWidth="0"`) }],
  ["unsupported text-column spacing", { section: columns(`w:space="2881"`) }],
  ["custom paper sizes", { section: size(12000, 15840) }],
  ["page gutters", { section: `<w:pgMar w:gutter="360"/>` }],
  ["mirrored margins", { settings: w("mirrorMargins") }],
  ["document protection", { settings: `<w:writeProtection w:recommended="1"/>` }],
  [
    "document protection",
    { settings: `<w:documentProtection w:edit="readOnly" w:enforcement="1"/>` },
  ],
] as [string, WordParts, string?][])("%s", (phrase, parts, body = p()) => {
  expect(phrases(body, parts)).toEqual([phrase]);
});

describe("headers and footers", () => {
  const reference = (kind: string, type = "default") =>
    `<w:${kind}Reference w:type="${type}" r:id="${kind}"/>`;
  const links: WordParts["links"] = {
    header: ["header", "header1.xml"],
    footer: ["footer", "footer1.xml"],
  };
  const section = reference("header") + reference("footer");
  const char = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
  const field = (instruction: string) =>
    `${char("begin")}<w:r><w:instrText>${instruction}</w:instrText></w:r>${char("separate")}${r("1")}${char("end")}`;
  const read = (header1: string, footer1: string, more: WordParts = {}) =>
    readWord(p(), { section, links, header1, footer1, ...more });

  test.each([
    ["a field", field(" PAGE ")],
    ["a simple field", `<w:fldSimple w:instr="PAGE">${r("1")}</w:fldSimple>`],
  ])("the page number of %s is no text", (_, number) => {
    const { layout, issues } = read(p(r("Top")), p(r("Page ") + number, w("jc", "center")));
    expect(issues).toEqual([]);
    expect(layout).toMatchObject({ header: "Top", footer: "Page", pageNumbers: true });
  });

  const none = p();
  test.each([
    ["complex headers or footers", p(r("a")) + p(r("b")), none],
    ["complex headers or footers", p(r("a") + `<w:r><w:tab/></w:r>`), none],
    ["complex headers or footers", none, p(`<w:hyperlink>${r("a")}</w:hyperlink>`)],
    ["complex headers or footers", none, p(`<w:r><w:pict/></w:r>`)], // a watermark
    ["header/footer fields", p(field("PAGE")), none],
    ["header/footer fields", none, p(field("PAGE \\* MERGEFORMAT"))],
    ["header/footer fields", none, p(field("PAGE") + r(" of many"))],
    ["header/footer fields", none, p(field("PAGE") + field("PAGE"))],
    ["formatted headers or footers", p(r("a", w("b"))), none],
    ["formatted headers or footers", p("", w("pBdr")), none],
  ])("%s", (phrase, header, footer) => {
    expect(read(header, footer).issues).toEqual([phrase]);
  });

  test.each([
    ["different first-page or even-page headers", { settings: w("evenAndOddHeaders") }],
    ["external headers", { links: { header: ["header", "https://example.org/"] } }],
  ] as [string, WordParts][])("%s", (phrase, parts) => {
    expect(read(none, none, parts).issues).toEqual([phrase]);
  });

  test("headers of first and even pages that are empty and switched off are none", () => {
    const more = `<w:headerReference w:type="first" r:id="more"/><w:headerReference w:type="even" r:id="more"/>`;
    const parts = {
      section: more + section,
      links: { ...links, more: ["header", "header2.xml"] } as WordParts["links"],
    };
    const header = (text: string) => ({
      "word/header2.xml": `<w:hdr xmlns:w="${NS.word}">${text}</w:hdr>`,
    });
    const { layout, issues } = read(p(r("Top")), none, { ...parts, files: header(p()) });
    expect([layout!.header, issues]).toEqual(["Top", []]);
    const { issues: lost } = read(none, none, { ...parts, files: header(p(r("First"))) });
    expect(lost).toEqual(["different first-page or even-page headers"]);
  });

  test("Document header or footer is missing.", () => {
    expect(() => readWord(p(), { section, links })).toThrow(
      "Document header or footer is missing.",
    );
  });
});
