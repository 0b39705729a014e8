import { expect, test } from "vitest";
import { spellingIn } from "../../../workbook/formats/local-spelling";
import { isUnclearText, withClearDates } from "./written-texts";

test.each([
  ["de-DE", ["1,789", "0,999", "2.500", "7,125%", "1,250 €", "1/2/2026", "13/2/2026", "10.2025"]],
  ["en-GB", ["1/2/2026", "13/2/2026 8:30"]],
])("in %s, a macro may mean something else than its user with %j", (language, texts) => {
  expect(texts.filter((text) => !isUnclearText(text, spellingIn(language)))).toEqual([]);
});

test.each([
  ["de-DE", ["1.5", "12,50", "1.250,00", "1250", "2026-02-01", "01.02.2026"]],
  ["en-GB", ["1,250", "2026-02-01"]],
  ["en-US", ["1,250", "1/2/2026"]],
])("in %s, all mean the same with %j", (language, texts) => {
  expect(texts.filter((text) => isUnclearText(text, spellingIn(language)))).toEqual([]);
});

test.each([
  ['=COUNTIF(A2:A8,">=5/6/2026")', '=COUNTIF(A2:A8,">=2026-05-06")'],
  ['=SUMIFS(B:B,A:A,"5/6/2026 8:30")', '=SUMIFS(B:B,A:A,"2026-05-06 8:30")'],
  ['=YEAR(DATEVALUE("5/6/2026"))', '=YEAR(DATEVALUE("2026-05-06"))'],
  ['=COUNTIF(A2:A8,"12/31/2026")', '=COUNTIF(A2:A8,"12/31/2026")'],
  ['=IF(A1="5/6/2026","1/2/2026","""5/6/2026")', '=IF(A1="5/6/2026","1/2/2026","""5/6/2026")'],
])("the dates in %s are those that the macro means", (formula, clear) => {
  expect(withClearDates(formula)).toBe(clear);
});
