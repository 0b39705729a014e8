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

test.each([
  ["1,250.00", 1250],
  ["1,250", 1250],
  ["15%", 0.15],
  ["2.6%", 0.026],
  ["-$12.00", -12],
  ["12.50 €", 12.5],
  ["12/1/2026", 46357],
  ["12/1/26", 46357],
  ["2026-12-31", 46387],
  ["31.12.2026", 46387],
  ["9:15 AM", 9.25 / 24],
  ["07:30", 7.5 / 24],
  ["37:30", 37.5 / 24],
  ["1650:00", 68.75],
  ["-3:30", -3.5 / 24],
  ["12/31/2026 18:00", 46387.75],
  ["Dec 31, 2026", 46387],
  ["05 Jan 2026", 46027],
  ["5-Jan-26", 46027],
  ["9 AM", 9 / 24],
])("%s is a number that shows so, and is edited so", (text, number) => {
  const cell = parseCellInput(text, undefined, typing);
  expect(cell).toMatchObject({ type: "number", value: number });
  expect(shown(cell)).toBe(text);
  expect(cellInputText(cell, typing)).toBe(text);
});

test.each([
  ["＝Ｅ１＋１", "=E1+1"],
  ["＝Ａ１＆＂（Ａ）＂", '=A1&"（Ａ）"'],
  ["＝'Ａ　Ｂ'！Ａ１", "='Ａ　Ｂ'!A1"],
])("%s, as input methods write it, is the formula %s", (text, formula) => {
  expect(parseCellInput(text).formula).toBe(formula);
});

test.each([
  ["de-DE", "1.250", 1250],
  ["de-DE", "12,50 €", 12.5],
  ["de-DE", "1.12.26", 46357],
  ["de-DE", "1. März 2026", 46082],
  ["fr-FR", "1 250", 1250],
  ["fr-FR", "01/12/2026", 46357],
  ["fr-FR", "31 décembre 2026", 46387],
  ["en-GB", "31 Dec 26", 46387],
  ["de-DE", "31. Dezember 26", 46387],
  ["sv-SE", "1 250,50", 1250.5],
  ["sv-SE", "12,50 kr", 12.5],
  ["sv-SE", "26-12-01", 46357],
  ["de-CH", "1'250.50", 1250.5],
  ["en-IN", "12,34,567", 1234567],
  ["pl-PL", "12,50 PLN", 12.5],
  ["hr-HR", "1. 12. 2026.", 46357],
  ["ja-JP", "2026年12月1日", 46357],
])("in %s, %s shows so, and is edited so", (language, text, value) => {
  const typing = { spelling: spellingIn(language) };
  const cell = parseCellInput(text, undefined, typing);
  expect(cell.value).toBe(value);
  const { type = "text" } = cell;
  const plain = (text: string) => text.replace(/\s/g, " ").replace("’", "'");
  expect(plain(formatCellValue(cell.value, cell.format, { type, ...typing }))).toBe(text);
  expect(plain(cellInputText(cell, typing))).toBe(text);
});

test.each([
  ["de-DE", "12/1/2026", "12.1.2026"], // the twelfth of January
  ["sv-SE", "5/1/2026", "2026-01-05"],
  ["fr-FR", "1,250.00", "1 250,00"],
  ["de-DE", "12.5 €", "12,5 €"],
  ["de-DE", "12,- €", "12,00 €"],
  ["de-DE", "WAHR", "TRUE"],
  ["en-US", "+3,400.50", "3,400.50"],
  ["en-US", "−12.50", "-12.50"], // from a web page
  ["en-US", "12.50-", "-12.50"],
  ["en-GB", "15th March 2026", "15 March 2026"],
  ["en-GB", "Sun 15 Mar 2026", "Sun 15 Mar 2026"],
  ["de-DE", "5. Mrz 2026", "5. Mär 2026"], // in files of other programs
  ["de-DE", "March 5, 2026", "March 5, 2026"],
])("in %s, %s is understood as %s, and the cell says so", (language, text, edited) => {
  const typing = { spelling: spellingIn(language) };
  expect(cellInputText(parseCellInput(text, undefined, typing), typing)).toBe(edited);
});

const codes = ["007", "3/4", "1-2", "1,2", "MARCH1", "555 123", "5.1.26", "1.2.3", "2026.3.1"];

test.each([
  ...[
    ...codes,
    "12,50",
    "+49",
    "+49 171 123",
    "--5",
    "(555)",
    "1E5",
    "4111111111111111",
    "29.02.2027",
  ].map((text) => ["en-US", text]),
  ["fr-FR", "1.250"], // 1250 to some, 1.25 to others
  ...["1.10", "10.2026", "8.30", "15.3"].map((text) => ["de-DE", text]), // a chapter, month, time, day
  ["da-DK", "Sand"], // and SAND is true
  ...[
    ["en-US", "1:25,000"], // the scale of a map
    ["de-DE", "1:25.000"],
    ["en-US", "3:16,18"], // two verses
  ],
])("in %s, %s stays a text", (language, text) => {
  const typing = { spelling: spellingIn(language!) };
  expect(parseCellInput(text!, undefined, typing)).toEqual({ value: text, type: "text" });
});

test.each([
  ["de-DE", "5.3."],
  ["de-DE", "5. März"],
  ["en-GB", "5 March"],
  ["en-US", "March 5"],
  ["en-US", "Mar 5"],
  ["ja-JP", "3月5日"],
])("in %s, %s is a day of this year", (language, text) => {
  const typing = { spelling: spellingIn(language) };
  const day = Date.UTC(new Date().getFullYear(), 2, 5) / 86_400_000 + 25_569;
  const cell = parseCellInput(text, undefined, typing);
  expect(cell.value).toBe(day);
  expect(cellInputText(cell, typing)).toBe(text);
});

const custom = (formatCode: string) => ({ numberFormat: "custom", formatCode }) as const;

test.each<[string, WorksheetCell["format"], string]>([
  ["1250", { numberFormat: "currency" }, "$1,250.00 "],
  ["12.50 €", { numberFormat: "currency" }, "12.50 €"],
  ["15%", { numberFormat: "currency" }, "15%"],
  ["15 %", custom("#,##0.00 [$€-407]"), "15 %"], // not 0.15 €
  ["15 €", custom("#,##0.00 [$€-407]"), "15.00 €"],
  ["$15", custom("#,##0.00 [$€-407]"), "$15"],
  ["15 €", custom("_-* #,##0.00\\ _€_-"), "15 €"], // the format of German thousands has only its room
  ["$15", custom("[$R$-416] #,##0.00"), "$15"],
  ["R15", custom("$0.00;[Red]-$0.00"), "R15"],
  ["1250.4", custom("#,##0"), "1,250"], // as somebody chose
  ["3.14159", { numberFormat: "number" }, "3.14"],
  ["12/31/2026", custom("yyyy-mm-dd"), "2026-12-31"],
  ["12/31/2026", custom("mmm yyyy"), "Dec 2026"],
  ["12/31/2026 18:00", { numberFormat: "date" }, "12/31/2026 18:00"],
  ["12/31/2026", { numberFormat: "text" }, "12/31/2026"],
  ["12.5", { numberFormat: "date" }, "12.5"], // no day of the year 1900
  ["12/31/2026", { numberFormat: "currency" }, "12/31/2026"],
  ["37:30", { numberFormat: "time" }, "37:30:00"], // not 13:30
  ["5", custom('"TRUE";"TRUE";"FALSE"'), "5"],
  ["12/31/30", undefined, "12/31/1930"],
  ["9783161484100", undefined, "9783161484100"], // not 9.78316E+12
])("%s in a cell with the format %j shows %s", (text, format, expected) => {
  expect(shown(parseCellInput(text, { ...(format && { format }) }, typing))).toBe(expected);
});

test.each([
  ["19%", "7.5", "7.50%"],
  ["19%", "0.075", "7.50%"],
  ["19%", "7.5%", "7.50%"],
  ["1,250", "1250.4", "1,250.40"],
  ["$5", "5.5", "$5.50"],
  ["8 PM", "8:30 PM", "8:30 PM"],
  ["8:15", "8:15:30", "8:15:30"],
])("in the cell of an old %s, %s shows as %s, typed or pasted", (before, text, expected) => {
  const old = enterCellText(blankWorkbook(), 0, "A1", before);
  const pasted = pasteCells(old, 0, "A1", { text, read: () => "" });
  for (const { sheets } of [enterCellText(old, 0, "A1", text), pasted])
    expect(shown(sheets[0]!.cells.A1!)).toBe(expected);
});

test.each<[WorksheetCell, string]>([
  [{ value: 46387.5, type: "number", format: { numberFormat: "date" } }, "2026-12-31 12:00"],
  [{ value: 46357, type: "number", format: { numberFormat: "date" } }, "12/1/26"],
  [{ value: 46387.5, type: "number", format: custom("h:mm") }, "2026-12-31 12:00"],
  [{ value: 46387.5, type: "number", format: custom("d/m/yy h:mm:ss.000") }, "2026-12-31 12:00"],
  [{ value: -2.36 / 86_400, type: "number", format: custom("[m]:ss.00") }, "-0:02.36"],
  [{ value: -30, type: "number", format: { numberFormat: "date" } }, "-30"], // days, and no day
  [{ value: 0.12345, type: "number", format: { numberFormat: "percent" } }, "12.345%"],
  [{ value: "15%", type: "text" }, "'15%"],
  [{ value: "15%", type: "text", format: { numberFormat: "text" } }, "15%"],
  [{ value: true, type: "boolean" }, "TRUE"],
])("%j is edited as %s", (cell, text) => {
  expect(cellInputText(cell, typing)).toBe(text);
});

test("the format of a cell stays where it can't have come with the number there", () => {
  const whole = { value: 900, type: "number", format: custom("#,##0") } as const;
  expect(shown(parseCellInput("3480.6", whole, typing))).toBe("3,481");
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
