import { describe, expect, test } from "vitest";
import { p, phrases, r, readWord, w, type WordParts } from "../testing/read-word";

const style = (id: string, content: string, attributes = `w:type="paragraph"`) =>
  `<w:style ${attributes} w:styleId="${id}">${content}</w:style>`;
const rPr = (...content: string[]) => `<w:rPr>${content.join("")}</w:rPr>`;
const pPr = (...content: string[]) => `<w:pPr>${content.join("")}</w:pPr>`;
const defaults = (run: string, paragraph = "") =>
  `<w:docDefaults><w:rPrDefault>${run}</w:rPrDefault>${paragraph}</w:docDefaults>`;

/** The marks of a run, without the font and size that every run has unless they are asked for. */
function marks(properties: string, { styles = "", files = {} }: WordParts = {}) {
  const { blocks, issues } = readWord(p(r("a", properties)), { styles, files });
  const found = (blocks[0].content![0] as { marks: { type: string; attrs?: object }[] }).marks;
  return { marks: found, issues };
}
const look = (properties: string, parts?: WordParts) =>
  Object.fromEntries(marks(properties, parts).marks.map(({ type, attrs }) => [type, attrs]));
const arial = { fontFamily: "Arial", fontSize: "12pt" };

describe("a run", () => {
  test.each([
    ["without any styles", "", "", arial],
    ["with empty defaults", "", defaults(""), { fontFamily: "Times New Roman", fontSize: "10pt" }],
    ["with half a point", w("sz", 21), "", { ...arial, fontSize: "10.5pt" }],
    ["of the largest size", w("sz", 192), "", { ...arial, fontSize: "96pt" }],
    ["in the automatic colour", w("color", "auto"), "", { color: "#000000", colorAutomatic: true }],
    ["in a colour", w("color", "c000Ff"), "", { color: "#c000Ff", colorAutomatic: false }],
    [
      "highlighted over its shading",
      `<w:shd w:val="clear" w:fill="00FF00"/>${w("highlight", "yellow")}`,
      "",
      { backgroundColor: "#ffff00" },
    ],
    [
      "shaded with a pattern",
      `<w:shd w:val="pct15" w:fill="FFFFFF"/>`,
      "",
      { backgroundColor: "#FFFFFF" },
    ],
    ["underlined in a colour", `<w:u w:val="single" w:color="FF0000"/>`, "", arial],
    ["with ligatures", `<w14:ligatures w14:val="all"/>`, "", { ligatures: "all" }],
  ])("%s", (_, properties, styles, expected) => {
    expect(marks(properties, { styles }).issues).toEqual([]);
    expect(look(properties, { styles }).textStyle).toMatchObject(expected);
  });

  test("takes colours and fonts from the theme", () => {
    const theme = `<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">
      <a:clrScheme><a:dk1><a:sysClr val="windowText" lastClr="101010"/></a:dk1><a:accent1><a:srgbClr val="4F81BD"/></a:accent1></a:clrScheme>
      <a:majorFont><a:latin typeface="Calibri"/></a:majorFont><a:minorFont><a:latin typeface="Cambria"/></a:minorFont></a:theme>`;
    const parts = { files: { "word/theme/theme1.xml": theme } };
    const properties = `<w:rFonts w:asciiTheme="majorHAnsi"/><w:color w:themeColor="accent1"/>`;
    expect(look(properties, parts).textStyle).toMatchObject({
      fontFamily: "Calibri",
      color: "#4F81BD",
    });
    expect(look(`<w:rFonts w:hAnsiTheme="minorHAnsi"/>`, parts).textStyle).toMatchObject({
      fontFamily: "Cambria",
    });
  });

  test("switches off what its style switches on", () => {
    const colored = w("highlight", "yellow") + `<w:shd w:val="clear" w:fill="00FF00"/>`;
    const styles = style(
      "Loud",
      rPr(w("b"), w("i"), w("u", "single"), w("vertAlign", "superscript"), colored),
    );
    const rStyle = w("rStyle", "Loud");
    expect(Object.keys(look(rStyle, { styles }))).toEqual([
      ...["bold", "italic", "underline", "superscript", "textStyle"],
    ]);
    const off = w("b", "0") + w("i", "false") + w("u", "none") + w("vertAlign", "baseline");
    const plain = w("highlight", "none") + `<w:shd w:val="clear" w:fill="auto"/>`;
    expect(look(rStyle + off + plain, { styles })).toEqual({ textStyle: arial });
    // The shading is still there below the highlight.
    expect(look(rStyle + w("highlight", "none"), { styles }).textStyle).toMatchObject({
      backgroundColor: "#00FF00",
    });
  });

  test("has no formatting that is switched off", () => {
    expect(phrases(p(r("a", w("rtl", 0) + w("smallCaps", "false"))))).toEqual([]);
  });

  test("follows its paragraph's style, its own style and itself, in this order", () => {
    const styles =
      defaults(rPr(w("sz", 20), w("strike"))) +
      style("Base", rPr(w("sz", 22), w("color", "111111"))) +
      style("Text", w("basedOn", "Base") + rPr(w("sz", 24), w("b"))) +
      style("Word", rPr(w("sz", 26), w("i")), `w:type="character"`);
    const { blocks } = readWord(
      p(
        r("a") + r("b", w("rStyle", "Word")) + r("c", w("rStyle", "Word") + w("sz", 28)),
        w("pStyle", "Text"),
      ),
      { styles },
    );
    const sizes = (blocks[0].content as { marks: { type: string; attrs?: object }[] }[]).map(
      ({ marks }) =>
        marks.map(({ type, attrs }) => (attrs as { fontSize?: string })?.fontSize ?? type),
    );
    expect(sizes).toEqual([
      ["bold", "strike", "12pt"],
      ["bold", "italic", "strike", "13pt"],
      ["bold", "italic", "strike", "14pt"],
    ]);
  });
});

describe("a paragraph", () => {
  const attrs = (properties: string, styles = "") =>
    readWord(p("", properties), { styles }).blocks[0].attrs;
  const spacing = (attributes: string) => `<w:spacing ${attributes}/>`;

  test.each([
    [
      "single lines",
      spacing(`w:line="240"`),
      { lineHeight: 1, lineRule: "single", lineSpacing: null },
    ],
    [
      "some lines",
      spacing(`w:line="300" w:lineRule="auto"`),
      { lineHeight: 1.25, lineRule: "multiple" },
    ],
    [
      "lines of a height",
      spacing(`w:line="280" w:lineRule="exact"`),
      { lineRule: "exact", lineSpacing: 14 },
    ],
    [
      "space as around the paragraphs of web pages",
      spacing(`w:before="100" w:beforeAutospacing="1" w:after="100" w:afterAutospacing="0"`),
      { spaceBefore: 14, spaceAfter: 5 },
    ],
    ["space around it", spacing(`w:before="60" w:after="160"`), { spaceBefore: 3, spaceAfter: 8 }],
    [
      "a hanging line",
      `<w:ind w:left="720" w:hanging="360"/>`,
      { indentLeft: 36, indentFirst: -18 },
    ],
    ["a first line that wins", `<w:ind w:firstLine="0" w:hanging="360"/>`, { indentFirst: 0 }],
    [
      "indentation by reading direction",
      `<w:ind w:start="720" w:end="360"/>`,
      { indentLeft: 36, indentRight: 18 },
    ],
    ["both edges straight", w("jc", "both"), { textAlign: "justify" }],
    ["pagination", w("keepNext") + w("widowControl", "0"), { keepNext: true, widowControl: false }],
  ])("with %s", (_, properties, expected) => {
    expect(phrases(p("", properties))).toEqual([]);
    expect(attrs(properties)).toMatchObject(expected);
  });

  test("starts from the defaults of the file", () => {
    const single = { lineHeight: 1, lineRule: "single", lineSpacing: null };
    expect(attrs("")).toEqual({ spaceBefore: 0, spaceAfter: 0, ...single });
    const paragraph = `<w:pPrDefault>${pPr(spacing(`w:after="160"`))}</w:pPrDefault>`;
    expect(attrs("", defaults("", paragraph))).toEqual({
      ...{ spaceBefore: 0, spaceAfter: 8 },
      ...single,
    });
  });

  test.each([
    ["by its outline level", w("outlineLvl", 2), "", 3],
    ["by the name of its style", w("pStyle", "heading 3"), style("heading 3", ""), 3],
    [
      "like the style that its own is based on",
      w("pStyle", "Heading2"),
      style("Heading1", pPr(w("outlineLvl", 0))) + style("Heading2", w("basedOn", "Heading1")),
      1,
    ],
    [
      "unless it is plain text again",
      w("pStyle", "Heading1") + w("outlineLvl", 9),
      style("Heading1", ""),
      undefined,
    ],
  ])("is a heading %s", (_, properties, styles, level) => {
    const { type, attrs } = readWord(p("", properties), { styles }).blocks[0];
    expect([type, (attrs as { level?: number }).level]).toEqual([
      level ? "heading" : "paragraph",
      level,
    ]);
  });
});

const chain = (length: number) =>
  Array.from({ length }, (_, i) => style(`S${i}`, w("basedOn", `S${i + 1}`))).join("");

test("32 styles may be based on each other", () => {
  expect(phrases(p("", w("pStyle", "S0")), { styles: chain(32) })).toEqual([]);
});

test.each([
  ["circular document styles", p("", w("pStyle", "S0")), chain(33)],
  ["circular document styles", p("", w("pStyle", "A")), style("A", w("basedOn", "A"))],
  ["unsupported ligature setting", p(r("a", `<w14:ligatures w14:val="some"/>`))],
  ["text formatting: caps", p(r("a", w("caps")))],
  ["text formatting: glow", p(r("a", `<w14:glow/>`))],
  ["special underline styles", p(r("a", w("u", "double")))],
  ["font sizes outside the editor range", p(r("a", w("sz", 11)))],
  ["font sizes outside the editor range", p(r("a", w("sz", 193)))],
  ["unsupported text highlight", p(r("a", w("highlight", "pink")))],
  ["tinted theme colors", p(r("a", `<w:color w:themeColor="accent1" w:themeShade="BF"/>`))],
  ["paragraph formatting: pBdr", p("", `<w:pBdr>${w("top", "single")}</w:pBdr>`)],
  ["custom tab stops", p("", `<w:tabs><w:tab w:val="left" w:pos="360"/></w:tabs>`)],
  ["contextual paragraph spacing", p("", w("contextualSpacing"))],
  ["special paragraph alignment", p("", w("jc", "distribute"))],
  ["invalid paragraph line spacing", p("", `<w:spacing w:line="-240"/>`)],
  ["unknown paragraph line spacing rule", p("", `<w:spacing w:line="240" w:lineRule="most"/>`)],
  ["invalid paragraph outline level", p("", w("outlineLvl", 10))],
  ["outline levels seven through nine", p("", w("outlineLvl", 6))],
])("%s", (phrase, body, styles = "") => {
  expect(phrases(body, { styles })).toEqual([phrase]);
});
