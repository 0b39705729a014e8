/*
 * Fills small workbooks with fillWorksheet and compares what the range then holds, or the message
 * of a refusal. Tables of cases feed two shared bodies: typedWorkbook makes the model from the
 * listed contents, and contentsOf reads the range back row by row, with null for a blank cell. Two
 * tests stand alone, for formats and for the limit of stored cells.
 */
import { expect, test } from "vitest";
import type { WorksheetModel } from "../model/workbook-model";
import { type FillDirection, fillWorksheet } from "./fill-worksheet";
import { type Contents, contentsOf, typedWorkbook } from "./testing/filling";

// In the upward fill A4 refers one row up, so A1 would need row 0 and becomes #REF!. The bracket
// in "A1[1]" is harmless because quoted text is removed before the search for structured
// references.
test.each<[string, Contents, string, FillDirection, unknown[]]>([
  [
    "relative parts move",
    { A2: "=A1+$B$1" },
    "A2:A4",
    "down",
    ["=A1+$B$1", "=A2+$B$1", "=A3+$B$1"],
  ],
  ["up to the edge", { A4: "=A3" }, "A1:A4", "up", ["=#REF!", "=A1", "=A2", "=A3"]],
  ["on other worksheets too", { C1: "=Sheet2!B3" }, "C1:C2", "down", ["=Sheet2!B3", "=Sheet2!B4"]],
  [
    "no references",
    { A1: '=LOG10(A1)&"A1[1]"' },
    "A1:B1",
    "right",
    ['=LOG10(A1)&"A1[1]"', '=LOG10(B1)&"A1[1]"'],
  ],
  ["values from the right", { A1: 1, B1: 2, C1: "x" }, "A1:C1", "left", ["x", "x", "x"]],
  ["a blank cell clears", { A2: 1, B1: 5, B2: 2 }, "A1:B2", "down", [null, 5, null, 5]],
  ["a single line stays", { A1: 1, B1: 2 }, "A1:B1", "down", [1, 2]],
])("%s", (_, contents, ref, direction, expected) => {
  expect(contentsOf(fillWorksheet(typedWorkbook(contents), 0, ref, direction), ref)).toEqual(
    expected,
  );
});

test("cells take their seed's format and wait for the next calculation", () => {
  const format = { bold: true };
  const model = typedWorkbook({
    A1: { formula: "=B1", value: 3, type: "number", format },
    A2: { value: 1, format: { italic: true } },
  });
  const { sheets } = fillWorksheet(model, 0, "A1:A2", "down");
  // The seed's value 3 and its type are dropped with the copied formula, and its bold format
  // replaces the italic one.
  expect(sheets[0].cells.A2).toEqual({ formula: "=B2", format });
  // Identity, not equality: worksheets that aren't filled are shared with the given model.
  expect(sheets[1]).toBe(model.sheets[1]);
});

const meets =
  "Filling merged cells, tables, validation or conditional-format ranges is not implemented yet.";

// One common cell is enough to refuse, here the corner C3 of A1:C3. The structured formula is
// found later than the rest, when its text is first copied.
test.each<[string, Partial<WorksheetModel>, string]>([
  ["B2:XFD1048576", {}, "Fill range exceeds 20,000 cells."],
  ["A1:A20001", {}, "Fill range exceeds 20,000 cells."],
  ["B2:A1", {}, "Choose a range from its top-left to bottom-right cell."],
  [
    "A1:C3",
    { autoFilter: { ref: "C3:D9", column: 0 } as never },
    "Filling filtered ranges is not implemented yet.",
  ],
  [
    "C1:C3", // beside the list, of which row 2 is hidden
    { autoFilter: { ref: "A1:A3", columns: [{ column: 0, operator: "equal", values: ["x"] }] } },
    "Filling filtered ranges is not implemented yet.",
  ],
  ["A1:C3", { merges: ["C3:D3"] }, meets],
  ["A1:C3", { tables: [{ name: "t", ref: "C3:D9" }] }, meets],
  [
    "A1:C3",
    { cells: { A1: { note: { author: "a", text: "b" } } } },
    "Filling cells with notes or unsupported metadata is not implemented yet.",
  ],
  [
    "A1:C3",
    { cells: { A1: { formula: "=Sales[Jan]" } } },
    "Filling structured or external workbook formulas is not implemented yet.",
  ],
])("%s with %j is refused", (ref, sheet, message) => {
  const model = { ...typedWorkbook({}), sheets: [{ name: "Sheet1", cells: {}, ...sheet }] };
  expect(() => fillWorksheet(model, 0, ref, "down")).toThrow(message);
});

test("no more than 20,000 cells are stored, and each is announced before it is written", () => {
  // B1 to B19999 and A1 make exactly 20,000 stored cells, which is still allowed.
  const cells = Object.fromEntries(Array.from({ length: 19_999 }, (_, at) => [`B${at + 1}`, 1]));
  const model = typedWorkbook({ ...cells, A1: 1 });
  let written = 0;
  const onCell = () => void written++;
  expect(() => fillWorksheet(model, 0, "A1:A2", "down", { onCell })).toThrow(
    "Filled worksheet exceeds 20,000 stored cells.",
  );
  fillWorksheet(model, 0, "B1:B19999", "down", { onCell });
  // A2 was announced before the count of 20,001 was refused at the end. In the second fill the
  // seed B1 is skipped, which leaves 19,998 of 19,999 cells.
  expect(written).toBe(1 + 19_998);
});
