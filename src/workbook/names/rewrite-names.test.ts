/*
 * Tests rewriteNameFormula with one name, Rate, defined twice: once for the whole workbook and
 * once for worksheet Two, so that each row shows which definition a use resolves to.
 */
import { expect, test } from "vitest";
import type { WorkbookName } from "../model/workbook-name";
import { rewriteNameFormula } from "./rewrite-names";

const rate: WorkbookName = { name: "Rate", sheet: "One", formula: "=0.19" };
/**
 * A separate object under the same name. The map below is keyed by the object, so uses that
 * resolve to this one find no change and stay.
 */
const local: WorkbookName = { ...rate, scope: "Two" };
const changes = new Map([[rate, "Interest"]]);

test.each([
  ["=A1*rate+One!Rate", "One", "=A1*Interest+One!Interest"],
  ["=Rate+'Two'!Rate", "One", "=Interest+'Two'!Rate"], // the second one is Two's own
  ["=Rate+One!Rate", "Two", "=Rate+One!Interest"],
  ["=Rate*2", "", "=Interest*2"], // in the formula of a name
  ['=RATE (1,2,3)&"Rate"&T[Rate]&Rate2&$A$1', "One", '=RATE (1,2,3)&"Rate"&T[Rate]&Rate2&$A$1'],
])("%s on worksheet %j becomes %s", (formula, sheet, rewritten) => {
  expect(rewriteNameFormula({ namedRanges: [rate, local] }, formula, sheet, changes)).toBe(
    rewritten,
  );
});
