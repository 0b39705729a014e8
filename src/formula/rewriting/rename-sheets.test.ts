/*
 * Checks that renameSheets changes sheet names before a "!" and leaves strings, longer names and
 * unclosed quotes alone.
 */
import { expect, test } from "vitest";
import { renameSheets } from "./rename-sheets";

/**
 * Both renames happen in one pass, so 'Müll 1' becomes 'Data' and isn't renamed again to Bob's.
 */
const renames = new Map([
  ["data", "Bob's"],
  ["müll 1", "Data"], // takes the name that the other one gives up
]);

test.each([
  ["=Data!A1+DATA!Rate+'data'!$B$2:C3", "='Bob''s'!A1+'Bob''s'!Rate+'Bob''s'!$B$2:C3"],
  ["='Müll 1'!A1-Data!A1", "='Data'!A1-'Bob''s'!A1"],
  ["=SUM(Data!A:A,Data!1:1)", "=SUM('Bob''s'!A:A,'Bob''s'!1:1)"],
  ['="Data!A1"&Data&Data2!A1&xData!A1&T[Data!]', '="Data!A1"&Data&Data2!A1&xData!A1&T[Data!]'],
  ["=!A1+'Data", "=!A1+'Data"],
])("%s becomes %s", (formula, renamed) => {
  expect(renameSheets(formula, renames)).toBe(renamed);
});
