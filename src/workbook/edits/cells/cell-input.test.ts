import fc from "fast-check";
import { expect, test } from "vitest";
import { formatCellValue } from "../../formats/format-cell-value";
import { spellingIn } from "../../formats/local-spelling";
import { blankWorkbook, type WorksheetCell } from "../../model/workbook-model";
import { enterCellText, parseCellInput } from "./cell-input";
import { cellInputText } from "./cell-input-text";
import { pasteCells } from "./paste-cells";

const typing = { spelling: spellingIn("en-US") };
const shown = ({ value, format, type }: WorksheetCell) =>
  formatCellValue(value, format, { ...(type && { type }) });

const none = undefined; // a text

/** In America, Germany, Sweden and India. */
test.each<[string, ...(number | undefined)[]]>([
  ["42", 42, 42, 42, 42],
  ["1e3", 1000, 1000, 1000, 1000],
  ["-0.5", -0.5, none, none, -0.5],
  ["-0,5", none, -0.5, -0.5, none],
  ["1.10", 1.1, none, none, 1.1], // a chapter
  ["10.2026", 10.2026, none, none, 10.2026], // a month
  ["1.250", 1.25, 1250, none, 1.25],
  ["1,250", 1250, 1.25, 1.25, 1250],
  ["1 250,50", none, none, 1250.5, none],
  ["-1,250.50", -1250.5, none, none, -1250.5],
  ["12,34,567", none, none, none, 1_234_567],
  ["2.6%", 0.026, none, none, 0.026],
  ["15 %", 0.15, 0.15, 0.15, 0.15],
  ["$12.00", 12, none, none, 12],
  ["-12,50 €", none, -12.5, -12.5, none],
  ["12/1/2026", 46_357, none, none, 46_034],
  ["12/1/26", 46_357, none, none, 46_034],
  ["1.12.2026", none, 46_357, none, none],
  ["01.12.26", none, 46_357, none, none],
  ["1/12/2026", 46_034, none, none, 46_357],
  ["2026-12-01", 46_357, 46_357, 46_357, 46_357],
  ["26-12-01", none, none, 46_357, none],
  ["2026-12-01 18:00", 46_357.75, 46_357.75, 46_357.75, 46_357.75],
  ["7:30", 0.3125, 0.3125, 0.3125, 0.3125],
  ["37:30:00", 1.5625, 1.5625, 1.5625, 1.5625],
  ["6:00 PM", 0.75, 0.75, 0.75, 0.75],
  [" 5.00 ", 5, none, none, 5], // from a cell with room for a sign
])("%j is %j in America, %j in Germany, %j in Sweden and %j in India", (text, ...values) => {
  const read = ["en-US", "de-DE", "sv-SE", "en-IN"].map((language) => {
    const typing = { spelling: spellingIn(language) };
    const cell = parseCellInput(text, undefined, typing);
    expect(parseCellInput(cellInputText(cell, typing), cell, typing)).toEqual(cell);
    return cell.type === "number" ? Number(cell.value) : none;
  });
  expect(read).toEqual(values);
});

test.each([
  ...[
    "007",
    ".5",
    "+1",
    "1.",
    "1e400",
    "1,2",
    "1,2,3",
    "--5",
    "(5)",
    "€5%",
    "45¢",
    "",
    "5 apples",
    "3/4",
  ],
  ...["1-2", "2/30/2026", "5/6", "March 5, 2026", "13:15 PM", "7:75", "1:02.35", "+49 171 123"],
])("%j stays a text", (text) => {
  expect(parseCellInput(text, undefined, typing).type).not.toBe("number");
});

const custom = (formatCode: string) => ({ numberFormat: "custom", formatCode }) as const;

test.each<[string, WorksheetCell["format"], string]>([
  ["12/31/30", undefined, "12/31/1930"],
  ["12.50 €", undefined, "12.50 €"],
  ["$15", { bold: true }, "$15"],
  ["1250", { numberFormat: "currency" }, "$1,250.00 "],
  ["15%", { numberFormat: "currency" }, "$0.15 "],
  ["1250.4", custom("#,##0"), "1,250"],
  ["12/31/2026", custom("mmm yyyy"), "Dec 2026"],
  ["12/31/2026", { numberFormat: "text" }, "12/31/2026"],
])("%s in a cell with the format %j shows %s", (text, format, expected) => {
  expect(shown(parseCellInput(text, { ...(format && { format }) }, typing))).toBe(expected);
});

test.each([
  ["19.0%", "7.5", "7.5%"],
  ["19%", "7.5%", "8%"],
  ["8:15", "8:15:30", "8:15"],
])("in the cell of an old %s, a typed %s shows as %s", (before, text, expected) => {
  const old = enterCellText(blankWorkbook(), 0, "A1", before);
  expect(shown(enterCellText(old, 0, "A1", text).sheets[0]!.cells.A1!)).toBe(expected);
});

test("a pasted 1 is the whole, also where the cell shows a percent sign", () => {
  const old = enterCellText(blankWorkbook(), 0, "A1", "50%");
  const { sheets } = pasteCells(old, 0, "A1", { text: "1", read: () => "" });
  expect(shown(sheets[0]!.cells.A1!)).toBe("100%");
});

test.each<[WorksheetCell, string]>([
  [{ value: 46387.5, type: "number", format: { numberFormat: "date" } }, "2026-12-31 12:00"],
  [{ value: 46357, type: "number", format: { numberFormat: "date" } }, "12/1/26"],
  [{ value: 46387.5, type: "number", format: custom("h:mm") }, "2026-12-31 12:00"],
  [{ value: 46387.5, type: "number", format: custom("d/m/yy h:mm:ss.000") }, "2026-12-31 12:00"],
  [
    { value: -2.36 / 86_400, type: "number", format: custom("[m]:ss.00") },
    "-0.000027314814814814812",
  ],
  [{ value: -30, type: "number", format: { numberFormat: "date" } }, "-30"], // days, and no day
  [{ value: 0.12345, type: "number", format: { numberFormat: "percent" } }, "12.345%"],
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

test.each(["en-US", "de-DE", "sv-SE"])(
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
