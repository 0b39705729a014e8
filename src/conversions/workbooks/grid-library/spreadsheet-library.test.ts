import { expect, test } from "vitest";
import type { GridCell, GridWorkbook } from "../grid-workbook";
import { gridLines } from "../testing/workbook-lines";
import { readGrid, writeGrid } from "./spreadsheet-library";

const book: GridWorkbook = {
  sheets: [
    {
      name: "Äpfel & more",
      cells: new Map([
        ["A1", { type: "number", value: 0.1 + 0.2 }],
        ["B1", { type: "number", value: 45_352, formatCode: "yyyy" }],
        ["C1", { type: "text", value: " 007 " }],
        ["A2", { type: "boolean", value: false }],
        ["B2", { type: "error", value: "#N/A" }],
        ["A4", { type: "text", value: "merged" }],
        ["C4", { type: "text", value: "last" }],
      ]),
      merges: [{ start: { row: 3, col: 0 }, end: { row: 3, col: 1 } }],
      columnWidths: new Map(),
    },
    { name: "Empty", cells: new Map(), merges: [], columnWidths: new Map() },
  ],
  date1904: true,
  names: [],
};

const lines = [
  "dates from 1904",
  "Äpfel & more!A1 0.30000000000000004",
  "Äpfel & more!B1 45352 {yyyy}",
  'Äpfel & more!C1 " 007 "',
  "Äpfel & more!A2 FALSE",
  "Äpfel & more!B2 #N/A",
  'Äpfel & more!A4 "merged"',
  'Äpfel & more!C4 "last"',
  "Äpfel & more!A4:B4 merged",
  "Empty is empty",
];

test.each(["xls", "xlsb"] as const)("cells survive the way through %s", (format) => {
  expect(gridLines(readGrid(writeGrid(book, format)))).toEqual(lines);
});

test("number formats of one export leave the next one alone", () => {
  const withFormats = (start: number): GridWorkbook => {
    const cells = new Map<string, GridCell>();
    for (let at = 0; at < 200; at++)
      cells.set(`A${at + 1}`, { type: "number", value: at, formatCode: `0.0"${start + at}"` });
    return { ...book, sheets: [{ name: "Data", cells, merges: [], columnWidths: new Map() }] };
  };
  for (const start of [0, 200, 400]) {
    const written = readGrid(writeGrid(withFormats(start), "xls"));
    expect(written.sheets[0]!.cells.get("A200")?.formatCode).toBe(`0.0"${start + 199}"`);
  }
});
