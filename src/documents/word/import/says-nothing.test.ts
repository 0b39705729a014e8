import { expect, test } from "vitest";
import { p, phrases, r, readWord, w, type WordParts } from "./testing/read-word";

const grid = `<w:tblGrid><w:gridCol w:w="100"/></w:tblGrid>`;
const table = (format: string, row = "", cell = "") =>
  `<w:tbl><w:tblPr>${format}</w:tblPr>${grid}` +
  `<w:tr><w:trPr>${row}</w:trPr><w:tc><w:tcPr>${cell}</w:tcPr>${p()}</w:tc></w:tr></w:tbl>`;
const restarting = `<w:footnotePr>${w("numRestart", "eachSect")}</w:footnotePr>`;
const hyphenating: WordParts = {
  settings: w("autoHyphenation"),
  styles: `<w:docDefaults><w:pPrDefault><w:pPr>${w("suppressAutoHyphens", "true")}</w:pPr></w:pPrDefault></w:docDefaults>`,
};

test.each<[string, string, WordParts?]>([
  [
    "a page",
    p(),
    { section: w("formProt", "false") + w("textDirection", "lrTb") + w("bidi", 0) + restarting },
  ],
  ["a paragraph", p("", w("bidi", 0) + w("autoSpaceDE") + w("suppressLineNumbers"))],
  ["a paragraph outside of lists", p("", `<w:numPr>${w("ilvl", 0)}${w("numId", 0)}</w:numPr>`)],
  [
    "an item whose text begins at a tab stop",
    p(
      "",
      `<w:tabs>${w("tab", "clear")}<w:tab w:val="left" w:pos="709"/></w:tabs><w:ind w:left="709" w:hanging="283"/>`,
    ),
  ],
  ["text", p(r("a", w("rtl", 0) + w("smallCaps", "false") + w("spacing", 0) + w("w", 100)))],
  [
    "a table",
    table(`<w:tblInd w:w="0" w:type="dxa"/>${w("jc", "left")}`, w("cantSplit", 0), w("noWrap", 0)),
  ],
  ["words that no paragraph divides", p() + p("", w("suppressAutoHyphens")), hyphenating],
])("what is off keeps nothing read-only: %s", (_, body, parts) => {
  expect(phrases(body, parts)).toEqual([]);
});

test.each<[string, string, WordParts?]>([
  ["section formatting: bidi", p(), { section: w("bidi") }],
  ["section formatting: footnotePr", p(), { section: restarting.replace("eachSect", "eachPage") }],
  ["section formatting: textDirection", p(), { section: w("textDirection", "tbRl") }],
  ["paragraph formatting: wordWrap", p("", w("wordWrap", "off"))],
  ["paragraph formatting: shd", p("", `<w:shd w:val="clear" w:fill="auto" w:themeFill="text1"/>`)],
  ["paragraph formatting: suppressAutoHyphens", p("", w("suppressAutoHyphens", 0)), hyphenating],
  ["table formatting: jc", table(w("jc", "center"))],
])("what is on does: %s", (phrase, body, parts) => {
  expect(phrases(body, parts)).toEqual([phrase]);
});

test("of several bodies only the first could be saved", () => {
  const { issues } = readWord(`${p()}</w:body><w:body>${p()}`);
  expect(issues).toEqual(["several document bodies"]);
});
