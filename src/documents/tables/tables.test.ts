import { describe, expect, test } from "vitest";
import type { CellAttributes, TableAttributes, TableNode } from "../model/rich-document";
import { cell, row } from "../testing/documents";
import { documentCellMargins, documentCellPaddingCss } from "./cell-margins";
import { parseDocumentCellPadding } from "./cell-padding";
import { documentTableColumnWidths, documentTableGridFromProportions } from "./column-widths";
import { documentTableGridLayout } from "./grid-layout";
import { validateDocumentTableFormat } from "./table-format";
import { documentTableCss } from "./table-style";

/** Each row as its cells' [colspan, rowspan]. */
function table(rows: [number, number][][], attrs?: TableAttributes): TableNode {
  const cells = (spans: [number, number][]) =>
    spans.map(([colspan, rowspan]) => cell("", { colspan, rowspan }));
  return { type: "table", attrs, content: rows.map((spans) => row(...cells(spans))) };
}

describe("the grid", () => {
  test("shows a spanning cell in each of its rows", () => {
    const { columns, rows } = documentTableGridLayout(
      table([
        [
          [1, 2],
          [2, 1],
        ],
        [
          [1, 1],
          [1, 1],
        ],
      ]),
    );
    expect(columns).toBe(3);
    const places = rows.map((entries) =>
      entries.map(({ column, colspan, continuation }) => [column, colspan, continuation]),
    );
    expect(places).toEqual([
      [
        [0, 1, false],
        [1, 2, false],
      ],
      [
        [0, 1, true],
        [1, 1, false],
        [2, 1, false],
      ],
    ]);
  });

  test("allows a row without cells of its own", () => {
    expect(documentTableGridLayout(table([[[2, 2]], []])).rows[1]).toHaveLength(1);
  });

  test.each<[string, [number, number][][], string]>([
    ["no rows", [], "Use a rectangular table with 1–5,000 rows and at most 50 columns."],
    ["an empty row", [[]], "Table rows must cover the same columns without gaps."],
    [
      "a narrower row",
      [[[2, 1]], [[1, 1]]],
      "Table rows must cover the same columns without gaps.",
    ],
    [
      "a hole",
      [
        [
          [1, 1],
          [1, 2],
        ],
        [],
      ],
      "Table rows must cover the same columns without gaps.",
    ],
    [
      "column 51",
      [
        [
          [25, 1],
          [26, 1],
        ],
      ],
      "Table cells overlap or exceed 50 columns.",
    ],
    [
      "an overlap",
      [
        [
          [1, 1],
          [1, 2],
        ],
        [[2, 1]],
      ],
      "Table cells overlap or exceed 50 columns.",
    ],
    ["a span below the last row", [[[1, 1]], [[1, 2]]], "Invalid table span."],
  ])("refuses %s", (_, rows, sentence) => {
    expect(() => documentTableGridLayout(table(rows))).toThrow(sentence);
  });
});

describe("column widths", () => {
  const threeColumns = (...wordTableGrid: number[]) =>
    documentTableColumnWidths(
      table(
        [
          [
            [1, 1],
            [2, 1],
          ],
          [
            [1, 1],
            [1, 1],
            [1, 1],
          ],
        ],
        { wordTableGrid },
      ),
    );

  test("keep the width of a table whose columns changed", () => {
    expect(threeColumns(1, 2, 3)).toEqual([1, 2, 3]);
    expect(threeColumns(2000, 2000)).toEqual([1334, 1333, 1333]);
    expect(() => threeColumns(2)).toThrow("The table grid is too narrow for its columns.");
  });

  test.each([
    [[1, 1, 1], 100, [34, 33, 33]],
    [[1, 1000], 10, [1, 9]],
    [[1, 1, 1000], 4, [1, 1, 2]],
  ])("of proportions %j in %i twips", (proportions, total, widths) => {
    expect(documentTableGridFromProportions(proportions, total)).toEqual(widths);
  });

  test("refuse proportions without a width", () => {
    for (const proportions of [[], [0], [NaN], Array(51).fill(1)])
      expect(() => documentTableGridFromProportions(proportions, 100)).toThrow(
        "Use positive column proportions and a bounded table width.",
      );
  });
});

describe("the format", () => {
  const grid = [1000];
  test.each<[object, string]>([
    [{ wordTableMargins: { start: 1 } }, "Invalid table cell margins."],
    [{ wordTableMargins: { top: 0.03 } }, "Use cell margins from zero to 720 points in"],
    [{ wordTableBorderMode: "double" }, "Unsupported table border format."],
    [{ wordTableAutoFit: 1 }, "Invalid table automatic sizing."],
    [{ wordTableGrid: [28_800, 1] }, "Use a bounded table column grid."],
    [{ wordTableWidth: { kind: "percent", value: 50, more: 1 } }, "Invalid table width."],
    [{ wordTableWidth: { kind: "auto", value: 0 } }, "Automatic table width needs its"],
    [{ wordTableWidth: { kind: "percent", value: 33.33 } }, "Use a table percentage above zero"],
    [{ wordTableWidth: { kind: "points", value: 1440.05 } }, "Use a table width above zero"],
  ])("refuses %j", (attrs, sentence) => {
    expect(() => validateDocumentTableFormat(attrs as TableAttributes)).toThrow(sentence);
  });

  test.each<[TableAttributes, string]>([
    [{}, "width:100%;table-layout:auto;--word-table-border:0.5pt solid #000000;"],
    [
      {
        wordTableGrid: grid,
        wordTableWidth: { kind: "auto", value: 0 },
        wordTableBorderMode: "none",
        wordTableAutoFit: false,
      },
      "width:50pt;table-layout:fixed;--word-table-border:none;",
    ],
    [{ wordTableWidth: { kind: "percent", value: 33.34 } }, "width:33.34%;"],
  ])("%j is styled", (attrs, css) => {
    expect(documentTableCss(attrs)).toContain(css);
  });
});

test("a cell's margins stand over the table's, side by side", () => {
  const tableAttrs: TableAttributes = { wordTableMargins: { left: 3, top: 2 } };
  const cellAttrs: CellAttributes = { wordCellMargins: { left: 1 } };
  expect(documentCellMargins(tableAttrs, cellAttrs)).toEqual({
    top: 2,
    right: 0.5,
    bottom: 0,
    left: 1,
  });
  expect(documentCellPaddingCss()).toBe(
    "padding-top:0pt;padding-right:0.5pt;padding-bottom:0pt;padding-left:0.5pt;",
  );
});

test.each<[string, object]>([
  ["padding: 1pt 2pt", { top: 1, right: 2, bottom: 1, left: 2 }],
  ["padding: 1pt 2pt 3pt", { top: 1, right: 2, bottom: 3, left: 2 }],
  ["padding: 0; padding-left: 10PX", { top: 0, right: 0, bottom: 0, left: 7.5 }],
  ["padding-top: .06pt", { top: 0.05 }],
  ["padding-top: 1in", { top: 72 }],
])("reads %s", (css, margins) => {
  expect(parseDocumentCellPadding(declarations(css))).toEqual(margins);
});

test("refuses padding that it can't read, and sees none in other properties", () => {
  for (const value of ["3", "11in", "1em", "1 pt", "-1pt", "", "1pt 1pt 1pt 1pt 1pt"])
    expect(() => parseDocumentCellPadding([["padding", value]])).toThrow(
      "Unsupported table cell padding.",
    );
  expect(parseDocumentCellPadding([["margin", "a"]])).toBeUndefined();
});

function declarations(css: string): [string, string][] {
  return css.split("; ").map((declaration) => declaration.split(": ") as [string, string]);
}
