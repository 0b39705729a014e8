import { expect, test } from "vitest";
import {
  calculated,
  smallWorkbook,
  type TypedCells,
} from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

/** A number, its text, an empty text, a blank cell and an error. */
const mixed = { A1: 5, A2: "5", A3: '=""', A5: "=NA()", B1: 0, B2: "0" };

test.each([
  ["5", 2],
  ['"5"', 2],
  ['"=5"', 2],
  ['" 5 "', 2],
  ['"<>5"', 4], // the text is no number
  ['">4"', 1],
  ['">"', 0],
  ['""', 2],
  ['"="', 2],
  ['"<>"', 4],
  ['"#n/a"', 1],
  ["NA()", 1],
  ['"<>#N/A"', 4],
  ['">#N/A"', 0],
  ["A4", 0], // a blank criterion is the number 0
  ["", 0],
  ["A1:A2", "#VALUE!"],
])("COUNTIF of mixed cells and %s is %j", (criterion, expected) => {
  expect(calculated(`=COUNTIF(A1:A5,${criterion})`, { Sheet1: mixed })).toBe(expected);
});

const texts = {
  A1: "apple",
  A2: "A",
  A3: "*",
  A4: "TRUE",
  A5: true,
  A6: "50%",
  A7: "<5",
  A8: "Straße",
  A9: '=""',
};

test.each([
  ["a*", 2],
  ["~*", 1],
  ["?", 2],
  ["*", 8], // the empty text, but no boolean
  ["<>a*", 8], // and the blank cell
  ["STRASSE", 0],
  ["true", 1],
  [">=TRUE", 0],
  ["=<5", 1],
  [">50%", 0], // a number
  ["50%", 1],
  [">A*", 3], // no wildcard here,
])("COUNTIF of texts and %s is %d", (criterion, expected) => {
  expect(calculated(`=COUNTIF(A1:A10,"${criterion}")`, { Sheet1: texts })).toBe(expected);
});

/** Each amount as a number, and as the same text. */
const written = {
  ...{ A1: 0.05, A2: "5%", A3: 12, A4: "$12.00", A5: 1250, A6: "1,250.00" },
  ...{ A7: 45322, A8: "1/31/2024", A9: 0.75, A10: "18:00" },
  ...{ B1: "12-10-2025", B2: "13-10-2025", B3: "12-10-2025", B4: 7 },
  ...{ C1: "Item 6", C2: "Item 4", C3: 5, C4: 7 },
};

test.each([
  ["A1:A10,5%", 2],
  ["A1:A10,<>5%", 8],
  ["A1:A10,>5%", 4],
  ["A1:A10,>=$12.00", 3],
  ["A1:A10,<1,250.00", 3],
  ["A1:A10,1/31/2024", 2],
  ["A1:A10,>=1/31/24", 1],
  ["A1:A10,>2024-01-30", 1],
  ["A1:A10,>2024-01-31", 0],
  ["A1:A10,>=1/30/2024 6:00 PM", 1],
  ["A1:A10,18:00", 2],
  ["A1:A10,<6:00 PM", 1],
  ["A1:A10,>31/1/2024", 1], // no day, but a text as "5%" is
  ["B1:B4,12-10-2025", 2],
  ["C1:C4,>Item 5", 1],
])("COUNTIF(%s) of written amounts is %j", (args, expected) => {
  const [cells, ...criterion] = args.split(",");
  const formula = `=COUNTIF(${cells},"${criterion.join()}")`;
  expect(calculated(formula, { Sheet1: written })).toBe(expected);
});

const sales = {
  ...{ A1: 1, A2: -1, A3: 2, A4: 3 },
  ...{ B1: "x", B2: "y", B3: "x", B4: "y" },
  ...{ C1: 10, C2: "=1/0", C3: "text", C4: 30 },
  ...{ D5: 1, E5: 2, D6: 4, E6: 8 },
};

test.each([
  ['SUMIF(A1:A4,">0")', 6],
  ['SUMIF(A1:A4,">0",C1)', 40],
  ['SUMIF(A1:A2,"<0",C1)', "#DIV/0!"],
  ['SUMIF(A1:B2,"<>",D5:D5)', 15],
  ['SUMIF(A1:A2,">0",A1048576)', "#REF!"],
  ['SUMIFS(C1:C4,A1:A4,">0",B1:B4,"y")', 30],
  ['SUMIFS(C1:C3,A1:A4,">0")', "#VALUE!"],
  ['SUMIFS(C1:C4,A1:A4,">0",B1:B4)', "#VALUE!"],
  ['AVERAGEIF(A1:A4,">0",C1:C4)', 20], // a text is not counted
  ['AVERAGEIF(B1:B4,"x",B1:B4)', "#DIV/0!"],
  ['AVERAGEIFS(A1:A4,B1:B4,"x")', 1.5],
  ['COUNTIFS(A1:A4,">0",B1:B4,"x")', 2],
  ['COUNTIFS(A1:A4,">0",B1:B2,"x")', "#VALUE!"],
  ['COUNTIFS(A1:A4,">0",B1:B4)', "#VALUE!"],
  ["COUNTIF(5,5)", "#REF!"],
  ["COUNTIF(Nowhere,5)", "#NAME?"],
  ["SUMIF(A1:A4,#REF!,C1:C4)", "#REF!"], // the cell with the condition was deleted
  ['COUNTIFS(A1:A4,">"&#REF!)', "#REF!"],
  ['SUMIF(A1:A4,">9")', 0],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: sales })).toBe(expected);
});

test("only the cells that an index finds are tested and charged", () => {
  const { sheets } = smallWorkbook({ Sheet1: sales });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  engine.evaluate('=COUNTIFS(A1:A4,">0",B1:B4,"z")', "F1");
  // The expression 1, the call 5, two areas of 4 cells, two criteria 1 + 1 each; of the cells
  // that hold a "z", the number beside it is tested.
  expect(engine.calculationBudget.work).toBe(1 + 5 + 8 + 4);
});

test("a condition finds in a long list what it finds in each of its cells", () => {
  const kinds = [
    3,
    "Pear",
    "apple",
    "5%",
    -2,
    "=1/0",
    "pear tree",
    true,
    '=""',
    "4",
    0.5,
    undefined,
  ];
  const cells: TypedCells = {};
  for (let row = 1; row <= 150; row++) {
    const typed = kinds[(row * 7) % kinds.length];
    if (typed !== undefined) cells[`A${row}`] = typed;
    cells[`B${row}`] = row;
  }
  const { sheets } = smallWorkbook({ Sheet1: cells });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  const conditions = ["pear", "pear*", "*E*", "?*r", "<>pear", ">0", "<=3", ">1%", "<b", "", "4"];
  for (const [area, first, last] of [
    ["A$1:A$150", 1, 150],
    ["A$1:A99", 1, 99],
    ["A40:A$150", 40, 150],
  ] as const)
    for (const condition of conditions) {
      let [count, sum] = [0, 0];
      for (let row = first; row <= last; row++)
        if (engine.evaluate(`=COUNTIF(A${row},"${condition}")`, `Y${row}`) === 1) {
          count++;
          sum += row;
        }
      const numbers = area.replaceAll("A", "B");
      expect([
        condition,
        engine.evaluate(`=COUNTIF(${area},"${condition}")`, "Z1"),
        engine.evaluate(`=SUMIF(${area},"${condition}",${numbers})`, "Z2"),
        engine.evaluate(`=SUMIFS(${numbers},${area},"${condition}",${numbers},">0")`, "Z3"),
      ]).toEqual([condition, count, sum, sum]);
    }
});

test("cells that ask the same area one after the other get what the first one gets", () => {
  const kinds = [5, "5", "Five", true, "=2+3", "=1/0", ""];
  const cells = Array.from({ length: 140 }, (_, row) => [`A${row + 1}`, kinds[row % 7]!]);
  const { sheets } = smallWorkbook({ Sheet1: { ...Object.fromEntries(cells), B1: "five" } });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  const counts = (formula: string) =>
    ["C1", "C2", "C3", "C4"].map((cell) => engine.evaluate(formula, cell));
  expect(counts("=COUNTIF($A$1:$A$140,5)")).toEqual([60, 60, 60, 60]);
  expect(counts("=COUNTIF($A$1:$A$140,B1)")).toEqual([20, 20, 20, 20]);
  expect(counts('=COUNTIFS($A$1:$A$140,TRUE,$A$1:$A$140,"<>5")')).toEqual([20, 20, 20, 20]);
  expect(counts("=SUMIF($A$1:$A$140,5)")).toEqual([200, 200, 200, 200]);
  // A formula that is tried out in one of the cells still leads back to itself.
  expect(engine.evaluate("=SUM(A1:A140)", "A5")).toBe("#CIRCULAR!");
});
