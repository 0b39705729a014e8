/*
 * Compiles formulas for XLS and XLSB and compares the result with token bytes written out in hex.
 * The tables take a formula, the expected tokens and, where it matters, a place and a workbook;
 * the callbacks strip the framing that differs by format before comparing. Further tests cover
 * what a compiler keeps between formulas, namely the numbers of newer functions, and the limits,
 * from both sides.
 */
import { expect, test } from "vitest";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { XlsFormulaCompiler } from "../xls/xls-formula-tokens";
import { XlsbFormulaCompiler } from "../xlsb/xlsb-formula-tokens";
import type { FormulaPlace } from "./formula-compiler";

const workbook: WorkbookModel = {
  kind: "workbook",
  sheets: [
    { name: "Sheet1", cells: {} },
    { name: "Sheet2", cells: {} },
  ],
};
/**
 * Three names occupy numbers 1 to 3, so the first newer function called gets 4, which the cases
 * show as 23 04000000.
 */
const named: WorkbookModel = {
  ...workbook,
  namedRanges: ["One", "Two", "Three"].map((name) => ({ name, sheet: "Sheet1", formula: "=1" })),
};

const inCell: FormulaPlace = { sheet: "Sheet1" };
/**
 * Here the outermost reference stays in the reference class, so =!A1 begins with 3a and not 5a,
 * and relative rows and columns are stored as distances.
 */
const inName: FormulaPlace = { sheet: "Sheet1", nameDefinition: true };

type Case = [formula: string, tokens: string, place?: FormulaPlace, model?: WorkbookModel];

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString("hex");
const withoutSpaces = (text: string) => text.replaceAll(" ", "");

// In the IF case, 0700 leads past 1e0100 and 19080a00, 3 + 4 bytes, to the other branch. The 0a00
// ends on the last byte of the call: 3 + 4 + 4 bytes follow it, less one.
test.each<Case>([
  ["=5", "1e0500"],
  ["=65535", "1effff"],
  ["=-1", "1f 000000000000f0bf"],
  ["=--1", "1f 000000000000f0bf 13"],
  ["=TRUE", "1d01"],
  ["=TRUE()", "41 2200"],
  ["=SUM(A1:B2)", "25 00000000 01000000 00c0 01c0 42 01 0400"],
  ["=SUM($B1:A$2)", "25 00000000 01000000 00c0 0100 42 01 0400"], // each part keeps its "$"
  [
    "=IF(A1>0,1,2)",
    "44 00000000 00c0 1e0000 0d 19020700 1e0100 19080a00 1e0200 19080300 42 03 0100",
  ],
  ["=IFERROR(1/0,0)", "1e0100 1e0000 06 19800300 1e0000 19080200 41 e001"],
  [
    '=CHOOSE(2,"a","bc")',
    "1e0200 19040200 06000f001a00 1701006100 19080e00 17020062006300 19080300 42 03 6400",
  ],
  [
    "=XLOOKUP(A1,B1:B3,C1:C3)",
    "23 04000000 44 00000000 00c0 25 00000000 02000000 01c0 01c0 " +
      "25 00000000 02000000 02c0 02c0 42 04 ff00",
    inCell,
    named,
  ],
  ["='Sheet1'!$A$1:$B$2", "3b 0200 00000000 01000000 0000 0100", inName],
  ["=!A1", "3a 0400 00000000 00c0", inName],
  ["=!A1:!B2", "29 1300 3a 0400 00000000 00c0 3a 0400 01000000 01c0 11", inName],
  ["=#REF!", "1c17", inName],
  ["=SUM(INDEX(A1:C3,2,2))", "25 00000000 02000000 00c0 02c0 1e0200 1e0200 22 03 1d00 42 01 0400"],
])("XLSB stores %s", (formula, tokens, place = inCell, model = workbook) => {
  const compiled = new XlsbFormulaCompiler(model).compile(formula, place);
  expect(hex(compiled.subarray(4, -4))).toBe(withoutSpaces(tokens));
  // The length in front counts neither itself nor the four bytes after the tokens: 3 of 11 bytes
  // for =5.
  expect(compiled.readUInt32LE(0)).toBe(compiled.length - 8);
});

// Rows take two bytes here. XFD is column 16383 from 0, in the upper half of the grid, so a name
// stores it as -1: ff, with c0 marking row and column as relative.
test.each<Case>([
  ["=70000", "1f 000000000017f140"],
  ["=A1", "44 0000 00c0"],
  ["=Sheet2!B3", "5a 0100 0200 01c0"],
  ["=SUM(A1:B2)", "25 0000 0100 00c0 01c0 42 01 0400"],
  ["=SUM(2:3)", "25 0100 0200 0080 ff80 42 01 0400"], // whole rows
  ["=IF(A1,1)", "44 0000 00c0 19020700 1e0100 19080300 42 02 0100"],
  [
    '=CHOOSE(2,"a","b")',
    "1e0200 19040200 06000f001800 1701016100 19080c00 1701016200 19080300 42 03 6400",
  ],
  ["=IFERROR(A1,0)", "23 04000000 44 0000 00c0 1e0000 42 03 ff00", inCell, named],
  ["=GCD(12,18)", "39 0400 0100 0000 1e0c00 1e1200 42 03 ff00"],
  ["=XFD1", "24 0000 ffc0", inName], // one column to the left
  ["=DX1048576", "24 ffff 7fc0", inName],
  ["=!A1", "3a 0200 0000 00c0", inName],
])("XLS stores %s", (formula, tokens, place = inCell, model = workbook) => {
  const compiled = new XlsFormulaCompiler(model).compile(formula, place);
  expect(hex(compiled.subarray(2))).toBe(withoutSpaces(tokens));
  expect(compiled.readUInt16LE(0)).toBe(compiled.length - 2);
});

test("newer functions are numbered from the outside, each once", () => {
  const compiler = new XlsbFormulaCompiler(named);
  compiler.compile("=XLOOKUP(1,A1:A2,IFNA(B1:B2,XMATCH(1,A1:A2)))", inCell);
  // A second formula on the same compiler must reuse the number of XMATCH, not add another entry.
  compiler.compile("=XMATCH(1,A1:A2)", inCell);
  expect(compiler.futureNames).toEqual(["_xlfn.XLOOKUP", "_xlfn.IFNA", "_xlfn.XMATCH"]);
  // Three names come first and XMATCH is the third newer function: 3 + 3.
  expect(compiler.future("XMATCH")).toBe(6);
});

/**
 * The additions nest to the left, so the first of 257 terms lies 256 levels deep, which is still
 * allowed; 258 terms go one level too far.
 */
const sum = (terms: number) => `=${Array<string>(terms).fill("1").join("+")}`;
const both = ["XLS", "XLSB"] as const;

test.each([
  ["=Sheet9!A1", both, "% formula refers to an unavailable worksheet."],
  ["=!A1", both, "Worksheet-relative % references require a defined name."],
  ["=Total+1", both, "% cannot preserve an unresolved workbook name: Total"],
  ["=VLOOKUP(1,A1:B2,1,0,0)", both, "Wrong number of % function arguments."],
  [sum(258), both, "% formula nesting exceeds its supported limit."],
  [`="${"a".repeat(256)}"`, ["XLS"], "XLS formula string literals support up to 255 UTF-16 units."],
  ["=IW1", ["XLS"], "XLS references support 256 columns and 65,536 rows."],
  ["=A65537", ["XLS"], "XLS references support 256 columns and 65,536 rows."],
  [`=SUM(${"1,".repeat(30)}1)`, ["XLS"], "XLS function argument count exceeds the legacy limit."],
] as [string, readonly string[], string][])("refuses %s", (formula, formats, sentence) => {
  for (const format of formats) {
    const compiler = new { XLS: XlsFormulaCompiler, XLSB: XlsbFormulaCompiler }[format]!(workbook);
    expect(() => compiler.compile(formula, inCell)).toThrow(sentence.replace("%", format));
    // Both compilers put different bytes around the tokens, hence a search and not an exact
    // comparison.
    expect(hex(compiler.compile("=5", inCell))).toContain("1e0500"); // and goes on
  }
});

test("what fits exactly is written", () => {
  const compiler = new XlsFormulaCompiler(workbook);
  compiler.compile(sum(257), inCell);
  compiler.compile(`="${"a".repeat(255)}"`, inCell);
  // These are 40 arguments, while SUM is refused at 31: the limit depends on how the file calls
  // the function.
  compiler.compile(`=TEXTJOIN("",TRUE,${"1,".repeat(37)}1)`, inCell);
  // DY is column 128 from 0, one beyond DX, whose distance of 127 is written as 7f above.
  expect(() => compiler.compile("=DY1", inName)).toThrow("exceeds the legacy offset range.");
});
