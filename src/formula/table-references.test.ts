/*
 * Checks how table references are read from text and which cells they stand for. cellsOf joins
 * both steps: it parses the text, resolves it against the two sheets and prints the rectangle.
 * Unresolvable references must fail with the right worksheet error, and text in any other form
 * must give undefined.
 */
import { expect, test } from "vitest";
import type { WorksheetModel } from "../workbook/model/workbook-model";
import { structuredReference, tableReferenceRange } from "./table-references";

/**
 * Counted from zero, B2:D6 has its headings in row 1, its data in rows 2 to 5 and its columns at 1
 * to 3.
 */
const data: WorksheetModel = {
  name: "Data",
  cells: { B2: { value: "Region" }, C2: { value: "Jan" }, D2: { value: "Bob's" } },
  tables: [{ name: "Sales", ref: "B2:D6" }],
};
const sheets = [data, { name: "Other", cells: {} }];

function cellsOf(text: string, cell?: string, sheet = "Data") {
  const { start, end } = tableReferenceRange(sheets, sheet, cell, structuredReference(text)!);
  // Start row, start column, end row, end column: "2 2 5 2" is C3:C6.
  return [start.row, start.col, end.row, end.col].join(" ");
}

test.each([
  ["Sales[Jan]", undefined, "2 2 5 2"],
  ["sales[[jan]:[bob's]]", undefined, "2 2 5 3"],
  ["Sales[Bob''s]", undefined, "2 3 5 3"], // as files write it
  ["Sales[[#All],[Jan]]", undefined, "1 2 5 2"],
  ["Sales[[#headers],[Jan]]", undefined, "1 2 1 2"],
  ["Sales[@Jan]", "F4", "3 2 3 2"], // any column of the row
  ["Sales[[#This Row],[Jan]]", "F4", "3 2 3 2"],
  ["[Jan]", "C5", "2 2 5 2"],
])("%s in %s stands for %s", (text, cell, cells) => {
  expect(cellsOf(text, cell)).toBe(cells);
});

// A backwards span fails because Region, column 1, comes before Jan, column 2. Without a table
// name the formula's cell must lie within the data, which F5, beside the table, does not.
test.each([
  ["Nosuch[Jan]", "C5", "Data", "#NAME?"],
  ["Sales[Mar]", "C5", "Data", "#REF!"],
  ["Sales[ Jan ]", "C5", "Data", "#REF!"],
  ["Sales[[Jan]:[Region]]", "C5", "Data", "#REF!"],
  ["Sales[@Jan]", "F2", "Data", "#VALUE!"], // beside the headings
  ["Sales[@Jan]", "F7", "Data", "#VALUE!"],
  ["Sales[@Jan]", undefined, "Data", "#VALUE!"],
  ["[Jan]", "F5", "Data", "#VALUE!"],
  ["[Jan]", "C5", "Other", "#VALUE!"],
])("%s in %s of %s fails with %s", (text, cell, sheet, error) => {
  expect(() => cellsOf(text, cell, sheet)).toThrow(error);
});

// The form is strict: a space after the comma, a "#" in a lone heading or a blank heading is
// enough to refuse it.
test.each([
  "Sales[[#This Row], [Jan]]",
  "Sales[[Jan]]",
  "Sales[#Headers]",
  "Sales[]",
  "Sales[ ]",
  "Sales[@]",
  "Sales.X[Jan]",
  "2[Jan]",
  " [Jan]",
  "Sales[Jan",
])("%s starts no table reference", (text) => {
  expect(structuredReference(text)).toBeUndefined();
});

// The length counts from the given position: 2 plus 11 characters leads to the "x" at 13.
test("a reference ends with its bracket", () => {
  expect(structuredReference("1+Sales[@Jan]x", 2)).toEqual({
    name: "Sales",
    selector: "row",
    first: "Jan",
    last: "Jan",
    length: "Sales[@Jan]".length,
  });
});
