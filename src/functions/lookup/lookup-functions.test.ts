import { expect, test } from "vitest";
import {
  calculated,
  smallWorkbook,
  type TypedCells,
} from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

const numbers = {
  ...{ A1: 1, A2: 2, A3: 3 },
  ...{ B1: "a", B2: "b", B3: "c", B4: "=1/0" },
  ...{ D1: "=1/0", D2: "2", D3: "x" },
};

test.each([
  ["VLOOKUP(2,A1:B3,2,FALSE)", "b"],
  ["VLOOKUP(2.5,A1:B3,2)", "b"],
  ["VLOOKUP(0.5,A1:B3,2)", "#N/A"],
  ["VLOOKUP(9,A1:B3,2)", "c"],
  ["VLOOKUP(2,A1:B3,3,FALSE)", "#REF!"],
  ["VLOOKUP(2,A1:B3,0,FALSE)", "#VALUE!"],
  ["VLOOKUP(7,A1:B3,0,FALSE)", "#N/A"], // nothing found, and so no matter which column
  ["VLOOKUP(2,A1:B3,D3,FALSE)", "#VALUE!"],
  ["VLOOKUP(2,A1:B3,2.9,FALSE)", "b"],
  ["VLOOKUP(2,A1:B3,D2,FALSE)", "b"],
  ["VLOOKUP(2,A1:B3,TRUE,FALSE)", 2],
  ["VLOOKUP(2,A1:B3,D1,FALSE)", "#REF!"],
  ["VLOOKUP(2,A1:B3,D4,FALSE)", "#VALUE!"],
  ["VLOOKUP(2,A1:B3,D2:D3,FALSE)", "#VALUE!"],
  ["VLOOKUP(2,A1:B3,1+1,0)", "b"],
  ["VLOOKUP(2.5,A1:B3,2,)", "#N/A"],
  ['VLOOKUP(2.5,A1:B3,2,"false")', "#N/A"],
  ['VLOOKUP(2,A1:B3,2,"yes")', "#VALUE!"],
  ["VLOOKUP(A1:A2,A1:B3,2)", "#VALUE!"],
  ["VLOOKUP(2,5,2)", "#REF!"],
  ["VLOOKUP(2,A1:B3)", "#VALUE!"],
  ["VLOOKUP(1,A1:C3,3,FALSE)", 0], // a blank result
  ['VLOOKUP(1,A1:C3,3,FALSE)&"x"', "x"], // which is no "0" in a text
  ['VLOOKUP(1,A1:C3,3,FALSE)*-1&"x"', "0x"],
  ['IF(VLOOKUP(1,A1:C3,3,FALSE)="","none","some")', "none"],
  ['LEN(IFERROR(INDEX(C1:C3,2),""))', 0],
  ['VLOOKUP("b",B1:B3,1,FALSE)', "b"],
  ["HLOOKUP(1,A1:B3,3,FALSE)", 3],
  ["HLOOKUP(1,A1:B3,4,FALSE)", "#REF!"],
  ['HLOOKUP("A",A1:B4,4,FALSE)', "#DIV/0!"],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: numbers })).toBe(expected);
});

function column(...values: (string | number | boolean)[]): TypedCells {
  return Object.fromEntries(values.map((value, row) => [`A${row + 1}`, value]));
}

test.each([
  [["Apple", "banana", "Cherry"], '"APPLE",A1:A9,0', 1],
  [["Apple", "banana", "Cherry"], '"b*",A1:A9,0', 2],
  [["Apple", "banana", "Cherry"], '"?herry",A1:A9,0', 3],
  [["Apple", "banana", "Cherry"], '"an",A1:A9,0', "#N/A"],
  [["xy", "a~b", "*"], '"~*",A1:A9,0', 3],
  [["xy", "a~b", "*"], '"a~b",A1:A9,0', 2],
  [["1", "2", "3"], "2,A1:A9,0", "#N/A"],
  [["1", "2", "3"], '"2",A1:A9,0', 2],
  [[1, "x", 3], "2,A1:A9", 1],
  [[1, 3, 3, 3, 5], "3,A1:A9", 4],
  [[1, 3, 3, 3, 5], "3,A1:A9,0", 2],
  [[5, 1, 3], "2,A1:A9", 2], // searched as if it were sorted
  [[5, 4, 2, 1], "3,A1:A9,-1", 2],
  [[5, 4, 2, 1], "6,A1:A9,-1", "#N/A"],
  [[false, true], "TRUE,A1:A9,0", 2],
  [[1, '=""', 3], '"",A1:A9,0', 2],
  [[1, 2, 3], "2,A1:A9,", 2],
  [[1, 2, 3], "2.5,A1:A9,", "#N/A"],
  [[1, 2, 3], '2,A1:A9,"x"', "#VALUE!"],
  [[1, 2, 3], "2,2,0", 1],
  [[1, 2, 3], "A2:A2,A1:A9,0", 2], // a range of one cell is that cell
  [[1, 2, 3], "2", "#VALUE!"],
  [["=1/0", 3], "3,A1:A9,0", 2],
])("in %j MATCH(%s) is %j", (values, args, expected) => {
  expect(calculated(`=MATCH(${args})`, { Sheet1: column(...values) })).toBe(expected);
});

test.each([
  // The expression 1 and the call 5; the key 1; its column 3; the index 1 and the order 2; what
  // is found 1 + 1.
  ["=VLOOKUP(3,A1:B3,2,FALSE)", 15],
  ["=VLOOKUP(3,A1:B3,2,TRUE)", 15],
  ["=VLOOKUP(2.5,A1:B3,2,TRUE)", 15 + 1], // by halves
  ['=VLOOKUP("b",B1:B3,1,FALSE)', 15],
  // The expression 1, the call 4, three arguments 3, three cells 3, and the one that is found.
  ["=MATCH(3,A1:A3,0)", 12],
])("%s costs %d", (formula, work) => {
  const engine = createWorksheetEngine(smallWorkbook({ Sheet1: numbers }), "Sheet1");
  engine.evaluate(formula, "Z1");
  expect(engine.calculationBudget.work).toBe(work);
});

test.each([
  ["MATCH(3,A5:A$40,0)", 9],
  ['MATCH("r3*",C5:C$40,0)', 9],
  ["VLOOKUP(3,A5:B$40,2,FALSE)", 13],
  ["XMATCH(3,A5:A$40,0,-1)", 29],
  ["XLOOKUP(3.5,A5:A$40,B5:B$40,0,-1)", 13],
  ['XLOOKUP("R3",C5:C$40,B5:B$40)', 13],
])("of equal entries in an area that ends as others do, %s finds %j", (formula, expected) => {
  const cells: TypedCells = {};
  for (let row = 1; row <= 40; row++)
    Object.assign(cells, { [`A${row}`]: row % 10, [`B${row}`]: row, [`C${row}`]: `r${row % 10}` });
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

test("a project plan looks up the ends of other tasks in its own column", () => {
  const cells: TypedCells = { B1: 100 };
  const after = [0, 1, 1, 2, 0, 5, 3, 7, 4]; // the task that each waits for
  for (const [task, before] of after.entries()) {
    const row = task + 4;
    Object.assign(cells, { [`A${row}`]: task + 1, [`C${row}`]: task + 1, [`D${row}`]: before });
    cells[`E${row}`] = `=IF(D${row}=0,B$1,INDEX(F$4:F$12,D${row})+1)`;
    cells[`F${row}`] = `=E${row}+C${row}-1`;
    cells[`G${row}`] = `=IF(D${row}=0,B$1,VLOOKUP(D${row},A$4:H$12,8,FALSE)+1)`;
    cells[`H${row}`] = `=G${row}+C${row}-1`;
    cells[`I${row}`] = `=IF(D${row}=0,B$1,XLOOKUP(D${row},A$4:A$12,J$4:J$12)+1)`;
    cells[`J${row}`] = `=I${row}+C${row}-1`;
    cells[`K${row}`] = row === 4 ? 5 : "=INDEX(K$4:K$12,ROW()-4)+5";
  }
  const { sheets } = smallWorkbook({ Sheet1: cells });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  const column = (letter: string) =>
    after.map((_, task) => engine.getCellValue(`${letter}${task + 4}`));
  const ends = [100, 102, 103, 106, 104, 110, 110, 118, 115];
  for (const letter of ["F", "H", "J"]) expect(column(letter)).toEqual(ends);
  expect(column("K")).toEqual([5, 10, 15, 20, 25, 30, 35, 40, 45]);
});

/** As our own sort leaves them. */
const sorted = {
  names: ["Äpfel", "Birnen", "Özil", "Schmidt", "Straße", "Zander"],
  parts: ["Part 1", "Part 2", "part 9", "Part 10", "Part 11"],
  amounts: [0.1, 0.2, 0.3, 0.7, 0.8],
};

test.each([
  ...sorted.names.map((name, at) => ["names", `"${name.toLowerCase()}"`, at + 1] as const),
  ["names", '"Anna"', "#N/A"],
  ...sorted.parts.map((part, at) => ["parts", `"${part}"`, at + 1] as const),
  ["amounts", "0.1+0.2", 3],
  ["amounts", "1-0.3", 4],
  ["amounts", "0.75", 4],
] as const)("in sorted %s, %s is found at %j", (list, key, expected) => {
  const cells = { Sheet1: column(...sorted[list]) };
  expect(calculated(`=MATCH(${key},A1:A9)`, cells)).toBe(expected);
  expect(calculated(`=IFERROR(XMATCH(${key},A1:A9,-1),NA())`, cells)).toBe(expected);
});
