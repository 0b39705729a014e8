import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../../../calculation/testing/small-workbook";
import * as templates from "../../../../services/templates/built-in/workbooks";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { calculatedTree } from "../../../../formula/formula-tree";
import { spellingIn } from "../../../../workbook/formats/local-spelling";
import { misreadLimit } from "./misread-limits";
import { remarkOn } from "./remarks";
import { SheetValues } from "./sheet-values";

function remarks(model: WorkbookModel): Record<string, string> {
  const values = new SheetValues(model, 0, { editable: true });
  return Object.fromEntries(
    Object.keys(values.sheet.cells).flatMap((address) => {
      const remark = remarkOn(values, address);
      return remark ? [[address, remark]] : [];
    }),
  );
}

const texts: TypedCells = {
  ...{ A1: "Day", A2: "12/31/2025", A3: "1/15/2026", A4: 46_053, A5: 46_081 }, // from 31 January on
  ...{ B1: "Amount", B2: 5, B3: "1,250.00", B4: "7", B5: 9 },
  ...{ C2: "TRUE", C3: true, C4: "007", C5: "Room 5" },
  ...{ D2: "=RIGHT(A2,4)", D3: "=RIGHT(C5,1)*2" },
};

test.each([
  ["SUM(B2:B5)", "B3 and B4 are texts, so this formula misses their values. Copy them"],
  ["MAX(B2:B3,1)*2", "B3 is text, so this formula misses its value."],
  ["MAX(B4:B5)", ""], // 9 either way
  ["SUM(Amounts)", "B3 and B4 are texts, so this formula misses their values."],
  ['SUMIFS(B2:B5,A2:A5,">="&DATE(2026,1,1),A2:A5,"<"&DATE(2026,2,1))', "B3, B4, A2 and 1 more are"],
  ['COUNTIF(A2:A5,">=3/1/2026")', ""],
  ["COUNTIF(C2:C3,TRUE)", "C2 is text"],
  ["COUNTIF(B2:B5,7)", ""], // finds the text, too
  ['COUNTIF(B2:B5,"1*")', ""], // seeks texts
  ['SUMIFS(B2:B5,C2:C5,"Room*",A2:A5,">="&A2)', ""],
  ['SUMIFS(B2:B5,C2:C5,"0*",A2:A5,">="&A3)', "B3"],
  ["VLOOKUP(DATE(2026,1,20),A2:B5,2,TRUE)", "A2 and A3 are texts"],
  ["MATCH(1250,B2:B5,0)", "B3 and B4 are texts"],
  ["VLOOKUP(A3,A2:B5,2,FALSE)", ""], // a text among texts
  ['IF(B3>2000,"large","small")', "B3 is text"],
  ['A4<"1/1/2026"', '"1/1/2026" is text'],
  ['IF(B4="7","seven","")', ""],
  ["A3+30", "A3 is text"],
  ['"Total "&SUM(B2:B3)', "B3 is text"],
  ['LEFT(A2,2)&" "&VLOOKUP(5,B2:B3,1,FALSE)&LEN(B3)', ""],
  ["B3", ""],
  ['LEFT(A2,2)="12"', ""],
  ["RIGHT(A2,4)=2025", '"2025" is text'],
  ["SUM(D2:D3)", "D2 is text"],
  ["SUM(C4:C5)", ""],
  ["SUM(B2:B3;1)", ""], // can't be read, as its error says
])("%s: %s", (formula, expected) => {
  const model = smallWorkbook(
    { Sheet1: { ...texts, E1: `=${formula}` } },
    { namedRanges: [{ name: "Amounts", sheet: "Sheet1", ref: "B1:B5" }] },
  );
  const { E1 = "" } = remarks(model);
  expect(expected ? E1 : E1 || "nothing").toContain(expected || "nothing");
});

test.each([
  [">2,5", ""], // one number everywhere
  [">1,250", "This formula takes 1,250 for 1250."],
  ["<1.250", "This formula takes 1.250 for 1,25."],
  ["<1250", ""],
  [">=31.12.2026", ""],
  [">B", ""],
  ["<>TRUE", ""],
  ["<>WAHR", "This formula takes WAHR for text."],
])("who writes 1.250,00 reads of %s: %s", (condition, expected) => {
  const tree = calculatedTree(`=COUNTIF(A1:A9,"${condition}")`);
  expect(misreadLimit(tree, spellingIn("de-DE"))).toBe(expected);
  expect(misreadLimit(tree, spellingIn("en-US"))).toBe("");
});

/** Down a column, and the same along a row. The total is the first formula. */
test.each<[string, (string | number)[], number[]]>([
  ["a new row above the total", ["Days", 5, 7, 500, "=SUM(#2:#3)*1.19"], [4]],
  ["behind a blank row", ["Days", 5, 7, "", 9, "", "=AVERAGE(#2:#3)"], [5]],
  ["which another formula reads", ["Days", 5, 7, 500, "=SUM(#2:#3)", "=#4/#5"], [4]],
  ["below a calculated end", ["Days", 5, 7, 9, "=SUM(#2:INDEX(#2:#3,2))"], [4]],
  ["which the total reads", ["Days", 900, 5, 7, "=#2-SUM(#3:#4)"], []],
  ["… behind its range", ["Days", 5, 7, 500, "=SUM(#2:#3)+#4"], []],
  ["above the range", [2024, 500, 5, 7, "=SUM(#3:#4)"], []],
  ["below the total", ["=SUM(#3:#4)", "Days", 5, 7, 500], []],
])("%s: %j leaves out %j", (_, line, leftOut) => {
  const total = line.findIndex((cell) => String(cell).startsWith("=")) + 1;
  for (const name of [
    (at: number) => `A${at}`,
    (at: number) => `${String.fromCharCode(64 + at)}1`,
  ]) {
    const cells = line.map((cell, at) => [
      name(at + 1),
      typeof cell === "string"
        ? cell.replace(/#(\d+)/g, (_, at: string) => name(Number(at)))
        : cell,
    ]);
    const expected = leftOut.map((at) => [name(at), `${name(total)} leaves this out.`]);
    if (leftOut.length > 0)
      expected.push([name(total), `This formula leaves out ${name(leftOut[0]!)}.`]);
    expect(remarks(smallWorkbook({ Sheet1: Object.fromEntries(cells) as TypedCells }))).toEqual(
      Object.fromEntries(expected),
    );
  }
});

test("a list ends at its first total, and at a balance", () => {
  const cells = {
    ...{ A1: 5, A2: 7, A3: "=SUM(A1:A2)", A4: 5, A5: "=SUM(A1:A2)*1.19", A6: "=AVERAGE(A1:A2)" },
    ...{ B1: 3, B2: 4, B3: "=B2+1", B4: 6, B5: "=SUM(B1:B2)" },
  };
  expect(remarks(smallWorkbook({ Sheet1: cells }))).toEqual({});
});

test("our own templates open without a remark", () => {
  for (const template of Object.values(templates)) expect(remarks(template)).toEqual({});
});

test("a formula that takes too long can be looked at", () => {
  const sums = Array.from({ length: 11 }, (_, row) => [`B${row + 1}`, `=SUM(D${row + 1}:M9999)`]);
  const cells = { ...(Object.fromEntries(sums) as TypedCells), B12: "7", C1: "=SUM(B1:B12)" };
  const values = new SheetValues(smallWorkbook({ Sheet1: cells }), 0, { editable: true });
  expect([values.text("C1"), remarkOn(values, "C1")]).toEqual(["Calculation paused", ""]);
});
