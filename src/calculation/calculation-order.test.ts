import fc from "fast-check";
import { expect, test } from "vitest";
import { calculatedTree } from "../formula/formula-tree";
import { CalculationBudget } from "../formula/calculation-budget";
import type { WorksheetEngine } from "../formula/types";
import type { WorkbookModel } from "../workbook/model/workbook-model";
import { assertWorkbookCalculation } from "./assert-calculation";
import { createDisplayEngine } from "./display-engine";
import { smallWorkbook, type TypedCells } from "./testing/small-workbook";
import { createWorksheetEngine } from "./worksheet-engine";

type Place = { sheet: string; address: string; formula: string };

function formulasOf(model: WorkbookModel): Place[] {
  return model.sheets.flatMap(({ name, cells }) =>
    Object.entries(cells).flatMap(([address, { formula }]) =>
      formula ? [{ sheet: name, address, formula }] : [],
    ),
  );
}

function shuffled<Item>(items: readonly Item[]): Item[] {
  const [order] = fc.sample(fc.shuffledSubarray([...items], { minLength: items.length }), {
    numRuns: 1,
    seed: items.length,
  });
  return order!;
}

/** The values and the charges, whichever way the formulas are asked for. */
function calculatedInOrder(
  model: WorkbookModel,
  places: readonly Place[],
  engine = createWorksheetEngine(model, model.sheets[0]!.name),
) {
  const values = new Map(
    places.map(({ sheet, address, formula }) => [
      `${sheet}!${address}`,
      engine.forSheet(sheet).evaluate(formula, address),
    ]),
  );
  const { work, text, limited } = engine.calculationBudget;
  return { values: Object.fromEntries([...values].sort()), work, text, limited };
}

function expectSameInEveryOrder(model: WorkbookModel) {
  const places = formulasOf(model);
  const forwards = calculatedInOrder(model, places);
  expect(calculatedInOrder(model, places.toReversed())).toEqual(forwards);
  expect(calculatedInOrder(model, shuffled(places))).toEqual(forwards);
  return forwards;
}

test("a long balance gives the same values and charges wherever it is entered", () => {
  const cells: TypedCells = { A1: 0 };
  for (let row = 2; row <= 5_000; row++) cells[`A${row}`] = `=SUM(A${row - 1},1)`;
  const { values } = expectSameInEveryOrder(smallWorkbook({ Sheet1: cells }));
  expect(values["Sheet1!A5000"]).toBe(4_999);
});

test("so does a chain that leads through two sheets and relative names", () => {
  const one: TypedCells = { A1: 1 };
  const two: TypedCells = {};
  for (let row = 2; row <= 1_000; row++) one[`A${row}`] = `=(Two!A${row - 1}+Above)/2`;
  for (let row = 1; row <= 1_000; row++) two[`A${row}`] = `=SUM(One!A${row},1)`;
  const above = { name: "Above", sheet: "One", formula: "=One!$A1048576" }; // one row up, seen from A1
  const { values } = expectSameInEveryOrder(
    smallWorkbook({ One: one, Two: two }, { namedRanges: [above] }),
  );
  expect(values["One!A3"]).toBe(2);
});

test("and so do many chains that meet in one sum", () => {
  const cells: TypedCells = { A1001: "=SUM(A1000:J1000)" };
  for (const column of "ABCDEFGHIJ") {
    cells[`${column}1`] = 1;
    for (let row = 2; row <= 1_000; row++) cells[`${column}${row}`] = `=${column}${row - 1}+1`;
  }
  const { values } = expectSameInEveryOrder(smallWorkbook({ Sheet1: cells }));
  expect(values["Sheet1!A1001"]).toBe(10_000);
});

test("a long chain can be entered through every member of the calculator", () => {
  const cells: TypedCells = { A1: 1 };
  for (let row = 2; row <= 2_000; row++) cells[`A${row}`] = `=A${row - 1}+1`;
  const { sheets } = smallWorkbook({ Sheet1: cells });
  const last = calculatedTree("A2000");
  const ways: ((engine: WorksheetEngine) => unknown)[] = [
    (engine) => engine.getCellValue("A2000"),
    (engine) => engine.evalArg(last),
    (engine) => engine.referenceMatrix(last)[0]![0],
    (engine) => engine.referenceData(last).results[0]!.value,
    (engine) => engine.shownCells(last).items[0]!.value,
    () => createDisplayEngine({ sheets }, "Sheet1").evaluate("=A1999+1", "A2000"),
  ];
  for (const enter of ways) expect(enter(createWorksheetEngine({ sheets }, "Sheet1"))).toBe(2_000);
});

test("every cell of a cycle fails, however long it is", () => {
  const cells: TypedCells = { A1: "=A1000", B1: "=A7", C1: 5, D1: "=C1+D1", E1: "=C1+1" };
  for (let row = 2; row <= 1_000; row++) cells[`A${row}`] = `=A${row - 1}+1`;
  const { values } = expectSameInEveryOrder(smallWorkbook({ Sheet1: cells }));
  const { "Sheet1!E1": outside, ...circular } = values;
  expect(outside).toBe(6);
  expect(new Set(Object.values(circular))).toEqual(new Set(["#CIRCULAR!"]));
});

test("a cell that catches errors has the same value wherever its cycle is entered", () => {
  // COUNT passes over errors.
  const cells = { A1: "=COUNT(B1)", B1: "=C1+1", C1: "=A1", D1: "=B1", E1: "=COUNT(A1,A2:A3)" };
  for (const first of Object.keys(cells)) {
    const model = smallWorkbook({ Sheet1: cells });
    const places = formulasOf(model).sort((place) => (place.address === first ? -1 : 1));
    expect(calculatedInOrder(model, places).values).toEqual({
      "Sheet1!A1": 0,
      "Sheet1!B1": "#CIRCULAR!",
      "Sheet1!C1": "#CIRCULAR!",
      "Sheet1!D1": "#CIRCULAR!",
      "Sheet1!E1": 1,
    });
  }
});

test("cycles that cross and catch errors don't depend on where they are entered", () => {
  // Every formula reads the others through a chain too long for one call stack.
  const ends = ["A150", "B150", "C150", "D150"];
  const end = fc.constantFrom(...ends);
  const formula = fc.oneof(
    fc.constant("=1"),
    fc.tuple(end, end).map(([one, other]) => `=COUNT(${one})+${other}`),
    fc.tuple(end, end).map(([one, other]) => `=COUNT(${one})+COUNT(${other})*2`),
  );
  const formulas = fc.tuple(formula, formula, formula, formula);
  fc.assert(
    fc.property(formulas, (first) => {
      const cells: TypedCells = {};
      ["A", "B", "C", "D"].forEach((column, index) => {
        cells[`${column}1`] = first[index]!;
        for (let row = 2; row <= 150; row++) cells[`${column}${row}`] = `=${column}${row - 1}`;
      });
      const model = smallWorkbook({ Sheet1: cells });
      const places = formulasOf(model);
      const { values } = calculatedInOrder(model, places);
      expect(calculatedInOrder(model, places.toReversed()).values).toEqual(values);
      expect(calculatedInOrder(model, shuffled(places)).values).toEqual(values);
    }),
    { numRuns: 50 },
  );
});

test("what formulas share costs the same in every order, and after any earlier calculation", () => {
  const rows = 40;
  const row = fc.integer({ min: 1, max: rows });
  const cell = fc.tuple(fc.constantFrom("A", "B"), row).map((parts) => parts.join(""));
  const area = fc
    .tuple(fc.constantFrom("A1:A", "B1:B", "A1:B", "A9:A"), fc.integer({ min: 9, max: rows }))
    .map((parts) => parts.join(""));
  const endingAlike = fc
    .tuple(fc.constantFrom("A", "B"), row)
    .map(([column, first]) => `${column}${first}:${column}$${rows}`);
  const formula = fc
    .tuple(
      fc.constantFrom(
        ...[
          "=SUM(#)",
          "=COUNTIF(#,@)",
          "=IFERROR(MATCH(@,#,0),0)",
          "=IFERROR(MEDIAN(#),1)",
          "=@+1",
        ],
        ...["=COUNT(#)+TODAY()*0", "=INDEX(#,1,1)", '=SUMIF(#,">1")', "=IFERROR(RANK.EQ(@,#),1)"],
        ...['=COUNTIF(#,"<"&@)', '=COUNTIFS(#,"w*",#,"<>"&@)', "=IFERROR(XMATCH(@,#,-1),0)"],
      ),
      fc.oneof(area, endingAlike),
      cell,
    )
    .map(([pattern, area, cell]) => pattern.replaceAll("#", area).replace("@", cell));
  const typed = fc.oneof(
    { weight: 6, arbitrary: fc.constantFrom(1, 2, 5, "word", "5") },
    { weight: 1, arbitrary: formula },
  );
  const column = fc.array(typed, { minLength: rows, maxLength: rows });
  fc.assert(
    fc.property(column, column, fc.nat(), (one, other, some) => {
      const cells: TypedCells = {};
      for (let at = 0; at < rows; at++) {
        cells[`A${at + 1}`] = one[at]!;
        cells[`B${at + 1}`] = other[at]!;
      }
      const model = smallWorkbook({ Sheet1: cells });
      const places = formulasOf(model);
      const forwards = expectSameInEveryOrder(model);
      const earlier = createWorksheetEngine(model, "Sheet1");
      earlier.evaluate(`=COUNTA(A1:A${rows},B1:B${rows})`, "Z1"); // a preview, which reads on
      calculatedInOrder(model, places.toReversed().slice(some % (places.length + 1)), earlier);
      const after = createWorksheetEngine(model, "Sheet1", { after: earlier });
      expect(calculatedInOrder(model, places, after)).toEqual(forwards);

      const budget = new CalculationBudget({ work: forwards.work || 1 });
      const enough = createWorksheetEngine(model, "Sheet1", { budget });
      expect(calculatedInOrder(model, shuffled(places), enough)).toEqual(forwards);
    }),
    { numRuns: 150 },
  );
});

test("what a preview has found out costs the next calculation as much as it would anew", () => {
  const cells: TypedCells = {};
  for (let row = 1; row <= 100; row++) cells[`A${row}`] = `word ${row}`;
  const model = smallWorkbook({ Sheet1: cells });
  const formula = '=COUNTIFS(A1:A100,"w*",A1:A100,"<>word 5")';
  const preview = createWorksheetEngine(model, "Sheet1");
  preview.evaluate(formula, "B1");
  const after = createWorksheetEngine(model, "Sheet1", { after: preview });
  expect(after.evaluate(formula, "C1")).toBe(99);
  expect(after.calculationBudget.work).toBe(preview.calculationBudget.work);
});

test("calculators that take turns don't pay again for what depends on the clock", () => {
  const cells: TypedCells = {};
  for (let row = 1; row <= 20; row++) {
    cells[`A${row}`] = `=TODAY()-${row}`;
    cells[`B${row}`] = `=RANK.EQ(A${row},A$1:A$20)`;
  }
  const model = smallWorkbook({ Sheet1: cells });
  const alone = calculatedInOrder(model, formulasOf(model));
  const engine = createWorksheetEngine(model, "Sheet1");
  const ofRules = createWorksheetEngine(model, "Sheet1", { after: engine });
  for (const place of formulasOf(model)) {
    calculatedInOrder(model, [place], engine);
    ofRules.evaluate("=MAX(A$1:A$20)", `validation:${place.address}`);
  }
  expect(calculatedInOrder(model, formulasOf(model), engine)).toEqual(alone);
});

test.each([
  ["=COUNTIF(A$1:A$9999,A#)"],
  ["=COUNTIF(A$1:A#,A#)"],
  ["=COUNTIFS(A$1:A$9999,A#,B$1:B$9999,B#)"],
  ['=SUMIF(A$1:A$9999,A#,B$1:B$9999)&""'],
  ['=COUNTIF(B$1:B$9999,">"&B#)+1'],
  ['=SUMIF(B$1:B$9999,"<="&B#,B$1:B$9999)'],
  ["=SUMIFS(B$1:B$9999,A$1:A$9999,A#,B$1:B$9999,B#)"],
  ["=SUMIF(A$1:A#,A#,B$1:B#)"],
  ["=SUM(B#:B$9999)"],
  ["=COUNTIF(A#:A$9999,A#)"],
  ["=SUMIF(A#:A$9999,A#,B#:B$9999)"],
  ["=MATCH(A#,A#:A$9999,0)"],
  ['=COUNTIF(A$1:A$9999,"<"&A#)+1'],
  ['=COUNTIF(B$1:B#,">"&B#)+1'],
  ['=COUNTIFS(B$1:B$9999,">"&B#-30,B$1:B$9999,"<="&B#)'],
  ["=XLOOKUP(B#-0.5,B$1:B$9999,A$1:A$9999,,-1)"],
  ["=SUM(B$1:B#)"],
  ["=B#/SUM(B$1:B$9999)"],
  ["=MATCH(A#,A$1:A$9999,0)"],
  ["=VLOOKUP(A#,A$1:B$9999,2,FALSE)"],
  ["=XLOOKUP(A#,A$1:A$9999,B$1:B$9999)"],
  ["=INDEX(B$1:B$9999,MATCH(A#,A$1:A$9999,0))"],
  ["=RANK.EQ(B#,B$1:B$9999)"],
  ["=LARGE(B$1:B$9999,#)"],
  ["=SUBTOTAL(3,A$1:A#)"],
  ["=(B#-AVERAGE(B$1:B$9999))/STDEV(B$1:B$9999)"],
])("%s beside each row costs as much for a row of a long list as of a short one", (pattern) => {
  const costOf = (rows: number) => {
    const cells: TypedCells = {};
    for (let row = 1; row <= rows; row++) {
      cells[`A${row}`] = `item ${row % 9}`;
      cells[`B${row}`] = (row * 7) % rows;
      cells[`C${row}`] = pattern.replaceAll("9999", String(rows)).replaceAll("#", String(row));
    }
    return assertWorkbookCalculation(smallWorkbook({ Sheet1: cells })).calculationBudget.work;
  };
  expect(costOf(800) / costOf(200)).toBeLessThan(5);
});
