import { expect, test } from "vitest";
import { readWorkbook } from "../../../workbook/files/own/read-workbook";
import { writeWorkbook } from "../../../workbook/files/own/write-workbook";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";
import { workbookLines } from "../testing/workbook-lines";
import { decodeDelimited, parseDelimited } from "./parse-delimited";
import { readDelimited } from "./read-delimited";
import { usedDelimiter } from "./used-delimiter";
import { writeDelimited, type DelimitedExport } from "./write-delimited";

test.each([
  ["a,b\n", [["a", "b"]]], // the last line break begins no row
  ["a,b,", [["a", "b", ""]]],
  ["a\r\n\r\nb\rc", [["a"], [""], ["b"], ["c"]]],
  ['"1 ""big""\r\nbox",', [['1 "big"\r\nbox', ""]]],
  ['""', [[""]]],
  ["", [[""]]],
  ["a;b\t", [["a;b\t"]]],
])("%j has the fields %j", (text, rows) => {
  expect(parseDelimited(text, ",")).toEqual(rows);
});

test.each([
  ["Name;Betrag\nA;1,5\n", ";"],
  ["1,5;2,5\n3,5;4,5", ";"],
  ['"A, B";1,5\r\n"C, D";2\r\n\r\n', ";"],
  ["List, as of May\nName;Betrag\nA;1,5\nB;2", ";"], // a line of its own above the list
  ["Name\tSum\nA, B\t1", "\t"],
  ["name,notes\nA,x; y\nB,z", ","],
  ['name,notes\nA,"x; y"\nB,"z; u"', ","],
  ["name\nA", ","],
  ["1,red;blue,5\n2,green;grey,6", ","], // a list within a field of each row
  ["Ann,red;blue\nBob,green;grey", ","],
  ["Ann,red; blue\nBob,green; grey", ","],
  ["Smith, Ann;1.234,50 €\nBrown, Bob;99,00 €", ";"],
  ["Smith,Ann;Rome;5\nBrown,Bob;Oslo;6", ";"],
  ["Journey\nParis; Rome\nOslo; Bergen", ","], // one column of texts
])("%j is set apart by %j", (text, delimiter) => {
  expect(usedDelimiter(text)).toBe(delimiter);
});

test("many empty lines don't keep anybody waiting", () => {
  expect(usedDelimiter(`a;b${"\n".repeat(200_000)}c;d`)).toBe(";");
});

const full = "Import up to 20,000 cells, with up to 100,000 characters per cell.";

test.each([
  ['a,"b', "A quoted field is not closed. The original file is unchanged."],
  ['"a" ,b', "Unexpected text after a quoted CSV field. The original file is unchanged."],
  ['a, "b"', "Quotation marks must enclose the entire field."],
  ["a\ud800", "Text data contains invalid Unicode."],
  [",".repeat(16_384), full], // one column too many
  ["\n".repeat(20_001), full],
  ["a".repeat(100_001), full],
])("refuses text such as %.9j", (text, sentence) => {
  expect(() => parseDelimited(text)).toThrow(sentence);
});

test("takes as much as a worksheet holds", () => {
  expect(parseDelimited(",".repeat(16_383))[0]).toHaveLength(16_384);
  expect(parseDelimited("\n".repeat(20_000))).toHaveLength(20_000);
});

const utf16 = (text: string) => Buffer.from(text, "utf16le");

test.each([
  ["UTF-8 with a byte order mark", Buffer.from("\ufeffÄ€")],
  ["UTF-16", utf16("\ufeffÄ€")],
  ["UTF-16 with the high byte first", utf16("\ufeffÄ€").swap16()],
])("reads %s", (_, bytes) => {
  expect(decodeDelimited(bytes)).toBe("Ä€");
});

test.each([
  [Buffer.from("Ä", "latin1"), "Use UTF-8 or BOM-marked Unicode text."],
  [utf16("\ufeffa").subarray(0, 3), "Use UTF-8 or BOM-marked Unicode text."],
  [utf16("a,b"), "This file is not supported text data."],
  [Buffer.from("a\fb"), "This file is not supported text data."],
  [Buffer.alloc(10 * 1024 * 1024 + 1, "a"), "Text data exceeds 10 MiB."],
])("refuses other bytes", (bytes, sentence) => {
  expect(() => decodeDelimited(bytes)).toThrow(sentence);
});

const linesOf = (text: string) => workbookLines(readDelimited(Buffer.from(text)).model);

test("an empty field is a blank cell, and codes stay texts", () => {
  expect(linesOf("-0.5;+1;01;;' 1; 1;1e400;1E5;4111111111111111;3-4;5.1.26")).toEqual([
    ...["Sheet1!A1 -0.5", 'Sheet1!B1 "+1"', 'Sheet1!C1 "01"', 'Sheet1!E1 "\' 1"'],
    ...['Sheet1!F1 " 1"', 'Sheet1!G1 "1e400"', 'Sheet1!H1 "1E5"'],
    ...['Sheet1!I1 "4111111111111111"', 'Sheet1!J1 "3-4"', 'Sheet1!K1 "5.1.26"'],
  ]);
});

test.each([
  [
    ["12/1/2026", "25/9/2026"],
    [46_034, 46_290],
  ],
  [
    ["12/1/2026", "9/25/2026"],
    [46_357, 46_290],
  ],
  [
    ["12/1/2026", "2/2/2026"],
    ["12/1/2026", 46_055],
  ], // nothing tells
  [
    ["2026.01.05.", "2026. 1. 13.", "2009.12.25"],
    [46_027, 46_035, "2009.12.25"],
  ], // the last is a code at the customs
  [
    ["1.250", "12,50"],
    [1250, 12.5],
  ],
  [
    ["1,250", "12.50"],
    [1250, 12.5],
  ],
  [
    ["1,250", "980"],
    ["1,250", 980],
  ],
  [
    ["1.250", "980"],
    [1.25, 980],
  ], // as programs write it
  [
    ["1\u00a0250", "-12\u00a0250,50"],
    [1250, -12_250.5],
  ],
  [
    ["12.50", "12,50"],
    [12.5, "12,50"],
  ], // two people
  [
    ["1,00,000", "50,000"],
    [100_000, 50_000],
  ], // in India
  [
    ["+1.250,50", "\u221212,5", "7,00-", "+49", "12-"],
    [1250.5, -12.5, -7, "+49", "12-"],
  ],
  [
    ["1:25,000", "1:50,000", "1:02.350"],
    ["1:25,000", "1:50,000", 62.35 / 86_400],
  ], // of maps
  [
    ["58.90", "1:00.12", "06:00:00.000"],
    [58.9, "1:00.12", 0.25],
  ], // as a time, the slower swimmer would be the first
  [
    [".05", "-.50", "1.5"],
    [0.05, -0.5, 1.5],
  ],
  [
    ["1,2E-05", "-3,40e+03", "0:21,6"],
    ["1.2E-05", "-3.40e+03", 0.00025],
  ],
  [
    ["€ -1.250,50", "CHF \u221212,50", "€ +7,25"],
    [-1250.5, -12.5, 7.25],
  ],
])("the column %j means %j", (fields, values) => {
  const text = fields.map((field) => `"${field}"\n`).join("");
  const { cells } = readDelimited(Buffer.from(text)).model.sheets[0]!;
  expect(Object.values(cells).map(({ value }) => value)).toEqual(values);
});

test.each([
  ["a;1.250", 'Sheet1!B1 "1.250"'], // people set fields apart so
  ["1,5;1.250", "Sheet1!B1 1250 {#,##0}"],
  ["1,5;8.30", 'Sheet1!B1 "8.30"'], // a time
  ["1,5;5/1/2026", "Sheet1!B1 46027 {d/m/yyyy}"], // nobody who writes 1,5 begins with the month
])("in %s, the rest of the file tells", (text, line) => {
  expect(linesOf(text)[1]).toBe(line);
});

const germanBank = `Tag;Zweck;Konto;Betrag;Saldo;Ok
05.01.2026;Miete;DE89 3704 0044 0532 0130 00;-1.250,00;3.412,55;true
12.01.2026;-;007;2.980,40;6.392,95;FALSE
28.02.26;+49 170 1234;1E5;-89,9;12,50 €;3-4`;

test.each([
  germanBank,
  "Betrag;A\n+1.250,50;a\n\u221212,5;a\n-12,50;a\n1.250,00-;2026-01-05T10:15:00",
  "Monat;Kapitel;Zeit;Betrag\n10.2026;1.9;8.30;12,50\n11.2026;1.10;16.45;12,5",
  'City,Price,Latitude,Share\nBerlin,"12,50",52.5201,1.5e-07\nBonn,"7,99",50.7374,-0.00',
  'Amount,Balance\n"1,23,456.78",5\n"45,000.00",5',
  "Datum;Belopp\n2026-01-05;-1 250,00\n2026-01-06 10:15:00;1 250\n2026-01-07;15%",
  'Date,Amount,Time\n12/31/2026,"-1,250.00",9:15 AM\n1/5/2026,12.50,37:30\n1/5/26,-0.00,1.5e-07',
  'Amount,Phone\n12.50,+4917012345\n980,+49 (170) 123-45\n15%,-\n-5,+12.00\n"1,250.00",3:2',
  "Nap;Összeg\n2026.01.05.;-12 500\n2026.01.06.;1 250,00\n2026. 1. 7.;-3,5",
  "Test,p,r\na,.05,-.5\nb,.0010,1.5\nc,0.25,.123456789",
  "Lap,Time\n00:59.990,1:02.35\n00:01:02.350,59.99",
  "Probe;Wert;Einheit\n00123;1,2E-05;mol/l\n1E5;-3,40e+03;\u00b0C\n7;1:02,35;s\n8;1:02.5;",
  "Day,Balance\n2026-01-05,+1:15\n2026-01-06,-0:30\n2026-01-07,1650:00",
  'Date,Montant\n25/12/2026,"1.250,00"\n05/01/2026,"1.250"\n01/05/2026,"0,125"',
])("a bank's file reads as it did when it is exported again (%#)", (text) => {
  const file = writeWorkbook(readDelimited(Buffer.from(text)).model);
  const again = decodeDelimited(writeDelimited(readWorkbook(file).model));
  expect(parseDelimited(again)).toEqual(parseDelimited(text));
});

test.each([
  'Name,Betrag\r\nA,"1,5"\r\n',
  "Name;Betrag\r\nA;1,5\r\n",
  "Datum;Text;Saldo\r\n05.01.2026;Miete, Januar;-1'250.00\r\n", // a Swiss bank
  "Name;Ort\r\nAnna;Bern\r\n",
  "Name\tSum\r\nA, B\t1.5\r\n",
])("columns are set apart as in the file: %j", (text) => {
  const file = writeWorkbook(readDelimited(Buffer.from(text)).model);
  expect(decodeDelimited(writeDelimited(readWorkbook(file).model))).toBe(text);
});

test("what is added to a bank's file is written like the rest of it", () => {
  const { model } = readDelimited(Buffer.from(germanBank));
  const [sheet] = model.sheets as [WorksheetModel];
  const american = { numberFormat: "custom", formatCode: "m/d/yyyy" } as const;
  const cells = {
    ...sheet.cells,
    A5: { value: 46_146, format: american },
    A6: { value: 46_146.5, format: american }, // the column has no hours
    B5: { value: "1.5", type: "number" as const },
    D5: { formula: "=SUM(D2:D4)" },
    D6: { value: 0.125 },
  };
  const text = decodeDelimited(writeDelimited({ ...model, sheets: [{ ...sheet, cells }] }));
  expect(parseDelimited(text, ";").slice(4)).toEqual([
    ["04.05.2026", "1,5", "", "1.640,50", "", ""],
    ["2026-05-04 12:00", "", "", "0,125", "", ""],
  ]);
});

test.each([
  ["1.234,5", "1.250,5;1250;7,25"],
  ['"1234,5"', '"1250,5",1250,"7,25"'],
  ["1,23,456.5", '"1,250.5",1250,7.25'],
])("numbers are written like %s, by which older workbooks tell their signs", (example, line) => {
  const format = { numberFormat: "custom", formatCode: "#,##0.0", written: example } as const;
  const cells = { A1: { value: 1250.5, format }, B1: { value: 1250 }, C1: { value: 7.25 } };
  expect(written(workbook(cells)).trim()).toBe(line);
});

function workbook(cells: Record<string, WorksheetCell>, more = {}): WorkbookModel {
  return { kind: "workbook", sheets: [{ name: "Data", cells, ...more }] };
}

function written(model: WorkbookModel, options: DelimitedExport = {}): string {
  return Buffer.from(writeDelimited(model, { bom: false, ...options })).toString();
}

test("text that another program would run is guarded, and numbers never are", () => {
  const model = workbook({
    A1: { value: "=1+1", type: "text" },
    B1: { value: " @cmd", type: "text" },
    C1: { value: -5, type: "number" },
    D1: { value: "-5" },
    E1: { value: "-5", type: "text" },
    F1: { value: 1, type: "number", formula: '="=HYPER"&"LINK()"' }, // a number when it was saved
    G1: { formula: "=-2" },
  });
  expect(written(model)).toBe("'=1+1,' @cmd,-5,-5,'-5,'=HYPERLINK(),-2\r\n");
  expect(written(model, { protectFormulas: false, range: "A1:C1" })).toBe("=1+1, @cmd,-5\r\n");
});

test("values are written as any program reads them", () => {
  const model = workbook({
    A1: { value: 'a "b", c' },
    B1: { value: true },
    C1: { value: 1e21 },
    D1: { value: 45_352.5, format: { numberFormat: "date" } },
    A2: { value: -0.5, format: { numberFormat: "custom", formatCode: "[h]:mm" } },
    B2: { formula: "=1/0" },
    D2: { value: "two\nlines" },
    D3: { value: "", type: "number" },
  });
  expect(written(model)).toBe(
    '"a ""b"", c",TRUE,1e+21,2024-03-01 12:00\r\n-12:00,#DIV/0!,,"two\nlines"\r\n,,,\r\n',
  );
  expect(written(model, { delimiter: "\t", range: "A1:B1" })).toBe('"a ""b"", c"\tTRUE\r\n');
  expect(written(workbook({}), { bom: true })).toBe("\ufeff\r\n");
});

test("measured times keep their hundredths", () => {
  const time = (formatCode: string) => ({
    ...{ value: 62.35 / 86_400, format: { numberFormat: "custom", formatCode } as const },
  });
  const model = workbook({ A1: time("mm:ss.0"), B1: time("[m]:ss.00"), C1: time("h:mm:ss") });
  expect(written(model)).toBe("00:01:02.350,00:01:02.350,00:01:02\r\n");
});

test("hidden rows are left out by what their formulas give", () => {
  const column = ["Sum", "=1+1", "=2+2", "=3+3"].map((text, at) => [
    `A${at + 1}`,
    text.startsWith("=") ? { formula: text } : { value: text },
  ]);
  const filter = { column: 0, operator: "greaterThan", values: ["3"] };
  const model = workbook(
    { ...Object.fromEntries(column), A5: { value: 0 } },
    { autoFilter: { ref: "A1:A4", columns: [filter] } },
  );
  expect(written(model, { visibleOnly: true })).toBe("Sum\r\n4\r\n6\r\n0\r\n");
});

test.each([
  [{ sheetIndex: 1 }, "Choose a worksheet and delimiter."],
  [{ delimiter: "|" as "," }, "Choose a worksheet and delimiter."],
  [{ range: "A1:A100001" }, "Choose an export range of up to 100,000 cells."],
])("refuses %j", (options, sentence) => {
  expect(() => writeDelimited(workbook({}), options)).toThrow(sentence);
});

test("formulas that repeat a long text don't fill the memory", () => {
  const long = { value: "a".repeat(100_000) };
  const copies = Array.from({ length: 150 }, (_, at) => [`B${at + 1}`, { formula: "=$A$1" }]);
  expect(() => writeDelimited(workbook({ A1: long, ...Object.fromEntries(copies) }))).toThrow(
    "Export exceeds 10 MiB.",
  );
});
