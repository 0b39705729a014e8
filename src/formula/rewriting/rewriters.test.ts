/*
 * Runs the formula rewriters over one set of awkward texts, then over random ones. The awkward
 * texts must come out as they went in, because their only real references are fixed ones that the
 * chosen edits don't touch; a difference means that a name, string or heading was taken for a
 * reference. The random ones may fail, but only with a readable message.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import { convertTableToRange } from "../../workbook/edits/tables/convert-table";
import { normalizeFunctionPrefixes } from "../../functions/formula-policy";
import { formulaExpressionText } from "../formula-text";
import { checkedTree } from "../../functions/formula-policy";
import { namedFormula } from "../../functions/named-formula";
import { bindNamedFormulaWorksheet, translateNamedFormula } from "../names/named-references";
import { writeOoxmlFormula } from "./ooxml-formula";
import { a1ToR1c1, r1c1ToA1 } from "./r1c1";
import { relativeFormula } from "./relative-formula";
import { renameSheets } from "./rename-sheets";
import { rewriteWorksheetReferences } from "./worksheet-references";

/** Formulas in which nothing may be taken for a cell, a function or a table that is none. */
const oddTexts = [
  `="A1 ""IFS(A1)"" 'S'!A1 T[A1]"`,
  `='A1 ""!A1'!$A$1`,
  `='Bob''s (A1) IFS('!$A$1`,
  "=SUM!$A$1+IFS!$A$1+A1!$A$1+R1C1!$A$1", // sheets named like a function or a cell
  "=constructor!$A$1+__proto__!Total+toString",
  "=Été2!$A$1+ÉtéA1+A1é+été_A1+Ünï!Total", // accents don't end a name
  "=Ａ1+数A1+𝒳A1", // nor do other scripts
  '=T[A1]+T[Bob\'s]+T[say "A1"]+T[IFS(A1)]+T[@R1C1]+T[[A1]:[B1]]',
  "=A1.x+XFE1+R0C0+RC_x+\\A1+_A1+x.A1",
  "=#REF!+#N/A+1E5+1.5e-3",
  '=T[_xlfn.IFS(1)]&"_xlfn.IFS(1)"',
];

/**
 * No awkward text refers to the table Gone, and H9 lies outside it, so converting the table must
 * leave the formula alone.
 */
const workbook = (formula: string): WorkbookModel => ({
  kind: "workbook",
  sheets: [{ name: "S", cells: { H9: { formula } }, tables: [{ name: "Gone", ref: "A1:A2" }] }],
});

test.each(oddTexts)("every rewriter leaves %s unharmed", (formula) => {
  expect(relativeFormula(formula, "A1", "C7")).toBe(formula);
  // The way back starts from another cell on purpose. $A$1 passes through R1C1 unchanged, but an
  // A1 wrongly taken for a cell would become R[-4]C[-4] and return as F6.
  expect(r1c1ToA1(a1ToR1c1(formula, 4, 4), 9, 9)).toBe(formula);
  // The writer drops the "=", so it is put back for the comparison. Without a place, table
  // references stay as typed.
  expect(`=${writeOoxmlFormula(formula)}`).toBe(formula);
  expect(normalizeFunctionPrefixes(formula)).toBe(formula);
  expect(translateNamedFormula(formula, "C7")).toBe(formula);
  expect(bindNamedFormulaWorksheet(formula, "S")).toBe(formula);
  // Total occurs only as a name behind a sheet, so renaming a sheet of that name must find
  // nothing.
  expect(renameSheets(formula, new Map([["total", "Wrong"]]))).toBe(formula);
  // Rows 1 to 9 of the formula's own sheet go, so a bare A1 mistaken for a cell would turn into
  // #REF!.
  const firstRows = { sheet: "S", axis: "row", kind: "delete", at: 0, count: 9 } as const;
  expect(rewriteWorksheetReferences(formula, "S", firstRows)).toBe(formula);
  expect(rewriteWorksheetReferences(formula, "T", { sheet: "S", remove: true })).toBe(formula);
  expect(convertTableToRange(workbook(formula), 0, 0).sheets[0]!.cells.H9).toEqual({ formula });
});

// Compares the first printing with the second, not with the source, so printing may change the
// spelling once but must then be stable. Parentheses are left out of the comparison.
test.each(oddTexts)("%s is parsed and printed without a loss", (formula) => {
  const printed = formulaExpressionText(checkedTree(formula));
  expect(formulaExpressionText(checkedTree(printed)).replace(/[()]/g, "")).toBe(
    printed.replace(/[()]/g, ""),
  );
});

test("random text is refused with a sentence or printed as something that parses", () => {
  const piece = fc.constantFrom(
    ...["A1", "$b$2", "T[x]", "T[", "[@x]", "'S'!", "'", '"', "!", "SUM(", "(", ")", ",", "%", ":"],
    ...["+", "<=", "&", "#REF!", "1e9", ".5", " ", "é", "\\", "TRUE", "R[-1]C", "\ud83d", "_xlfn."],
  );
  // Accepts a sentence with a capital, a full stop and no "#", a message about unsupported or
  // external functions, or a bare #REF!. A TypeError from the engine, which has no full stop at
  // its end, doesn't match.
  const sentence = /^(?:[A-Z][^#]*\.|(?:Unsupported|External) formula functions?\b.*|#REF!)$/s;
  fc.assert(
    fc.property(fc.array(piece, { minLength: 1, maxLength: 12 }), (pieces) => {
      const formula = `=${pieces.join("")}`;
      const operations: (() => unknown)[] = [
        () => checkedTree(formulaExpressionText(checkedTree(formula))),
        () => namedFormula(formula, { allowRelative: true }),
        () => translateNamedFormula(formula, "C7"),
        () => relativeFormula(formula, "C7", "A1"),
        () => r1c1ToA1(a1ToR1c1(formula, 4, 4), 0, 0),
        () => writeOoxmlFormula(formula),
      ];
      // Each operation has its own try, so a refusal by one doesn't skip the others. Success is
      // fine too: the first operation parses its own output again, so it can't print something
      // unreadable unnoticed.
      for (const operation of operations)
        try {
          operation();
        } catch (failure) {
          expect((failure as Error).message).toMatch(sentence);
        }
    }),
    { numRuns: 1_000 },
  );
});
