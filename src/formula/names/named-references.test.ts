import { expect, test } from "vitest";
import {
  bindNamedFormulaWorksheet,
  hasWorksheetRelativeNameReferences,
  namedCellReference,
  namedCellReferences,
  translateNamedFormula,
} from "./named-references";

test("a reference remembers how it was written", () => {
  expect(namedCellReference("'Q1 ''24'!$A1:B$2+1")).toEqual({
    length: 17,
    qualifier: "'Q1 ''24'!",
    first: { row: 0, col: 0, lockColumn: true, lockRow: false },
    last: { row: 1, col: 1, lockColumn: false, lockRow: true },
    relative: true,
  });
  expect(namedCellReference("!$A$1:!$B$2")).toMatchObject({
    relative: false,
    worksheetRelative: true,
    lastWorksheetRelative: true,
  });
});

test.each(["A1", "Sales!A1:!B2", "Sales!XFE1", "Sales!A1(", "Sales!Total"])(
  "%s is no reference of a name",
  (text) => expect(namedCellReference(text)).toBeUndefined(),
);

test.each(["Sales!$XFE$1", "!XFE1", "Sales!A0:B1"])("%s lies outside the grid", (text) => {
  expect(() => namedCellReference(text)).toThrow("Invalid named-formula cell reference.");
});

test("references are found outside texts, names and sheet names", () => {
  const formula = `="S!A1"&S!A1+x.S!A1+'a !A1 b'!Total+T[S!A1]+'S 2'!B2+!C3`;
  const found = namedCellReferences(formula).map(({ start, length }) =>
    formula.slice(start, start + length),
  );
  expect(found).toEqual(["S!A1", "x.S!A1", "'S 2'!B2", "!C3"]);
  expect(hasWorksheetRelativeNameReferences(formula)).toBe(true);
  expect(hasWorksheetRelativeNameReferences("='a !A1 b'!Total")).toBe(false);
});

test("relative references are stored as seen from A1, around the edges of the grid", () => {
  const stored = translateNamedFormula("=Sheet1!A1+Sheet1!$a$07", "B2", { store: true });
  expect(stored).toBe("=Sheet1!XFD1048576+Sheet1!$A$7");
  expect(translateNamedFormula(stored, "C3")).toBe("=Sheet1!B2+Sheet1!$A$7");
  expect(translateNamedFormula(stored, "A1")).toBe("=Sheet1!XFD1048576+Sheet1!$A$7");
  expect(translateNamedFormula("=!A1:!B2", "B1")).toBe("=!B1:!C2");
  expect(translateNamedFormula("=S!$a$1", undefined)).toBe("=S!$a$1");
  expect(() => translateNamedFormula(stored, undefined)).toThrow(
    "A relative name requires the current formula cell.",
  );
});

test("a bare qualifier is bound to the sheet that uses the name", () => {
  expect(bindNamedFormulaWorksheet("=!A1:!$b2+Sheet2!B1", "Bob's")).toBe(
    "='Bob''s'!A1:$B2+Sheet2!B1",
  );
  expect(() => bindNamedFormulaWorksheet("=!A1", "")).toThrow("#REF!");
});
