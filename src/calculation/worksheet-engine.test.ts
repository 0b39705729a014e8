import fc from "fast-check";
import { expect, test } from "vitest";
import { CalculationBudget } from "../formula/calculation-budget";
import { calculatedTree } from "../formula/formula-tree";
import type { WorksheetEngine } from "../formula/types";
import { assertWorkbookCalculation } from "./assert-calculation";
import { createDisplayEngine } from "./display-engine";
import { calculated, smallWorkbook, type TypedCells } from "./testing/small-workbook";
import { createWorksheetEngine } from "./worksheet-engine";

function engineOf(cells: TypedCells, budget?: CalculationBudget): WorksheetEngine {
  const model = smallWorkbook({ Sheet1: cells });
  return createWorksheetEngine(model, "Sheet1", budget && { budget });
}

test.each([
  [{}, ""],
  [{ value: "7" }, 7],
  [{ value: "-1.5e3" }, -1500],
  [{ value: "007" }, "007"],
  [{ value: "1." }, "1."],
  [{ value: ".5" }, ".5"],
  [{ value: "1e999" }, "#VALUE!"],
  [{ value: "42", type: "text" }, "42"],
  [{ value: " 12 ", type: "number" }, 12],
  [{ value: "x", type: "number" }, "#VALUE!"],
  [{ value: "", type: "number" }, ""], // left by the Delete key
  [{ value: "true", type: "boolean" }, true],
  [{ value: "yes", type: "boolean" }, false],
  [{ value: "#N/A", type: "error" }, "#N/A"],
  [{ formula: "5" }, "5"], // a formula without "=" is a constant
] as const)("the cell %j reads as %j", (cell, value) => {
  const engine = engineOf({ A1: cell });
  const read = () => {
    try {
      return engine.getCellValue("A1");
    } catch (failure) {
      return (failure as Error).message;
    }
  };
  expect(read()).toBe(value);
});

const cells: TypedCells = {
  A1: 1,
  A2: { value: "", type: "number" },
  A3: 3,
  A4: { value: "", type: "text" },
  A5: "=1/0",
  A6: "=(1",
  B1: "Jan",
  B2: 10,
  B3: 20,
  C1: "Feb",
  C2: 30,
  C3: 40,
};

const workbook = {
  sheets: { Sheet1: cells, "Q1 Sales": { A1: 7, A2: 8 } },
  names: [
    { name: "One", sheet: "Sheet1", ref: "A3" },
    { name: "Many", sheet: "Q1 Sales", ref: "A1:A2" },
    { name: "Gone", sheet: "Sheet1", ref: "#REF!" },
    { name: "Rate", sheet: "Sheet1", formula: "=2*3" },
    { name: "Rate", sheet: "Sheet1", formula: "=5", scope: "Q1 Sales" },
    { name: "Local", sheet: "Q1 Sales", formula: "=5", scope: "Q1 Sales" },
    { name: "Loop", sheet: "Sheet1", formula: "=Loop+1" },
    { name: "Here", sheet: "Sheet1", formula: "=!$A$1" },
    { name: "Far", sheet: "Sheet1", formula: "=SUM(Many)" },
  ],
};

test.each([
  ["=A99", 0],
  ["=A4", ""],
  ['=""', ""],
  ["=SUM(A1:A3)", 4],
  ["=COUNT(A1:A4)", 2],
  ["=A1:A3", "#VALUE!"],
  ["=CONCAT(A3:A1)", "13"],
  ["=A1:A3>1", "#ERROR!"],
  ["=A5", "#DIV/0!"],
  ["=A6", "#ERROR!"],
  ["=COUNT(A5)", 0],
  ["=COUNT(A6)", "#ERROR!"],
  ['="#N/A"', "#N/A"],
  ["=NA()", "#N/A"],
  ["=NA(1)", "#VALUE!"],
  ["=TRUE()", true],
  ["=_xlfn.SUM(1)", 1],
  ["=_XLFN.NOSUCH(1)", "#NAME?"],
  ["=NOSUCH(1)", "#NAME?"],
  ["='q1 sales'!A2", 8],
  ["=Nowhere!A1", "#REF!"],
  ["=A1:XFD1048576", "#NUM!"],
  ["=CONCAT('Q1 Sales'!A1:'Q1 Sales'!A2)", "78"],
  ["=SUM('Q1 Sales'!A1:'q1 sales'!A2)", 15],
  ["=SUM(A1:'Q1 Sales'!A2)", "#REF!"],
  ["=SUM((A1):(A3))", 4],
  ["=SUM(A1:INDEX(A1:A3,3))", 4],
  ["=CONCAT((A1):(A3))", "13"],
  ["=INDEX(A1:A3,3)*2", 6],
  ["=INDEX(A1:A3,2)", 0],
  ["=SUM(INDEX(A1:A3,0))", 4],
  ["=INDEX(5,1)", 5],
  ["=INDEX(A1:A3,4)", "#REF!"],
  ["=One", 3],
  ["=Many", "#VALUE!"],
  ["=SUM(Many,One)", 18],
  ["=Gone", "#REF!"],
  ["=Nothing", "#NAME?"],
  ["=Local", "#NAME?"],
  ["=rate", 6],
  ["='Q1 Sales'!Rate", 5],
  ["=Loop", "#CIRCULAR!"],
  ["=Here", 1],
  ["=Sheet1!Here", "#REF!"],
  ["=Far", 15],
  ["=SUM(Sales[Jan])", 30],
  ["=CONCAT(Sales[Feb])", "3040"],
  ["=SUM(Sales[[Jan]:[Feb]])", 100],
  ["=Sales[@Jan]", "#VALUE!"],
  ["=Nosuch[Jan]", "#NAME?"],
])("%s is %j", (formula, expected) => {
  const { sheets, names: namedRanges } = workbook;
  const model = smallWorkbook(sheets, { namedRanges });
  model.sheets[0]!.tables = [{ name: "Sales", ref: "B1:C3" }];
  const engine = createWorksheetEngine(model, "Sheet1");
  expect(engine.evaluate(formula, "Z99")).toEqual(expected);
  expect(engine.evaluate("=SUM(A1:A3)", "Z98")).toBe(4); // nothing is left behind
});

test.each([
  ["operators", `=${"1+".repeat(4_000)}1`, 4_001],
  ["operators in an argument", `=SUM(${"1+".repeat(4_000)}1)`, 4_001],
  ["arguments", `=SUM(${"A1:A3,".repeat(254)}1)`, 509],
  ["too many arguments", `=SUM(${"A1,".repeat(255)}1)`, "#VALUE!"],
  ["calls within each other", `=${"SUM(".repeat(100)}1${")".repeat(100)}`, 1],
  ["too many of them", `=${"SUM(".repeat(128)}1${")".repeat(128)}`, "#ERROR!"],
  ["far too many of them", `=${"SUM(".repeat(1_600)}1${")".repeat(1_600)}`, "#ERROR!"],
  ["parentheses around a range", `=${"(".repeat(200)}A1:A3${")".repeat(200)}`, "#ERROR!"],
])("a formula of very many %s", (_, formula, expected) => {
  expect(calculated(formula, { Sheet1: { A1: 2 } })).toBe(expected);
});

test("whatever a formula holds, it has a value, and so has the next one", () => {
  const piece = fc.constantFrom(
    ...["(", ")", ",", "+", "-", "&", "=", "%", ":", "!", '"', "'", "[", "]", " ", "é", "#N/A"],
    ...["A1", "A1:B9", "Z99", "'Sheet1'!", "1", '"x"', "IF(", "SUM(", "INDEX(", "OFFSET(", "TEXT("],
  );
  fc.assert(
    fc.property(fc.array(piece, { maxLength: 12 }), fc.constantFrom(1, 700), (pieces, times) => {
      const engine = engineOf({ A1: 1, B2: "=1/0" });
      engine.evaluate(`=${pieces.join("").repeat(times)}`, "Z99");
      expect(engine.evaluate("=SUM(A1:A2)", "Z98")).toBe(1);
    }),
    { numRuns: 500 },
  );
});

test("a rule may read its own cell", () => {
  const engine = engineOf({ A1: "=2+3" });
  expect(engine.evaluate("=A1>4", "validation:A1")).toBe(true);
  expect(engine.evaluate("=A1>4", "A1")).toBe("#CIRCULAR!");
  expect(engine.evaluate("=2+3", "A1")).toBe(5);
});

test("a formula that is tried out at a cell leaves no trace in the cells it reads", () => {
  const engine = engineOf({ A1: 1, B1: "=A1+1", C1: "=B1" });
  expect(engine.evaluate("=C1", "B1")).toBe("#CIRCULAR!");
  expect(engine.evaluate("=B1", "C1")).toBe(2);

  const column = engineOf({ A1: 1, A9: "=A1+1", B1: "=SUM(A1:A50)" });
  expect(column.evaluate("=SUM(A1:A50)", "B1")).toBe(3);
  expect(column.evaluate("=SUM(A1:A50)", "A9")).toBe("#CIRCULAR!");
  expect(column.evaluate("=SUM(A1:A50)+1", "B1")).toBe(4);

  const chain: TypedCells = { A1: "=5" };
  for (let row = 2; row <= 500; row++) chain[`A${row}`] = `=A${row - 1}+1`;
  expect(engineOf(chain).evaluate("=A500", "A1")).toBe("#CIRCULAR!");
});

test("errors are told from texts, and unknown names from names of other sheets", () => {
  const engine = engineOf({ A1: "=Nothing", B1: "=COUNT(A1)" });
  expect(engine.evaluateResult('="#N/A"', "Z1")).toMatchObject({ value: "#N/A", error: false });
  expect(engine.evaluateResult("=NA()", "Z1")).toMatchObject({ value: "#N/A", error: true });
  const result = engine.evaluateResult("=COUNT(A1)", "B1");
  expect(result).toMatchObject({ value: 0, error: false, hasUnknownName: false });
  expect(engine.evaluateResult("=Nothing", "A1").hasUnknownName).toBe(true);
});

test("results that change by themselves are told from all others", () => {
  const engine = engineOf({ A1: "=TODAY()", B1: "=YEAR(A1)", C1: "=COUNT(D1)" });
  const isVolatile = (formula: string, id: string) => engine.evaluateResult(formula, id).isVolatile;
  expect(isVolatile("=YEAR(A1)", "B1")).toBe(true);
  expect(isVolatile("=COUNT(D1)", "C1")).toBe(false);
});

/** Comparisons within each other. Looked at twice, they would double the work with every level. */
function nestedLooks(depth: number): string {
  let text = "1";
  for (let level = 0; level < depth; level++) text = `INDEX(A4:A5,(${text}=0)+1)`;
  return `=${text}`;
}

test.each<[formula: string, work: number, text: number]>([
  ["=1", 1, 2],
  ["=A1", 2, 3], // the expression and the cell
  ["=B1", 2, 3 + 3], // and the cell's text
  // The expression; the call and its argument; the node; the cells.
  ["=SUM(A1:A3)", 1 + 2 + 1 + 3, 11],
  ["=SUM(1,2)", 1 + 3 + (1 + 1) * 2, 9],
  ["=A2=0", 1 + 1, 5],
  [nestedLooks(8), 1 + 8 * 6, 154],
])("%s costs %d units of work and %d characters", (formula, work, text) => {
  const engine = engineOf({ A1: 1, A3: 3, B1: "Jan" });
  engine.evaluate(formula, "Z1");
  engine.evaluate(formula, "Z1");
  expect(engine.calculationBudget).toMatchObject({ work, text });
});

test("an exhausted budget stops everything, also what was calculated before", () => {
  const engine = engineOf({ A1: 1, A2: "=A1" }, new CalculationBudget({ work: 10 }));
  expect(engine.evaluateForDisplay("=A1", "B1")).toBe(1);
  expect(engine.evaluateForDisplay("=SUM(A1:A9)", "B2")).toBe("Calculation paused");
  expect(engine.evaluateForDisplay("=A1", "B1")).toBe("Calculation paused");
  expect(() => engine.evaluate("=A1", "B1")).toThrow("exceeds the local calculation limit");
  expect(engine.calculationBudget.limited).toBe(true);
});

test("a workbook must be calculable within one budget, whatever its values", () => {
  expect(
    assertWorkbookCalculation(smallWorkbook({ Sheet1: { A1: "=1/0" } })).evaluate("=1", "B1"),
  ).toBe(1);
  const formulas = Array.from({ length: 11 }, (_, row) => [
    `Z${row + 1}`,
    `=SUM(A${row + 1}:J9999)`,
  ]);
  const model = smallWorkbook({ Sheet1: Object.fromEntries(formulas) as TypedCells });
  expect(() => assertWorkbookCalculation(model)).toThrow("exceeds the local calculation limit");
});

test("a later calculator takes over what is finished and charges it again when asked", () => {
  const model = smallWorkbook({
    Sheet1: { A1: 1, A2: "=A1+1", A3: "=A2+1", A4: "=A3+A2", B1: "=A1+5", B2: "=NOW()" },
  });
  const open = (after?: WorksheetEngine) => createWorksheetEngine(model, "Sheet1", { after });
  const cost = (engine: WorksheetEngine) => {
    expect(engine.evaluate("=A3+A2", "A4")).toBe(5);
    expect(engine.evaluate("=A2+1", "A3")).toBe(3);
    return engine.calculationBudget;
  };
  const first = open();
  const anew = cost(first);
  first.evaluate("=A1+5", "B1");
  expect(cost(open(first))).toEqual(anew);
  expect(cost(open(open(first)))).toEqual(anew);
});

test("the grid shows stored values of a workbook that is opened read-only", () => {
  const { sheets } = smallWorkbook({
    Sheet1: {
      A1: { formula: "=1+1", value: 5 },
      A3: { formula: "=1+1", value: "", type: "number" },
    },
  });
  const grid = createDisplayEngine({ sheets }, "Sheet1", { editable: false });
  expect(grid.evaluate("=1+1", "A1")).toBe(5);
  expect(grid.evaluate("=1+1", "A2")).toBe("Calculation unavailable");
  expect(grid.evaluate("=1+1", "A3")).toBe("Calculation unavailable");
  const editable = createDisplayEngine({ sheets }, "Sheet1");
  expect(editable.evaluate("=1+1", "A1")).toBe(2);
  expect(editable.getCellValue("A1")).toBe(2);
  expect(editable.forSheet("sheet1").referenceMatrix(calculatedTree("A1:B1"))).toEqual([[2, ""]]);
});

test("a calculator needs a worksheet and a budget of its own", () => {
  const { sheets } = smallWorkbook({ Sheet1: {} });
  expect(() => createWorksheetEngine({ sheets }, "Other")).toThrow("#REF!");
  const budget = { work: 5 } as unknown as CalculationBudget;
  expect(() => createWorksheetEngine({ sheets }, "Sheet1", { budget })).toThrow(
    "Use a local calculation budget.",
  );
  expect(calculated("=1")).toBe(1);
});
