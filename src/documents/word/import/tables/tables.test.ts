import { describe, expect, test } from "vitest";
import type { TableNode } from "../../../model/rich-document";
import { p, phrases, r, readWord, w } from "../testing/read-word";

const width = (type: string, value: string | number) => `<w:tblW w:type="${type}" w:w="${value}"/>`;
const grid = (...widths: number[]) =>
  `<w:tblGrid>${widths.map((each) => `<w:gridCol w:w="${each}"/>`).join("")}</w:tblGrid>`;
const cell = (properties = "", content = p()) =>
  `<w:tc><w:tcPr>${properties}</w:tcPr>${content}</w:tc>`;
const row = (...cells: string[]) => `<w:tr>${cells.join("")}</w:tr>`;
const header = `<w:trPr>${w("tblHeader")}</w:trPr>`;
const table = (properties: string, columns = grid(1000), rows = row(cell())) =>
  `<w:tbl><w:tblPr>${properties}</w:tblPr>${columns}${rows}</w:tbl>`;

type Line = { val?: string; sz?: number; color?: string };
const line = ({ val = "single", sz = 4, color = "auto" }: Line = {}) =>
  `w:val="${val}" w:sz="${sz}" w:color="${color}"`;
const sides = ["top", "left", "bottom", "right", "insideH", "insideV"];
const borders = (look: string, names = sides) =>
  `<w:tblBorders>${names.map((side) => `<w:${side} ${look}/>`).join("")}</w:tblBorders>`;
const margin = (side: string, twips: number) => `<w:${side} w:w="${twips}" w:type="dxa"/>`;

const gridStyle = w("tblStyle", "TableGrid");
const style = (id: string, content: string) =>
  `<w:style w:type="table" w:styleId="${id}">${content}</w:style>`;

const attrsOf = (markup: string) => (readWord(markup).blocks[0] as TableNode).attrs;

describe("the format of a table", () => {
  test("without properties", () => {
    expect(attrsOf(table(""))).toEqual({
      wordTableGrid: [1000],
      wordTableWidth: { kind: "auto", value: 0 },
      wordTableBorderMode: "none",
      wordTableAutoFit: true,
    });
  });

  test.each([
    [
      "fiftieths of a percent",
      width("pct", 2500),
      { wordTableWidth: { kind: "percent", value: 50 } },
    ],
    ["a percentage", width("pct", "50%"), { wordTableWidth: { kind: "percent", value: 50 } }],
    ["a length", width("dxa", 1000), { wordTableWidth: { kind: "points", value: 50 } }],
    ["fixed columns", `<w:tblLayout w:type="fixed"/>`, { wordTableAutoFit: false }],
    [
      "cell margins",
      `<w:tblCellMar>${margin("left", 100)}</w:tblCellMar>`,
      { wordTableMargins: { left: 5 } },
    ],
    ["Word's own grid style", gridStyle, { wordTableBorderMode: "single-auto" }],
    [
      "some lines of that style drawn again",
      gridStyle + borders(line(), ["top"]),
      { wordTableBorderMode: "single-auto" },
    ],
    ["black lines", borders(line({ color: "000000" })), { wordTableBorderMode: "single-black" }],
  ])("with %s", (_, properties, expected) => {
    expect(phrases(table(properties))).toEqual([]);
    expect(attrsOf(table(properties))).toMatchObject(expected);
  });

  test("the lines of a table may be those of all its cells", () => {
    const own = (look: string, names = sides.slice(0, 4)) =>
      cell(`<w:tcBorders>${names.map((side) => `<w:${side} ${look}/>`).join("")}</w:tcBorders>`);
    const black = line({ color: "000000" });
    const alike = table("", grid(1000), row(own(black)) + row(own(black)));
    expect([attrsOf(alike)!.wordTableBorderMode, phrases(alike)]).toEqual(["single-black", []]);
    const shared = [own(black, ["top", "left", "bottom"]), own(black, ["left", "bottom", "right"])];
    const sharing = table(
      "",
      grid(500, 500),
      row(own(black, ["top", "left", "bottom"]), own(black)) + row(...shared),
    );
    expect([attrsOf(sharing)!.wordTableBorderMode, phrases(sharing)]).toEqual(["single-black", []]);
    for (const other of [own(black, ["top"]), own(line()), cell()])
      expect(phrases(table("", grid(1000), row(own(black)) + row(other)))).toEqual([
        "table cell formatting: tcBorders",
      ]);
  });

  const custom = "custom table borders or cell margins";
  test.each([
    ["circular table styles", table(gridStyle), style("TableGrid", w("basedOn", "TableGrid"))],
    ["missing table style", table(gridStyle), style("TableGrid", w("basedOn", "Lost"))],
    ["styled tables", table(w("tblStyle", "Light")), style("Light", "")],
    ["styled tables", table(gridStyle), style("TableGrid", w("pPr"))],
    [
      "table style cell margins",
      table(gridStyle),
      style("TableGrid", `<w:tblPr>${w("tblCellMar")}</w:tblPr>`),
    ],
    ["duplicate table formatting", table(w("tblLook") + w("tblLook"))],
    ["table formatting: tblInd", table(`<w:tblInd w:w="-108" w:type="dxa"/>`)],
    ["duplicate table borders", table(borders(line(), [...sides, "top"]))],
    [custom, table(borders(line(), ["top"]))],
    [custom, table(borders(line({ sz: 8 })))],
    [custom, table(borders(line({ color: "FF0000" })))],
    ["invalid table column grid", table(width("pct", 5000), grid(...Array(51).fill(9)))],
    ["automatic table width without a column grid", table("", "")],
    ["unsupported table width", table(width("nil", 0))],
    ["unsupported table width or grid", table(width("dxa", 28_801))],
    ["unsupported table sizing", table(w("tblLayout", "loose"))],
    ["unsupported table cell margins", table(`<w:tblCellMar>${margin("start", 9)}</w:tblCellMar>`)],
    [
      "unsupported table cell margins",
      table(`<w:tblCellMar>${margin("left", 14_401)}</w:tblCellMar>`),
    ],
  ])("%s", (phrase, markup, styles = "") => {
    expect(phrases(markup, { styles })).toEqual([phrase]);
  });
});

describe("the cells of a table", () => {
  const two = grid(600, 400);
  const below = (content = "<w:p/>", more = "") => cell(w("vMerge") + more, content);
  const top = (more = "") => cell(w("vMerge", "restart") + more);

  test("over several columns and rows", () => {
    const emptyLine = p("<w:r><w:rPr/></w:r>", w("jc", "left")); // as other programs write it
    const markup = table(
      "",
      grid(600, 400, 300),
      row(header, top(w("gridSpan", 2)), cell(`<w:tcMar>${margin("top", 20)}</w:tcMar>`)) +
        row(below(emptyLine, w("gridSpan", 2)), cell(`<w:tcW w:w="300"/>`, p(r("a")))),
    );
    const { blocks, issues } = readWord(markup);
    expect(issues).toEqual([]);
    const rows = (blocks[0] as TableNode).content!;
    expect(rows.map(({ content }) => content!.map(({ type, attrs }) => [type, attrs]))).toEqual([
      [
        ["tableHeader", { colspan: 2, rowspan: 2 }],
        ["tableHeader", { colspan: 1, rowspan: 1, wordCellMargins: { top: 1 } }],
      ],
      [["tableCell", { colspan: 1, rowspan: 1 }]],
    ]);
  });

  test("may hold tables", () => {
    const inner = table("");
    const { blocks, issues } = readWord(table("", grid(1000), row(cell("", inner + p()))));
    expect(issues).toEqual([]);
    expect(
      (blocks[0] as TableNode).content![0].content![0].content!.map(({ type }) => type),
    ).toEqual(["table", "paragraph"]);
  });

  const refused = "invalid or nonempty vertical table merge";
  test.each([
    ["table content: sdt", w("sdt") + row(cell(), cell())],
    ["table row content: sdt", row(w("sdt"), cell(), cell())],
    ["table row formatting: trHeight", row(`<w:trPr>${w("trHeight")}</w:trPr>`, cell(), cell())],
    ["invalid table spans", row(cell(w("gridSpan", 0)), cell(), cell())],
    ["invalid table spans", row(cell(w("gridSpan", 51)), cell(), cell())],
    ["table cell vertical alignment", row(cell(w("vAlign", "center")), cell())],
    ["duplicate table cell formatting", row(cell(w("vAlign", "top").repeat(2)), cell())],
    ["table cell formatting: shd", row(cell(w("shd")), cell())],
    ["custom table cell widths", row(cell(`<w:tcW w:w="599"/>`), cell())],
    ["custom table cell widths", row(cell(`<w:tcW w:w="50%" w:type="pct"/>`), cell())],
    [refused, row(top(), cell()) + row(below(p(r("a"))), cell())],
    [refused, row(top(), cell()) + row(below(p("", w("keepNext"))), cell())],
    [refused, row(cell(), cell()) + row(below(), cell())], // nothing to continue
    [refused, row(top(w("gridSpan", 2))) + row(below(), cell())], // of another width
    [refused, row(top(), cell()) + row(below(), cell()).repeat(50)],
    [
      "cell margins on a vertical merge continuation",
      row(top(), cell()) + row(below("<w:p/>", w("tcMar")), cell()),
    ],
    ["unsupported vertical table merge", row(cell(w("vMerge", "some")), cell())],
    ["table rows differ from their column grid", row(cell())],
    ["continuation-only repeated table header", row(top(), top()) + row(header, below(), below())],
  ])("%s", (phrase, rows) => {
    expect(phrases(table("", two, rows))).toEqual([phrase]);
  });
});
