// Shows several thousand values with format codes of every kind, in both date systems, as
// our cells do and as LibreOffice does. The texts are the same, except where the list of
// intended differences says why not. Only numbers are compared: our cells show texts as they
// are, whatever the code says of them.

import { cellName } from "../../src/formula/cell-address";
import { formatCellValue } from "../../src/workbook/formats/format-cell-value";
import { formatFromCode } from "../../src/workbook/formats/number-format";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { convertedByLibreOffice } from "./lib/other-programs";

const numbers = [
  ...[0, 1, -1, 0.5, -0.5, 0.05, -0.004, 12, 100, 999.995, 1234.567, -1234.567, 1.005, 2.675],
  ...[0.1 + 0.2, 1e-7, 123456789, -9876543.21, 1e15, 1.5e20, 3.14159265358979],
];

const dates = [
  ...[-1.5, 1, 1.5, 0.75, 31.25, 59, 60.5, 61, 366],
  ...[36526.999, 45351.0423611111, 45366.7512345, 73050.5, 2958465],
];

const numberCodes = [
  ...["General", "@", "0", "0.00", "#,##0", "#,##0.00", "0%", "0.00%", "0.00E+00", "##0.0E+0"],
  ...["#", "#.#", "0.#", "#.00", "0.0##", "00000", "000.00", "?0.0?", "???.???", "#,##0.###"],
  ...["#,##0;(#,##0)", "#,##0;[Red]-#,##0", '0;-0;"none"', "0;;", ";;;", "0.0;(0.0);-", ";;;@"],
  ...["#,##0 ;(#,##0)", "#,##0.00;[Red](#,##0.00)", "#,##0_ ;[Red]\\-#,##0\\ ", "0.00_ "],
  ...["0,", "0,,", "#,##0,", '0.0,,"M"', '#,##0.0,"k"', "0.0,%", "##,##0", "# ##0", "#\\ ##0.00"],
  ...["0.0%", "#%", "0.00 %", "0.0\\ %", "0%;-0%;0.0%", "0.00;[Red]0.00;;@"],
  ...["0E+0", "0.0E-0", "#.##E+00", "00.0E+00", "###0.0E+0", "0.000E+000"],
  ...["# ?/?", "# ??/??", "# ???/???", "?/?", "0 ?/?", "??/??", "0/0"],
  ...["# ?/2", "# ?/4", "# ?/8", "# ??/16", "# ?/10", "# ??/100"],
  ...['"$"#,##0.00', "$#,##0.00", "$ #,##0", '0.00 "€"', "0.00 €", "[$-409]0.00", "[$-41D]0.0"],
  ...["[$€-407] #,##0.00", "#,##0.00 [$€-407]", "[$$-409]#,##0.00", "[$£-809]#,##0"],
  ...["[$¥-411]#,##0", "[$CHF] #,##0.00", "[$R$-416] #,##0.00"],
  '"$"#,##0.00_);\\("$"#,##0.00\\)',
  '_("$"* #,##0.00_);_("$"* \\(#,##0.00\\);_("$"* "-"??_);_(@_)',
  '_(* #,##0_);_(* \\(#,##0\\);_(* "-"_);_(@_)',
  '_-* #,##0.00_-;-* #,##0.00_-;_-* "-"??_-;_-@_-',
  "#,##0.00\\ _€;[Red]\\-#,##0.00\\ _€",
  ...['0 "kg"', '0.0" km/h"', '"No. "0', "0\\x", "0\\ 0", '"a"0"b"0"c"', '0" °C"', '"😀"0', "0*x"],
  ...["000\\-000", "(000) 000\\-0000", "00\\:00", "+0;-0;0", "+0.0;-0.0", "0-0", "0.0.0", "0+"],
  ...["[>100]0;0.00", "[<1]0.00;[<100]0.0;0", '[=0]"zero";0', '[>=1000]0.0,"k";0'],
  ...['[<0]"minus "0;0', "[Red][<0]0.0;[Blue]0.0", '[<>0]0.0;"nil"'],
  ...["[Red]0", "[Color5]0.0", "[Blue]General", 'General" units"', '"about "General'],
  "General;-General;0",
];

const dateCodes = [
  ...["m/d/yy", "d-mmm-yy", "d-mmm", "mmm-yy", "m/d/yy h:mm", "m/d/yyyy", "mm/dd/yy hh:mm:ss.0"],
  ...[
    "yyyy-mm-dd",
    "yyyy\\-mm\\-dd",
    "dd.mm.yyyy",
    "dd/mm/yyyy",
    "yyyy/mm/dd",
    "yy-m-d",
    "yyyymmdd",
  ],
  ...[
    "d mmmm yyyy",
    "dddd, mmmm d, yyyy",
    "ddd d",
    "mmmmm",
    "mmmmm yy",
    "yyyy-mm",
    "m/yyyy",
    "d/m",
  ],
  ...["yy", "yyyy", "m", "mm", "d", "dd", "ddd", "dddd", "h", "hh", "s", "ss", "ss.000"],
  ...[
    "h:mm",
    "hh:mm",
    "h:mm:ss",
    "hh:mm:ss",
    "mm:ss",
    "mm:ss.0",
    "mm:ss.00",
    "h:mm:ss.00",
    "hhmmss",
  ],
  ...["h:mm AM/PM", "h:mm:ss AM/PM", "h AM/PM", "hh:mm A/P", "hh:mm:ss\\ AM/PM", "h.mm", "h:m:s"],
  ...["[h]:mm", "[h]:mm:ss", "[hh]:mm", "[mm]:ss", "[m]", "[s]", "[ss].00", "[h]", "[h]:mm:ss.000"],
  ...["yyyy-mm-dd hh:mm:ss", 'yyyy-mm-dd"T"hh:mm:ss', 'h "h" m "min"', "hh \\h", 'd "of" mmmm'],
  ...["yyyy;@", "m/d/yy;@", "h:mm;@", "[h]:mm:ss;@", "yyyy-mm-dd;;", "0;[Red]d", "[Red]d.m.yy"],
  ...["[$-409]mmmm d, yyyy;@", "[$-409]h:mm\\ AM/PM;@", "[$-F800]dddd, mmmm dd, yyyy"],
  ...[
    "[$-F400]h:mm:ss AM/PM",
    "[$-407]d. mmmm yyyy",
    "[$-40C]dddd d mmmm yyyy",
    "[$-C0A]d mmm yyyy",
  ],
  ...["[$-407]dd/mm/yyyy;@", "[$-41D]yy/mm/dd hh:mm", "[$-405]d/ mmmm yyyy", "[$-415]mmmm yyyy"],
  ...["[$-411]dddd", "[$-419]d mmmm yyyy", 'yyyy"年"m"月"d"日"', "e"],
];

type Cell = { code: string; value: number; date1904: boolean; ours: string; theirs: string };

const isOneOf = (code: string, ...codes: string[]) => codes.includes(code);
const digits = (value: number) => String(value).replace(/\D/g, "").length;

/** Each holds only for the cells that it explains, so that other faults still show. */
const intended: [reason: string, explains: (cell: Cell) => boolean][] = [
  [
    "General keeps to the eleven characters of a usual column",
    ({ code, value }) => /General|^@$/.test(code) && digits(value) > 10,
  ],
  [
    "a point in the code always shows",
    ({ code, ours, theirs }) => /\.#/.test(code) && ours.replace(/\.(?!\d)/, "") === theirs,
  ],
  [
    "half is rounded up by the digits that people see, as in 1.005",
    ({ code, value }) =>
      (/%/.test(code) && value === 1.005) || (/\/10/.test(code) && [0.05, 2.675].includes(value)),
  ],
  [
    "a zero fills the places of a code with steps of a thousand",
    ({ code, value }) => /##0\.0E/.test(code) && value === 0,
  ],
  [
    "a fraction with a simple denominator goes before a closer one",
    ({ code, value }) => /[?0]\/[?0]/.test(code) && digits(value) > 5,
  ],
  [
    "a negative number keeps its sign",
    ({ code, value, ours, theirs }) =>
      value < 0 && /\/|\[[<>=]/.test(code) && ours.replace("-", "").trim() === theirs.trim(),
  ],
  [
    "a language chooses the names of months, not the signs of numbers",
    ({ code, ours, theirs }) => code === "[$-41D]0.0" && ours === theirs.replace(",", "."),
  ],
  ["LibreOffice gives up on numbers of this size", ({ theirs }) => theirs === "#FMT"],
  ["LibreOffice does not know this code", ({ code }) => isOneOf(code, "[ss].00", "e")],
  [
    "the date of the system shows as in the United States",
    ({ code, ours, theirs }) =>
      isOneOf(code, "m/d/yy", "m/d/yy h:mm") && theirs.replace(/\d\d(\d\d)(?= |$)/, "$1") === ours,
  ],
  [
    "the time of the system has no zero in front",
    ({ code }) => isOneOf(code, "[$-F400]h:mm:ss AM/PM"),
  ],
  [
    "no date or time lies before the calendar",
    ({ value, ours }) => value < 0 && ours === "########",
  ],
  [
    "the calendar of files begins on 1 January 1900 and has a 29 February in that year",
    ({ value, date1904 }) => !date1904 && value >= 0 && value < 61,
  ],
  [
    "the calendar ends with the year 9999",
    ({ value, date1904, ours }) => date1904 && value === 2958465 && ours === "########",
  ],
  [
    "seconds are rounded",
    ({ code, value }) =>
      /s/.test(code) && !/s\.0/.test(code) && /\.999$|\.7512345$/.test(`${value}`),
  ],
  [
    "A and P are written as in the code",
    ({ code, ours, theirs }) => /A\/P/.test(code) && ours.toLowerCase() === theirs,
  ],
];

/** A worksheet with a row for each code and a column for each value. */
function shownCells(codes: string[], values: number[], date1904: boolean): Cell[] {
  const places = codes.flatMap((code, row) =>
    values.map((value, col) => ({ row, col, code, value, format: formatFromCode(code) })),
  );
  const cells = Object.fromEntries(
    places.map(({ row, col, value, format }) => [
      cellName(row, col),
      { value, type: "number" as const, format },
    ]),
  );
  const model: WorkbookModel = { kind: "workbook", sheets: [{ name: "Sheet1", cells }], date1904 };

  // As shown, in UTF-8, between tabs and without quotes.
  const asShown = "csv:Text - txt - csv (StarCalc):9,,76,1,,0,false,true";
  const text = convertedByLibreOffice(writeWorkbook(model), "xlsx", asShown).toString("utf8");
  const lines = text.split("\n").map((line) => line.split("\t"));
  return places.map(({ row, col, code, value, format }) => ({
    code,
    value,
    date1904,
    ours: formatCellValue(value, format, { date1904 }),
    theirs: lines[row]![col]!,
  }));
}

/** Blanks at the end keep columns of numbers in line. Their width is each program's own. */
const isSame = ({ ours, theirs }: Cell) => ours.trimEnd() === theirs.trimEnd();

const cells = [
  ...shownCells(numberCodes, numbers, false),
  ...shownCells(dateCodes, dates, false),
  ...shownCells(dateCodes, dates, true),
];
const different = cells.filter((cell) => !isSame(cell));
console.log(`${cells.length - different.length} of ${cells.length} cells show the same text.`);

const counts = new Map(intended.map(([reason]) => [reason, 0]));
for (const cell of different) {
  const reason = intended.find(([, explains]) => explains(cell))?.[0];
  if (reason) counts.set(reason, counts.get(reason)! + 1);
  else {
    process.exitCode = 1;
    const { code, value, date1904, ours, theirs } = cell;
    const system = date1904 ? " (1904)" : "";
    console.log(`NO  ${code} shows ${value}${system} as "${ours}", LibreOffice as "${theirs}"`);
  }
}
console.log("Intended differences:");
for (const [reason, count] of counts) console.log(`${String(count).padStart(5)}  ${reason}`);
