/*
 * Checks that sheet names beginning with a digit gain quotes, while texts, plain numbers and
 * quoted names stay unchanged.
 */
import { expect, test } from "vitest";
import { withQuotedSheets } from "./complete-binary";

test.each([
  ["1996!A1+SUM(1997!B1:B9)", "'1996'!A1+SUM('1997'!B1:B9)"],
  ["1996Q1!$A$1*1996", "'1996Q1'!$A$1*1996"],
  [`"1996!"&Data!A1&'My 1996'!A1`, `"1996!"&Data!A1&'My 1996'!A1`],
])("%s becomes %s", (formula, quoted) => {
  expect(withQuotedSheets(formula)).toBe(quoted);
});
