import { expect, test } from "vitest";
import { readWorkbook } from "../../../workbook/files/own/read-workbook";
import { writeWorkbook } from "../../../workbook/files/own/write-workbook";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { decodeDelimited, parseDelimited, usedDelimiter } from "./parse-delimited";
import { readDelimited } from "./read-delimited";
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
  ["Name;Betrag\nA;1,5", ";"],
  ["1,5;2,5\n3,5;4,5", ";"],
  ['"A;\tB",x\nC,"D;E"', ","],
  ["name,notes\nA,x; y\nB,z", ","],
  ["Name\tSum; net\nA, B\t1", "\t"],
  ["1,2,3", ","],
  ["Desk,90,oak;ash", ","],
  ["Smith, Ann;1.234,50 €", ";"],
  ["name\nA", ","],
])("%j is set apart by %j", (text, delimiter) => {
  expect(usedDelimiter(text)).toBe(delimiter);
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

test("a file full of quotation marks is refused like any that is too long", () => {
  const marks = Buffer.alloc(9 * 1024 * 1024, '"');
  expect(() => readDelimited(marks)).toThrow("Text data exceeds the editing limit.");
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

test.each([
  ["-0.5,1e5,1.50,0", 4, "1.50"],
  ["8e5231,1e400,+1,01,.5,1., 1,5%,$5,2026-12-31,9:15,TRUE", 0, "01"],
  ['"1,000","1,5"', 0, "1,000"],
  ["1,50;-0,25;1,250;1.250;1.250,5;,5", 3, "1.250"], // 1,50 tells what the signs mean in this file
  ["12.50;-0.25;1,250;,5", 2, "12.50"], // a Swiss one
])("%s has %d plain numbers, and all else is text, such as %s", (text, numbers, example) => {
  const cells = Object.values(readDelimited(Buffer.from(text)).model.sheets[0]!.cells);
  const types = cells.map(({ type }) => type);
  expect(types.lastIndexOf("number")).toBe(numbers - 1);
  expect(types.indexOf("text")).toBe(numbers < types.length ? numbers : -1);
  expect(cells).toContainEqual({ value: example, type: numbers > 0 ? "number" : "text" });
});

test("fields leave as they came, whatever they look like", () => {
  const text =
    'id,,"1,50",8e5231,1.50,1e5,12/1/2026,"two\nlines","say ""hi"""\r\n,true,-,+49 170 1234,"-2,310.40",-5%,\'=B1,=A1,\r\n';
  const file = writeWorkbook(readDelimited(Buffer.from(text)).model);
  const again = writeDelimited(readWorkbook(file).model, { protectFormulas: false });
  expect(decodeDelimited(again)).toBe(text);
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
    H1: { value: "+49 170 1234", type: "text" },
    I1: { value: "'=1", type: "text" },
  });
  expect(written(model)).toBe("'=1+1,' @cmd,-5,-5,'-5,'=HYPERLINK(),-2,'+49 170 1234,'=1\r\n");
  expect(written(model, { protectFormulas: false, range: "A1:C1" })).toBe("=1+1, @cmd,-5\r\n");
});

test("values are written as any program reads them", () => {
  const model = workbook({
    A1: { value: 'a "b", c' },
    B1: { value: true },
    C1: { value: 1e21 },
    D1: { value: 45_352.5, format: { numberFormat: "date" } },
    A2: { value: 1e-7 },
    B2: { formula: "=1/0" },
    D2: { value: "two\nlines" },
    D3: { value: "", type: "number" },
  });
  expect(written(model)).toBe(
    '"a ""b"", c",TRUE,1e+21,45352.5\r\n1e-7,#DIV/0!,,"two\nlines"\r\n,,,\r\n',
  );
  expect(written(model, { delimiter: "\t", range: "A1:B1" })).toBe('"a ""b"", c"\tTRUE\r\n');
  expect(written(workbook({}), { bom: true })).toBe("\ufeff\r\n");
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
