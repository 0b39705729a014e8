import { expect, test } from "vitest";
import { smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

const cells = {
  ...{ A1: "Ann", A2: "Bob", A3: "Dan" },
  ...{ B1: 2, B2: "=NA()", B3: 10 },
  ...{ C1: "x", C3: "y" },
  D1: "=COUNT(A:A)",
  D2: "=D1+1",
};

const several = "A range stands where one value belongs. Calculate with each cell beside it.";
const compared = "A function can't compare a range. Use COUNTIFS or SUMIFS.";
const whole = "Name the cells, such as A1:A500.";
const large = "Name up to 100,000 cells, such as A1:A500.";
const sheets = "Name the cells of one worksheet, and add up the results.";
const errors: Record<string, string> = {
  [several]: "#VALUE!",
  [large]: "#NUM!",
  [sheets]: "#REF!",
};

test.each([
  ["SUM(B1:B3*2)", several],
  ["MATCH(FALSE,ISBLANK(C1:C3),0)", several],
  ['TEXTJOIN(", ",TRUE,IF(ISNUMBER(SEARCH("an",A1:A3)),A1:A3,""))', several],
  ["MAX(ROW(A2:A4))", several],
  ["SUM(COLUMN(A1:C1))", several],
  ["SUM(Rows)", several],
  ["OR(ISFORMULA(B1:B3))", several],
  ["AND(ISERROR(B1:B3))", several],
  ["OR(NOT(ISERROR(B1:B3)))", several],
  ["NPV(0.1,ROW(A1:A3))", several],
  ["INDEX(A1:A3*1,2)", several],
  ["SUM(IFERROR(B1:B3*2,0))", several],
  ["IFERROR(LEN(Codes),0)", several],
  ["XMATCH(TRUE,A1:A3=A2)", compared],
  ["A1:A3=A2", compared],
  ["COUNT(A:A)", whole],
  ["COUNTA($A:$B)", whole],
  ["SUM($2:2)", whole],
  ['VLOOKUP("Bob",A:B,2,FALSE)', whole],
  ["COUNT(B1:B200000)", large],
  ["COUNT(Sheet1:Other!B1)", sheets],
  ["SUM((1)", "Check the commas, quotes and parentheses of this formula."],
  ["SUM($B$2:$B$3;$C$2)", "Separate the parts with commas instead of semicolons."],
  ["SUM({1,2})", "A list in braces can't be calculated. Put its values into cells."],
  ["SUM((A1:A2,B1))", "Ranges joined by a comma can't be calculated. Name each of them by itself."],
  [
    "SUM(A1:B2 B1:B3)",
    "Ranges with a space between them can't be calculated. Name the cells that they share.",
  ],
])("%s is refused, whatever is around it", (formula, reason) => {
  const namedRanges = [
    { name: "Rows", sheet: "Sheet1", formula: "=ROW(Sheet1!$A$2:$A$4)" },
    { name: "Codes", sheet: "Sheet1", ref: "B1:B3" },
  ];
  const model = smallWorkbook({ Sheet1: cells }, { namedRanges });
  const engine = createWorksheetEngine(model, "Sheet1");
  for (const text of [formula, `IFERROR(${formula},0)`, `IF(ISERROR(${formula}),0,1)`]) {
    const { value, refusal } = engine.evaluateResult(`=${text}`, "Z9");
    expect([value, refusal?.reason]).toEqual([errors[reason] ?? "#ERROR!", reason]);
  }
});

test.each(["D1", "D2*2", "IFERROR(D2,0)"])("%s tells which cell can't be calculated", (formula) => {
  const { sheets } = smallWorkbook({ Sheet1: cells });
  const { refusal } = createWorksheetEngine({ sheets }, "Sheet1").evaluateResult(
    `=${formula}`,
    "Z9",
  );
  expect(refusal?.reason).toBe("Sheet1!D1 has an error. Select that cell to see why.");
});

test.each([
  ["SUM(IFERROR(B1:B3,0))", 12],
  ["SUM(LEN(CONCATENATE(A1:A2)))", 6],
  ["AND(NOT(ISERROR(A1:A2)))", true],
  ["OR(ISERROR(B1:B3))", true],
  ["IF(ISERROR(B1:B3),1,2)", 1],
  ["IF(ISERROR(D1),1,D1)", 1],
  ["ISNA(D2)", false],
  ["ROW(A2:A4)", 2],
  ["SUM(ROW(A2:C2))", 2],
  ["IF(A1=A2,SUM(B1:B3*2),5)", 5], // what isn't calculated can't be wrong
  ["COUNT(B3:A1)", 2],
])("%s is %j", (formula, expected) => {
  const { sheets } = smallWorkbook({ Sheet1: cells });
  expect(createWorksheetEngine({ sheets }, "Sheet1").evaluate(`=${formula}`, "Z9")).toBe(expected);
});
