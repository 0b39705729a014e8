import { expect, test } from "vitest";
import { zezavavFormulaNames } from "./families";
import { normalizeFunctionPrefixes, safeZezavavFormula } from "./formula-policy";

test("formulas may call every function but those for macros alone", () => {
  expect(zezavavFormulaNames.slice(0, 3)).toEqual(["ABS", "ADDRESS", "AND"]);
  expect(zezavavFormulaNames).not.toContain("RAND");
});

test.each([
  ["=SUM(A1:A3)", "SUM(A1:A3)"],
  ["==", "="], // one sign only
  ["='Bob''s'!A1", "'Bob''s'!A1"],
  ['="http://example.org [1]"', '"http://example.org [1]"'], // a link in a text leads nowhere
  ["=Table1[Amount]", "Table1[Amount]"],
  ["=SUM(Table1[Bob's (net)])", "SUM(Table1[Bob's (net)])"],
  ['=COUNTA("")', 'COUNTA("")'],
  ["=MEDIAN()", "MEDIAN()"],
  ["=_xlfn.CONCAT(A1,B1)", "_xlfn.CONCAT(A1,B1)"],
  ["=Table1[Amount]+SUM(1)", "Table1[Amount]+SUM(1)"],
])("%s passes", (formula, text) => {
  expect(safeZezavavFormula(formula)).toBe(text);
});

const outside = "External references and links are not allowed in formulas.";
const unclosed = "Unclosed formula string or worksheet name.";

test.each([
  ["=", "Invalid formula text."],
  ['="a\tb"', "Invalid formula text."],
  ["=[Book1]Sheet1!A1", outside],
  ["=A1|B1", outside],
  ["=\\\\server", outside],
  ["='Q1:Q2'!A1", outside],
  ["='a/b", outside], // found before the missing quote
  ["=Table1[Amount] Table2[Amount]", outside],
  ["=Table1[Amount]Sheet1!A1", outside],
  ['="abc', unclosed],
  ["='abc", unclosed],
  ["=HYPERLINK(1)", "External formula functions are not allowed: HYPERLINK"],
  ["=_xlfn.WEBSERVICE(1)", "External formula functions are not allowed: _xlfn.WEBSERVICE"],
  ["=FOO (1)", "Unsupported formula function: FOO"],
  ["=éSUM(1)", "Unsupported formula function: éSUM"],
  ["=Table1[Amount](1)", "Unsupported formula function: TamwickTableReference"],
  ["=sum()", "SUM requires at least one argument."],
  ["=Table1[A]+SUM( )", "SUM requires at least one argument."], // seen past the reference
])("%s is refused", (formula, sentence) => {
  expect(() => safeZezavavFormula(formula)).toThrow(new Error(sentence));
});

test("a formula has up to 8,192 characters after its =", () => {
  expect(safeZezavavFormula(`=${"A".repeat(8_192)}`)).toHaveLength(8_192);
  expect(() => safeZezavavFormula(`=${"A".repeat(8_193)}`)).toThrow("Invalid formula text.");
});

test.each([
  ["=_xlfn.concat(A1)", "=concat(A1)"],
  ['="_xlfn.CONCAT("&_XLFN.IFS (1,2)', '="_xlfn.CONCAT("&IFS (1,2)'],
  ["=_xlfn.FOO(1)+_xlfn.CONCAT", "=_xlfn.FOO(1)+_xlfn.CONCAT"],
  ["=T[_xlfn.CONCAT(x)]", "=T[_xlfn.CONCAT(x)]"],
])("without prefixes, %s is %s", (formula, text) => {
  expect(normalizeFunctionPrefixes(formula)).toBe(text);
});
