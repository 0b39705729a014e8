import { expect, test } from "vitest";
import { calculated, smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

// A1 is blank.
const cells = { A2: "", A3: "TRUE", A4: 0, A5: "=NA()", A6: "=A7", A7: "=A6", A8: true };

test.each([
  ['AND(TRUE,1,"true")', true],
  ['AND(TRUE,"x")', true], // the text is passed over
  ['AND("x")', "#VALUE!"],
  ["AND(A3)", "#VALUE!"], // a cell's text never counts
  ["AND(A1:A3,A8)", true],
  ["AND(TRUE,)", false],
  ["AND(FALSE,1/0)", "#DIV/0!"],
  ["AND(ISNUMBER(A4:A8))", "#VALUE!"], // not one answer for all cells
  ["AND(A2:A4=0)", "#ERROR!"],
  ["OR(ISERROR(A4:A8))", true],
  ["OR(TRUE,A5)", "#N/A"],
  ["OR(A4,IFERROR(A1,1))", false],
  ["XOR(TRUE,1)", false],
  ["XOR(A8,A4,A1:A3)", true],
  ["XOR(A3)", "#VALUE!"],
  ['IFBLANK(A1,"none")', "none"],
  ["IFBLANK(0,5)", 0],
  ["NOT(A1)", true],
  ["NOT(A3)", false],
  ['NOT("yes")', "#VALUE!"],
  ["NOT(A1:A2)", "#VALUE!"],
  ["IF(FALSE,1/0,2)", 2],
  ["IF(TRUE,1/0,2)", "#DIV/0!"],
  ["IF(FALSE,1)", false],
  ["IF(FALSE,1,)", 0],
  ["IF(A1,1,2)", 2],
  ['IF("abc",1,2)', "#VALUE!"],
  ["IF(A1:A2,1,2)", "#VALUE!"],
  ['IF(A1:A2="",1,2)', "#ERROR!"],
  ["IF(TRUE,A1:A2)", "#VALUE!"],
  ["IF(TRUE,A1)", 0],
  ["IF(TRUE,A2)", ""],
  ["IF(1,2,3,4)", "#VALUE!"],
  ["IFS(FALSE,1)", "#N/A"],
  ["IFS(TRUE,1,1/0,2)", 1],
  ["IFS(TRUE,1,FALSE)", "#VALUE!"],
  ['IFERROR(1/0,"x")', "x"],
  ["IFERROR(A1,5)", 0],
  ["IFERROR(A1:A2,0)", "#VALUE!"],
  ["IFERROR(A6,5)", 5],
  ["IFNA(1/0,5)", "#DIV/0!"],
  ["IFNA(A5,5)", 5],
  ['CHOOSE("2.9","a","b")', "b"],
  ['CHOOSE(TRUE,"a")', "a"],
  ['CHOOSE(0,"a")', "#VALUE!"],
  ['CHOOSE(3,"a","b")', "#VALUE!"],
  ['CHOOSE(A1,"a")', "#VALUE!"],
  ["CHOOSE(1,)", 0],
  ["ISBLANK(A1)", true],
  ["ISBLANK(A2)", false],
  ['ISBLANK("")', false],
  ["ISNUMBER(A4:A5)", false], // but several values
  ["ISNUMBER(A5)", false],
  ["ISTEXT(A2)", true],
  ["ISLOGICAL(1)", false],
  ["ISNONTEXT(A1)", true],
  ["ISNONTEXT(A2)", false],
  ["ISNONTEXT(A5)", true],
  ["ISNONTEXT(A1:A2)", "#VALUE!"],
  ["ISREF(A1:B2)", true],
  ["ISREF(INDEX(A1:B2,1,1))", true],
  ["ISREF(1)", false],
  ["ISREF(SUM(A1))", false],
  ["ISREF(A1:Z100000)", false],
  ["ISREF(A1,B1)", "#VALUE!"],
  ["ERROR.TYPE(1/0)", 2],
  ["ERROR.TYPE(A5)", 7],
  ["ERROR.TYPE(A6)", "#N/A"], // a cycle has no number
  ["ERROR.TYPE(5)", "#N/A"],
  ["ERROR.TYPE(A4:A5)", "#VALUE!"],
  ["TYPE(A1)", 1],
  ['TYPE("x")', 2],
  ["TYPE(TRUE)", 4],
  ["TYPE(1/0)", 16],
  ["TYPE(A1:A2)", 64],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

test.each([
  // Each expression costs one, a call also its name and arguments; so does each part of an argument.
  ["IF(TRUE,5,SUM(A1:A9))", 1 + 4 + (1 + 1) + (1 + 1)],
  ["AND(1,0)", 1 + 3 + (1 + 1 + 1) + (1 + 1 + 1)], // and each item
  ["IFERROR(1,2)", 1 + 3 + (1 + 1)],
])("%s costs %d", (formula, work) => {
  const { sheets } = smallWorkbook({ Sheet1: cells });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  engine.evaluate(`=${formula}`, "B1");
  expect(engine.calculationBudget.work).toBe(work);
});
