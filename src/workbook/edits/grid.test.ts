import fc from "fast-check";
import { describe, expect, test } from "vitest";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../model/workbook-model";
import { frozen } from "../testing/frozen";
import { enterCellText, parseCellInput } from "./cells/cell-input";
import { cellInputText } from "./cells/cell-input-text";
import { cellRange } from "./selection/cell-range";
import { clearCells } from "./cells/clear-cells";
import { clipboardRows, clipboardText } from "./cells/clipboard-text";
import { copyCells, readCopiedCells } from "./cells/copied-cells";
import { formatRange } from "./cells/format-range";
import { mergeCells, unmergeCells } from "./cells/merged-cells";
import { moveSelection, moveToShownCell } from "./selection/move-selection";
import { pasteCells } from "./cells/paste-cells";
import { resizeCells } from "./rows-and-columns/resize-cells";
import { setCellNote } from "./cells/set-cell-note";
import { sortRange } from "./cells/sort-range";
import { sumBelow } from "./cells/sum-below";

type Cells = WorksheetModel["cells"];

const workbook = (sheet: Partial<WorksheetModel>): WorkbookModel =>
  frozen({ kind: "workbook", sheets: [{ name: "One", cells: {}, ...sheet }] });

const bold = { format: { bold: true } };
const noted = { note: { author: "Ann", text: "Why?" } };
const text = (value: string): WorksheetCell => ({ value, type: "text" });
const number = (value: string): WorksheetCell => ({ value, type: "number" });

const read = (cells: Cells) => (address: string) => cells[address]?.value ?? "";

test("a range is known by its corners, however large", () => {
  expect(cellRange("c2:B1")).toMatchObject({
    start: { row: 0, col: 1 },
    end: { row: 1, col: 2 },
    ids: ["B1", "C1", "B2", "C2"],
  });
  expect(cellRange("xfd1048576").count).toBe(1);
  const all = cellRange("A1:XFD1048576");
  expect(all.count).toBe(17_179_869_184);
  expect(() => all.ids).toThrow("Select up to 100,000 cells for this.");
  for (const wrong of ["", "A", "A0", "A01", "$A$1", "A1:", "A1:B2:C3", "XFE1", "A1048577", " A1"])
    expect(() => cellRange(wrong)).toThrow("Use one cell or a range, such as A1 or A1:B20.");
});

describe("cell input", () => {
  test.each(["42", "-0.5", "1.5e3", "0"])("%s is a number", (input) => {
    expect(parseCellInput(input, { ...bold, ...text("old") })).toEqual({
      ...bold,
      ...number(input),
    });
  });
  test.each(["007", "+1", "1.", "1e400", "#N/A"])("%s is a text", (input) => {
    expect(parseCellInput(input)).toEqual(text(input));
  });
  test("an apostrophe makes a text, and nothing leaves a blank cell", () => {
    expect(parseCellInput("'=1")).toEqual(text("=1"));
    expect(parseCellInput("", { ...number("1"), ...bold, ...noted })).toEqual({
      ...bold,
      ...noted,
    });
  });
  test("a formula takes the place of an error", () => {
    const formula = { value: "", formula: "=A1" };
    expect(parseCellInput("=A1", { value: "#N/A", type: "error" })).toEqual(formula);
  });
  test.each<[string, WorksheetCell]>([
    ["'12", text("12")],
    ["'=1", text("=1")],
    ["''x", text("'x")],
    ["007", text("007")],
    ["=A1+1", { formula: "=A1+1", value: 3 }],
    ["'=1", { value: "=1" }],
    ["12", { value: "12" }],
    ["1.5", { value: 1.5, type: "number" }],
    ["", { ...bold }],
  ])("%j is shown to edit a cell, and gives it back", (input, cell) => {
    expect(cellInputText(cell)).toBe(input);
    expect(cellInputText(parseCellInput(input))).toBe(input);
  });
  test("an entry that breaks its rule is refused", () => {
    const sheet = {
      cells: { B1: number("2") },
      validations: [
        { ref: "A1:A9", type: "custom", allowBlank: true, message: "", formula: "=A1>B1" } as const,
      ],
    };
    const model = workbook(sheet);
    expect(enterCellText(model, 0, "A1", "=B1+1").sheets[0].cells.A1.formula).toBe("=B1+1");
    expect(() => enterCellText(model, 0, "A1", "1")).toThrow(
      "A1: This value does not meet the cell’s validation rule.",
    );
    expect(() => pasteCells(model, 0, "A1", pasted("3\n-1"))).toThrow(
      "A2: This value does not meet",
    );
  });
});

test("the selection moves over merges and hidden rows, and stays on the worksheet", () => {
  const merges = ["A1:C1"];
  const moved = (address: string, key: string) => moveSelection(address, key, merges);
  expect([moved("A1", "ArrowRight"), moved("D1", "Tab"), moved("D1", "ArrowLeft")]).toEqual([
    "D1",
    "E1",
    "C1",
  ]);
  expect([moved("A1", "ArrowLeft"), moved("B1", "ArrowUp"), moved("A1", "Enter")]).toEqual([
    "A1",
    "B1",
    "A2",
  ]);
  expect([moved("XFD1048576", "Tab"), moved("XFD1048576", "ArrowDown")]).toEqual([
    "XFD1048576",
    "XFD1048576",
  ]);

  const cells = { A2: text("x"), A4: text("x"), A5: text("y") };
  const autoFilter = {
    ref: "A1:A5",
    columns: [{ column: 0, operator: "equal", values: ["x"] }],
  } as const;
  const [sheet] = workbook({ cells, autoFilter: structuredClone(autoFilter) as never }).sheets;
  const shown = (address: string, key: string) => moveToShownCell(sheet, address, key, read(cells));
  expect([shown("B2", "Enter"), shown("B4", "ArrowDown"), shown("B4", "ArrowUp")]).toEqual([
    "B4",
    "B6",
    "B2",
  ]);
  expect(shown("B2", "Tab")).toBe("C2");
});

test("clearing leaves formats, notes and hidden rows", () => {
  const cells: Cells = {
    A1: number("1"),
    A2: { ...text("x"), ...bold },
    A3: { formula: "=1", value: 1, ...noted },
    A4: { value: "#N/A", type: "error" },
    B1: text("x"),
  };
  const cleared = clearCells(workbook({ cells }), 0, "A1048576:A1", read(cells));
  expect(cleared.sheets[0].cells).toEqual({ A2: bold, A3: noted, B1: cells.B1 });

  const autoFilter = {
    ref: "A1:A4",
    columns: [{ column: 0, operator: "equal" as const, values: ["x"] }],
  };
  const filtered = clearCells(workbook({ cells, autoFilter }), 0, "A1:B4", read(cells));
  expect(filtered.sheets[0].cells).toEqual({ A2: bold, A3: cells.A3, A4: cells.A4 });
});

/** What a clipboard holds, for a worksheet without a filter. */
const pasted = (text: string, cells = "") => ({
  text,
  cells: readCopiedCells(cells),
  read: read({}),
});

describe("pasting", () => {
  const cells: Cells = {
    B2: { ...text("old"), ...bold },
    B3: { ...number("1"), ...noted },
    D4: text("far"),
  };
  const model = workbook({ cells, merges: ["D2:E2"] });

  test("fills rows and columns as if they were typed", () => {
    const { sheets } = pasteCells(model, 0, "B2", pasted("1\t=B2\r\n\tx\r\n"));
    expect(sheets[0].cells).toEqual({
      B2: { ...bold, ...number("1") },
      C2: { value: "", formula: "=B2" },
      B3: noted,
      C3: text("x"),
      D4: cells.D4,
    });
  });

  test.each([
    ['"two\nlines"\tb\nc', { A1: "two\nlines", B1: "b", A2: "c" }],
    ['"say ""hi"""\t"a\tb"', { A1: 'say "hi"', B1: "a\tb" }],
    ['"typed"\t"open\nc', { A1: '"typed"', B1: '"open', A2: "c" }], // quotes of the text itself
  ])("%j has quotes where other programs need them", (clipboard, expected) => {
    const { cells } = pasteCells(workbook({}), 0, "A1", pasted(clipboard)).sheets[0];
    const values = Object.entries(cells).map(([address, { value }]) => [address, value]);
    expect(Object.fromEntries(values)).toEqual(expected);
    expect(clipboardText(clipboardRows(clipboard))).toBe(
      clipboard.replace('"say ""hi"""', 'say "hi"'),
    );
  });

  test.each([
    [
      'Pears\t1\n"\t2\n"\t3\nPlums\t4',
      [
        ["Pears", "1"],
        ['"', "2"],
        ['"', "3"],
        ["Plums", "4"],
      ],
    ],
    [
      'Pipe 5"\t2 m\n"\t3 m\nPipe 6"\t2 m',
      [
        ['Pipe 5"', "2 m"],
        ['"', "3 m"],
        ['Pipe 6"', "2 m"],
      ],
    ],
    ['a\n"\n"\n"', [["a"], ['"'], ['"'], ['"']]],
  ])("%j has ditto marks in fields of their own", (clipboard, rows) => {
    expect(clipboardRows(clipboard)).toEqual(rows);
    expect(clipboardText(rows)).toBe(clipboard);
  });

  test("what is copied from several cells is read back, whatever its quotation marks", () => {
    const field = fc
      .array(fc.constantFrom('"', '""', "a", " ", "\t", "\n"), { maxLength: 5 })
      .map((pieces) => pieces.join("").replace(/^[\t\n]+/, ""));
    const row = fc.array(field, { minLength: 2, maxLength: 2 });
    fc.assert(
      fc.property(fc.array(row, { minLength: 1, maxLength: 4 }), (rows) => {
        expect(clipboardRows(clipboardText(rows))).toEqual(rows);
      }),
    );
  });

  test("rows that the filter hides are neither copied nor overwritten", () => {
    const rows: Cells = { A2: text("x"), A3: text("y"), A4: text("x"), B3: text("hidden") };
    const autoFilter = {
      ref: "A1:A4",
      columns: [{ column: 0, operator: "equal" as const, values: ["x"] }],
    };
    const filtered = workbook({ cells: rows, autoFilter });
    const copied = copyCells(filtered, 0, "A2:A4", read(rows));
    expect(JSON.parse(copied!)).toHaveLength(2);
    const clipboard = { text: "1\n2\n3", read: read(rows) };
    const { cells } = pasteCells(filtered, 0, "B2", clipboard).sheets[0];
    expect([cells.B2, cells.B3, cells.B4, cells.B5].map(({ value }) => value)).toEqual([
      "1",
      "hidden",
      "2",
      "3",
    ]);
  });

  test.each([
    ["Paste exceeds worksheet boundaries.", "XFD1", "a\tb"],
    ["Paste up to 10,000 cells at once.", "A1", "\t".repeat(10_000)],
    ["Paste is limited to one million characters.", "A1", "x".repeat(1_000_001)],
    ["Select a cell first.", "", "x"],
    ["Unmerge the existing cells first.", "D2", "a\tb"], // nobody would see b
  ])("%s", (sentence, address, text) => {
    expect(() => pasteCells(model, 0, address, pasted(text))).toThrow(sentence);
  });

  test("copied values keep their kind, their lines and their number format", () => {
    const price = { numberFormat: "custom", formatCode: '0.00 "€"' } as const;
    const source: Cells = {
      A1: { value: "1234.5", type: "number", format: { ...price, bold: true }, ...noted },
      B1: text("two\nlines\tand a tab"),
      A2: { formula: "=A1>1", value: "" },
      B2: { formula: "=1/0" },
      C2: { value: "12", type: "text" },
    };
    const results = { A2: true, B2: "#DIV/0!" } as Record<string, unknown>;
    const copied = copyCells(workbook({ cells: source }), 0, "A1:C2", (id) => results[id]);
    const format = { numberFormat: "date", fill: "#ffffff" } as const;
    const target = workbook({
      cells: { A1: { ...text("old"), format }, B1: { ...text("old"), format }, C1: text("old") },
    });
    expect(pasteCells(target, 0, "A1", pasted("plain", copied)).sheets[0].cells).toEqual({
      A1: { value: "1234.5", type: "number", format: { ...price, fill: "#ffffff" } },
      B1: { ...source.B1, format: { fill: "#ffffff" } },
      A2: { value: true, type: "boolean" },
      B2: { value: "#DIV/0!", type: "error" },
      C2: source.C2,
    });
  });

  test.each([
    [true, false, 47_848],
    [false, true, 44_924],
    [true, true, 46_386],
  ])("a day stays the same from 1904 (%s) to 1904 (%s); a time does anyway", (from, to, day) => {
    const cells: Cells = {
      A1: { value: 46_386, type: "number", format: { numberFormat: "date" } },
      B1: { value: 1.25, type: "number", format: { numberFormat: "time" } },
    };
    const copied = copyCells({ ...workbook({ cells }), date1904: from }, 0, "A1:B1", () => "");
    const target = { ...workbook({}), date1904: to };
    const pastedCells = pasteCells(target, 0, "A1", pasted("plain", copied)).sheets[0].cells;
    expect(pastedCells).toEqual({ ...cells, A1: { ...cells.A1, value: day } });
  });

  test.each([
    "",
    "{}",
    "[[null]]",
    '[[{"value":{}}]]',
    '[[{"value":1,"format":{"numberFormat":"x"}}]]',
  ])("the plain text is taken when the clipboard holds %j", (copied) => {
    expect(pasteCells(workbook({}), 0, "A1", pasted("plain", copied)).sheets[0].cells).toEqual({
      A1: text("plain"),
    });
  });
});

describe("sorting", () => {
  /** The first column, from row 1. */
  const column = (...values: (WorksheetCell | undefined)[]): Cells =>
    Object.fromEntries(values.flatMap((cell, at) => (cell ? [[`A${at + 1}`, cell]] : [])));

  test.each<[string, WorksheetCell[], WorksheetCell[]]>([
    [
      "numbers by their value",
      [number("10"), number("-5"), { value: 9 }, { value: "0.25" }],
      [number("-5"), { value: "0.25" }, { value: 9 }, number("10")],
    ],
    [
      "texts by the numbers in them",
      [text("item 10"), text("Item 9")],
      [text("Item 9"), text("item 10")],
    ],
    [
      "equal ones in their order",
      [text("b"), text("É"), text("e")],
      [text("b"), text("É"), text("e")],
    ],
  ])("%s", (_, before, after) => {
    const model = workbook({ cells: column(...before) });
    const sorted = sortRange(model, 0, `A${before.length}:A1`, { header: false });
    expect(sorted.sheets[0].cells).toEqual(column(...after));
  });

  test("rows move whole, and those without a value count as the smallest", () => {
    const cells = {
      A1: text("Heading"),
      A2: text("b"),
      B2: { ...bold, ...noted },
      B4: text("blank"),
      A5: text("c"),
      A6: text("a"),
      C2: text("outside"),
    };
    const sorted = (descending: boolean) =>
      sortRange(workbook({ cells }), 0, "A1:B7", { descending }).sheets[0].cells;
    const { A1, C2, B2, B4 } = cells;
    expect(sorted(false)).toEqual({
      A1,
      C2,
      B3: B4,
      A5: text("a"),
      A6: text("b"),
      B6: B2,
      A7: text("c"),
    });
    expect(sorted(true)).toEqual({
      A1,
      C2,
      A2: text("c"),
      A3: text("b"),
      B3: B2,
      A4: text("a"),
      B6: B4,
    });
  });

  test.each<[string, string, Partial<WorksheetModel>]>([
    ["Select at least two data rows to sort.", "A1:B2", {}],
    ["Sort value-only ranges", "A1:B3", { cells: { B3: { formula: "=1" } } }],
    [
      "Unmerge the existing cells first.",
      "A1:B3",
      { cells: { A2: text("b"), B2: text("x"), A3: text("a") }, merges: ["A3:B3"] },
    ],
  ])("%s", (sentence, selection, sheet) => {
    expect(() => sortRange(workbook(sheet), 0, selection)).toThrow(sentence);
  });
});

test("merging discards nothing", () => {
  const cells = { A1: text("x"), B1: bold, C2: text("y") };
  const model = workbook({ cells, merges: ["E1:F1"] });
  const merged = mergeCells(model, 0, "C1:A1");
  expect(merged.sheets[0].merges).toEqual(["E1:F1", "A1:C1"]);
  expect(unmergeCells(merged, 0, "C1:C9").sheets[0]).toEqual(model.sheets[0]);
  for (const [selection, sentence] of [
    ["A1:A2", "Select cells within one row to merge in this preview."],
    ["A1", "Select two or more neighboring cells."],
    ["B2:C2", "Move the other cell values first. Merging will not discard them."],
    ["D1:E1", "Unmerge the existing cells first."],
  ])
    expect(() => mergeCells(model, 0, selection)).toThrow(sentence);
});

test("a sum keeps the note of its cell, and reads selections drawn from any corner", () => {
  const model = workbook({ cells: { A1: number("1"), A3: { ...bold, ...noted } } });
  expect(sumBelow(model, 0, "B2:A1").sheets[0].cells.A3).toEqual({
    value: "",
    formula: "=SUM(A1:B2)",
    ...noted,
  });
  expect(() => sumBelow(model, 0, "A1048576")).toThrow("There is no cell below the selection.");
  expect(() => sumBelow(workbook({ cells: { A2: number("0") } }), 0, "A1")).toThrow(
    "The cell below the selection is not empty.",
  );
});

test("a built-in number format removes the cell's own code", () => {
  const own = { numberFormat: "custom", formatCode: "0.0", bold: true } as const;
  const cells = { A1: { value: 1, format: own }, B1: { value: 2, format: own } };
  const formatted = formatRange(workbook({ cells }), 0, "A1:C1", { numberFormat: "percent" });
  const format = { numberFormat: "percent", bold: true };
  expect(formatted.sheets[0].cells).toEqual({
    A1: { value: 1, format },
    B1: { value: 2, format },
    C1: { format: { numberFormat: "percent" } },
  });
});

test("notes are set trimmed and removed", () => {
  const model = workbook({ cells: { A1: text("x") } });
  const added = setCellNote(model, 0, "B2", { author: " Ann ", text: "\nWhy?\nHow? " });
  expect(added.sheets[0].cells.B2).toEqual({
    value: "",
    note: { author: "Ann", text: "Why?\nHow?" },
  });
  expect(setCellNote(added, 0, "B2").sheets[0].cells.B2).toEqual({ value: "" });
  expect(() => setCellNote(model, 0, "A1", { author: "Ann", text: " " })).toThrow("Enter a note");
  expect(() => setCellNote(model, 1, "A1")).toThrow("Choose a worksheet cell.");
});

test("rows and columns are resized, and take their defaults again", () => {
  const model = workbook({ rowHeights: { "2": 30 } });
  const tall = resizeCells(model, 0, "A2:B4", { axis: "row", value: 409.5 });
  expect(tall.sheets[0].rowHeights).toEqual({ "2": 409.5, "3": 409.5, "4": 409.5 });
  const wide = resizeCells(tall, 0, "AA1", { axis: "column", value: 4 });
  expect(wide.sheets[0].columnWidths).toEqual({ AA: 4 });
  const plain = resizeCells(wide, 0, "A1:A3", { axis: "row", value: NaN, automatic: true });
  expect(plain.sheets[0].rowHeights).toEqual({ "4": 409.5 });
  for (const [selection, value, sentence] of [
    ["A1", 5.9, "Use a row height of 6–409.5 points."],
    ["B5:A1", 9, "Choose a range from its top-left to bottom-right cell."],
    ["A1:A20001", 9, "Resize up to 20,000 rows or columns at once."],
    ["A10:A20009", 9, "Use up to 20,000 custom row heights."],
  ] as const)
    expect(() => resizeCells(model, 0, selection, { axis: "row", value })).toThrow(sentence);
});
