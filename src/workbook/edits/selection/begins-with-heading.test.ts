import { expect, test } from "vitest";
import type { WorksheetCell } from "../../model/workbook-model";
import { beginsWithHeading } from "./begins-with-heading";
import { cellRange } from "./cell-range";

const bold = (value: string): WorksheetCell => ({ value, format: { bold: true } });

test.each<[string, boolean, string, Record<string, string | WorksheetCell>]>([
  ["names", true, "A1:A2", { A1: "Name", A2: "Ann" }],
  ["names and marks", true, "A1:B2", { A1: "Name", B1: "Mark", A2: "Ann", B2: "2" }],
  ["years", true, "A1:B2", { A1: "Country", B1: "2027", A2: "Peru", B2: "5" }],
  ["bold numbers", true, "A1:B2", { A1: bold("Name"), B1: bold("1"), A2: "Ann", B2: "5" }],
  ["a title above", true, "A2:B3", { A1: "Club", A2: "Name", B2: "Town", A3: "Ann", B3: "Rome" }],
  ["its heading above", false, "A2:B3", { A1: "Name", B1: "Town", A2: "Zoe", B2: "Rome" }],
  ["amounts in all rows", false, "A1:B2", { A1: "Zoe", B1: "7", A2: "Ann", B2: "5" }],
  ["the days of a month", true, "A1:D2", { A1: "Name", B1: "1", C1: "2", D1: "3", A2: "Ann" }],
  ["years on the left", false, "A1:B2", { A1: "2027", B1: "Rome", A2: "2026", B2: "Oslo" }],
])("a list with %s begins with its heading: %s", (_, isHeading, selection, entries) => {
  const cells = Object.fromEntries(
    Object.entries(entries).map(([address, entry]) => [
      address,
      typeof entry === "string" ? { value: entry } : entry,
    ]),
  );
  expect(beginsWithHeading({ name: "Sheet1", cells }, cellRange(selection))).toBe(isHeading);
});
