// Workbooks that use everything a workbook can hold, for tests that must lose nothing.

import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../model/workbook-model";

/** A fresh, valid workbook on every call. Each kind of content is there at least once. */
export function sampleWorkbook(): WorkbookModel {
  // The names depend on the sheets beside them. Rate exists twice, once for the whole workbook and
  // once, hidden, for Bob's rules alone, so a lookup by name has to mind the scope. The apostrophe
  // in that sheet's name must be doubled where a formula quotes it. Deleted points at a sheet that
  // the workbook does not have.
  return {
    kind: "workbook",
    sheets: [salesSheet(), rulesSheet(), analysisSheet(), summarySheet()],
    namedRanges: [
      { name: "Prices", sheet: "Sales", ref: "B2:B4", comment: "net\nwithout _x000a_ tax" },
      { name: "Rate", sheet: "Sales", formula: "=0.19" },
      { name: "Rate", scope: "Bob's rules", sheet: "Bob's rules", formula: "=0.07", hidden: true },
      { name: "Größter_Preis", sheet: "Sales", formula: "=MAX(Sales!$B$2:$B$4)" },
      { name: "Cell_above", sheet: "Sales", formula: "=!A1048576" },
      { name: "Deleted", sheet: "Gone", ref: "#REF!" },
    ],
    date1904: false,
    worksheetNameEditVersion: 2,
    structureEditVersion: 1,
  };
}

function salesSheet(): WorksheetModel {
  // Many of these values are easily changed by a save. A2 needs escaping in XML. A3 has outer
  // spaces, a line break of two characters and the literal text _x000D_, which XLSX would
  // otherwise read as an escaped carriage return. A4 must keep its zeros and so stay a text. B3
  // and B4 have no type, D2 has a formula but no value, and E9 has only a format. XFD1048576 is
  // the last cell that an XLSX worksheet can have.
  const cells: Record<string, WorksheetCell> = {
    A1: { value: "Fruit", type: "text", format: { bold: true, color: "#ffffff", fill: "#285D9A" } },
    B1: { value: "Price", type: "text", format: { bold: true, align: "right" } },
    C1: { value: "Since", type: "text", format: { italic: true, underline: true } },
    A2: { value: "Äpfel & <Birnen>", type: "text", note: { author: "Ann", text: "Fresh?\nYes." } },
    A3: { value: "  two\r\nlines\t_x000D_ 😀", type: "text", format: { wrap: true } },
    A4: { value: "007", type: "text" },
    B2: { value: 1.5, type: "number", format: { numberFormat: "currency" } },
    B3: { value: 0.1, format: { numberFormat: "percent", font: "Courier New", size: 9.5 } },
    B4: { value: "-12e3", format: { numberFormat: "scientific" } },
    B5: { value: 18, type: "number", formula: '=IF(SUM(Prices)>0,"yes",CONCAT("n","o"))' },
    C2: { value: 45_352, type: "number", format: { numberFormat: "date" } },
    C3: {
      value: 45_352.75,
      type: "number",
      format: { numberFormat: "custom", formatCode: 'yyyy-mm-dd" at "hh:mm' },
    },
    C4: { value: true, type: "boolean" },
    C5: { value: "#N/A", type: "error" },
    D2: { formula: "=1/0" },
    D3: { value: "", type: "number" }, // a number that was deleted
    E9: { format: { fill: "#ffee00" } },
    XFD1048576: { value: "last", type: "text" },
  };
  // Widths go by column letter and heights by row number as text, both up to the last column and
  // row of a worksheet. The header holds an ampersand, which starts a code in XLSX headers and so
  // has to be doubled in the file. The merged ranges share no cell and lie clear of the filled
  // ones.
  return {
    name: "Sales",
    cells,
    columnWidths: { A: 24, XFD: 9.5 },
    rowHeights: { "1": 30, "1048576": 409.5 },
    merges: ["F1:H1", "F2:G2"],
    freezeTopRow: true,
    defaultRowHeight: 18,
    defaultColumnWidth: 12,
    defaultRowHeightManual: true,
    printSetup: {
      paper: "A4",
      landscape: true,
      header: 'R&D "2024"',
      footer: "Confidential",
      area: "A1:H20",
      repeatRows: "1:2",
      repeatColumns: "A",
      rowBreaks: [10],
      columnBreaks: ["C"],
      scaling: { mode: "percent", percent: 80, wide: 1, tall: 0 },
    },
  };
}

function rulesSheet(): WorksheetModel {
  const cells: Record<string, WorksheetCell> = {
    A1: { value: "Points", type: "text" },
    B1: { value: "City", type: "text" },
  };
  const cities = ["Rome", "Oslo", "Rome", "", "Bern"];
  // Rows 2 to 6 get the numbers -10, 0, 10, 20 and 30. The empty city leaves B5 without a cell,
  // which gives the rules below a blank to meet.
  cities.forEach((city, at) => {
    cells[`A${at + 2}`] = { value: (at - 1) * 10, type: "number" };
    if (city) cells[`B${at + 2}`] = { value: city, type: "text" };
  });
  const always = { allowBlank: true, message: "" };
  // The rules fit the cells above and have to pass validateSheetData. Each entry check has a
  // column of its own, since their ranges may not overlap, while the conditional formats share
  // A2:A6 freely. With these numbers "less than 0" meets only A2, and =$A2>20 only row 6. The icon
  // thresholds are of three types, so their order is not compared.
  return {
    name: "Bob's rules",
    cells,
    validations: [
      { ref: "B2:B6", type: "list", ...always, items: ["Rome", "Oslo", "Bern & more"] },
      { ref: "C2:C6", type: "list", ...always, formula: "=$B$2:$B$6" },
      { ref: "A2:A6", type: "whole", ...always, operator: "between", values: ["-10", "0x64"] },
      { ref: "D2:D6", type: "decimal", ...always, operator: "greaterThan", values: ["1.5"] },
      {
        ref: "E2:E6",
        type: "textLength",
        allowBlank: false,
        message: 'Use "short" texts.',
        operator: "lessThanOrEqual",
        values: ["8"],
      },
      { ref: "F2:F6", type: "custom", ...always, formula: "=F2<>A2" },
    ],
    conditionalFormats: [
      { ref: "A2:A6", operator: "lessThan", values: ["0"], format: { color: "#c00000" } },
      {
        ref: "B2:B6",
        operator: "contains",
        values: ["o"],
        format: { bold: true, fill: "#FFF2CC" },
      },
      { ref: "A2:B6", kind: "formula", formula: "=$A2>20", format: { fill: "#e2efda" } },
      { ref: "A2:A6", kind: "dataBar", colors: ["#285d9a"] },
      {
        ref: "A2:A6",
        kind: "colorScale",
        colors: ["#ff0000", "#ffff00", "#00ff00"],
        thresholds: [{ type: "min" }, { type: "num", value: 5 }, { type: "max" }],
      },
      {
        ref: "A2:A6",
        kind: "iconSet",
        iconSet: "3Arrows",
        reverse: true,
        showValue: false,
        thresholds: [
          { type: "percent", value: 0 },
          { type: "percentile", value: 40 },
          { type: "num", value: 20, gte: false },
        ],
      },
    ],
    autoFilter: {
      ref: "A1:B6",
      columns: [
        { column: 0, operator: "greaterThanOrEqual", values: ["0"] },
        { column: 1, operator: "notBlank", values: [] },
      ],
    },
  };
}

function analysisSheet(): WorksheetModel {
  // The other numbers follow from these: the amounts add up to 10 + 5 + 7 = 22, which D2 stores as
  // its result, and the summary sheet repeats the sums by region. A change here has to be carried
  // over to both.
  const rows = [
    ["Region", "Amount", "Tax"],
    ["North", 10, 1.9],
    ["South", 5, 0.95],
    ["North", 7, 1.33],
  ];
  const cells: Record<string, WorksheetCell> = {};
  rows.forEach((row, at) =>
    row.forEach((value, column) => {
      const type = typeof value === "number" ? "number" : "text";
      // The letters cover three columns; a longer row would need more of them.
      cells[`${"ABC"[column]}${at + 1}`] = { value, type };
    }),
  );
  // D2 lies outside the table's A1:C4, so its sum over the Amount column does not include itself.
  return {
    name: "Analysis",
    cells: { ...cells, D2: { value: 22, type: "number", formula: "=SUM(Orders[Amount])" } },
    tables: [{ name: "Orders", ref: "A1:C4" }],
    charts: [
      { type: "bar", name: "Amounts & taxes", ref: "A1:C4" },
      { type: "line", name: "Amounts", ref: "A1:B4" },
      { type: "pie", name: "Shares", ref: "A1:B4" },
    ],
  };
}

function summarySheet(): WorksheetModel {
  // These are plain values, not formulas: North is 10 + 7 = 17, South 5, and together they make
  // 22. The fields in pivotSource count from 0 within A1:C4, so 0 is Region and 1 is Amount.
  return {
    name: "Pivot summary",
    cells: {
      A1: { value: "Region", type: "text", format: { bold: true } },
      B1: { value: "sum of Amount", type: "text", format: { bold: true } },
      A2: { value: "North", type: "text" },
      B2: { value: 17, type: "number" },
      A3: { value: "South", type: "text" },
      B3: { value: 5, type: "number" },
      A4: { value: "Grand total", type: "text", format: { bold: true } },
      B4: { value: 22, type: "number", format: { bold: true } },
    },
    columnWidths: { A: 28, B: 22 },
    merges: [],
    freezeTopRow: true,
    pivotSource: { sheet: "Analysis", ref: "A1:C4", rowField: 0, valueField: 1, aggregate: "sum" },
  };
}

/** Texts and numbers in turn, on worksheets of 10 columns. */
export function largeWorkbook(sheets: number, cellsPerSheet: number): WorkbookModel {
  return {
    kind: "workbook",
    sheets: Array.from({ length: sheets }, (_, sheet) => {
      const cells: Record<string, WorksheetCell> = {};
      for (let at = 0; at < cellsPerSheet; at++) {
        // Fills row by row: 0 is A1, 9 is J1, 10 is A2 and 23 is D3. The ten letters and both tens
        // have to change together.
        const address = `${"ABCDEFGHIJ"[at % 10]}${Math.floor(at / 10) + 1}`;
        cells[address] =
          at % 2 === 0 ? { value: `Text ${sheet} ${at}`, type: "text" } : { value: at / 8 };
      }
      return { name: `Sheet${sheet + 1}`, cells, columnWidths: {}, merges: [] };
    }),
  };
}
