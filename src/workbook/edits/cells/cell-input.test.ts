import fc from "fast-check";
import { expect, test } from "vitest";
import { formatCellValue } from "../../formats/format-cell-value";
import { spellingIn } from "../../formats/local-spelling";
import type { WorksheetCell } from "../../model/workbook-model";
import { parseCellInput } from "./cell-input";
import { cellInputText } from "./cell-input-text";

const typing = { spelling: spellingIn("en-US") };
const german = { spelling: spellingIn("de-DE") };
const shown = ({ value, format, type }: WorksheetCell) =>
  formatCellValue(value, format, { ...(type && { type }) });

test.each([
  ["1,250.00", 1250],
  ["1,250", 1250],
  ["15%", 0.15],
  ["-$12.00", -12],
  ["12.50 €", 12.5],
  ["12/1/2026", 46357],
  ["12/1/26", 46357],
  ["2026-12-31", 46387],
  ["31.12.2026", 46387],
  ["9:15 AM", 9.25 / 24],
  ["07:30", 7.5 / 24],
  ["37:30", 37.5 / 24],
  ["12/31/2026 18:00", 46387.75],
  ["Dec 31, 2026", 46387],
])("%s is a number that shows so, and is edited so", (text, number) => {
  const cell = parseCellInput(text, undefined, typing);
  expect(cell).toMatchObject({ type: "number", value: number });
  expect(shown(cell)).toBe(text);
  expect(cellInputText(cell, typing)).toBe(text);
});

test.each([
  ["1.250,00", 1250, "1.250,00"],
  ["1.250", 1250, "1.250"],
  ["1,250", "1.250", "1,250"],
  ["12,5", "12.5", "12,5"],
  ["12.5", "12.5", "12,5"],
  ["12,50 €", 12.5, "12,50 €"],
  ["12/1/2026", 46034, "12.1.2026"], // the twelfth of January
  ["1.12.26", 46357, "1.12.26"],
])("in German, %s is %j", (text, value, edited) => {
  const cell = parseCellInput(text, undefined, german);
  expect(cell).toMatchObject({ type: "number", value });
  expect(cellInputText(cell, german)).toBe(edited);
});

test.each(["007", "3/4", "1-2", "1,2", "MARCH1", "555 123", "5.1.26", "1.2.3", "12,50", "+49"])(
  "%s stays a text",
  (text) => expect(parseCellInput(text, undefined, typing)).toEqual({ value: text, type: "text" }),
);

test.each<[string, WorksheetCell["format"], string]>([
  ["1250", { numberFormat: "currency" }, "$1,250.00 "],
  ["12/31/2026", { numberFormat: "custom", formatCode: "yyyy-mm-dd" }, "2026-12-31"],
  ["12/31/2026", { numberFormat: "text" }, "12/31/2026"],
  ["12.5", { numberFormat: "date" }, "12.5"], // no day of the year 1900
  ["12/31/2026", { numberFormat: "currency" }, "12/31/2026"],
])("%s in a cell with the format %j shows %s", (text, format, expected) => {
  expect(shown(parseCellInput(text, { format }, typing))).toBe(expected);
});

test.each<[WorksheetCell, string]>([
  [{ value: 46387.5, type: "number", format: { numberFormat: "date" } }, "2026-12-31 12:00"],
  [{ value: 46357, type: "number", format: { numberFormat: "date" } }, "12/1/26"],
  [{ value: 0.12345, type: "number", format: { numberFormat: "percent" } }, "0.12345"],
  [{ value: "15%", type: "text" }, "'15%"],
  [{ value: "15%", type: "text", format: { numberFormat: "text" } }, "15%"],
  [{ value: true, type: "boolean" }, "TRUE"],
])("%j is edited as %s", (cell, text) => {
  expect(cellInputText(cell, typing)).toBe(text);
});

const pieces = [
  "1",
  "12",
  "31",
  "2026",
  "250",
  "00",
  ".",
  ",",
  "/",
  "-",
  ":",
  " ",
  "%",
  "$",
  "€",
  "AM",
  "'",
];

test.each(["en-US", "de-DE"])(
  "whatever is typed in %s, the text to edit it gives the same",
  (language) => {
    const typing = { spelling: spellingIn(language) };
    fc.assert(
      fc.property(fc.array(fc.constantFrom(...pieces), { minLength: 2, maxLength: 8 }), (parts) => {
        const cell = parseCellInput(parts.join(""), undefined, typing);
        const again = parseCellInput(cellInputText(cell, typing), cell, typing);
        expect({ ...again, value: Number(again.value) || again.value }).toEqual({
          ...cell,
          value: Number(cell.value) || cell.value,
        });
      }),
    );
  },
);
