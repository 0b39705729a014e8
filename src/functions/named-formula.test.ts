import { expect, test } from "vitest";
import { namedFormula } from "./named-formula";

test.each([
  "=Sales!$A$1",
  "='Q1 24'!$A$1:$B$2*-2%^3",
  "=SUM(1,,2)+SUM(1,)+NOW()",
  '="a ""b""" & Sales!Total & Sales!#REF! & #N/A',
  "=true+Total",
  `=${"(".repeat(63)}1${")".repeat(63)}`,
])("%s is accepted as it is", (formula) => {
  expect(namedFormula(formula)).toBe(formula);
});

const fixed =
  "Cell references in named formulas require fully qualified absolute references, such as Sales!$A$1.";
const unsupported = "Unsupported named-formula syntax.";

test.each([
  ["Total", "Start a named constant or formula with =."],
  [5, "Start a named constant or formula with =."],
  ["=Sales!A1", fixed],
  ["=!$A$1", fixed],
  ["=A1", fixed],
  ["=R1C1", fixed],
  ["=$A$1", unsupported],
  ["=Sales!R1C1", unsupported],
  ["=Sales!$A$1:Sales!$B$2", unsupported],
  ["=Sales[Jan]", unsupported],
  ["=Sales!$B$2:$A$1", "Choose a range from its top-left to bottom-right cell."],
  ["=1e999", "Invalid named-formula number."],
  ["=1,2", "Unexpected named-formula text."],
  ["=(1", "Missing named-formula parenthesis."],
  ["=SUM(1", "Missing function parenthesis."],
  ["=SUM(1 2)", "Missing function parenthesis."],
  ["=1+", "Expected a named-formula value."],
  [`=${"(".repeat(64)}1${")".repeat(64)}`, "Named formula nesting exceeds 64 levels."],
  [`=1${"%".repeat(4_096)}`, "Named formula exceeds the token limit."],
  ["=FOO(1)", "Unsupported formula function: FOO"],
])("%s is refused", (formula, sentence) => {
  expect(() => namedFormula(formula)).toThrow(new Error(sentence));
});

test("relative references are accepted on demand", () => {
  expect(namedFormula("=Sales!A1+!B2", { allowRelative: true })).toBe("=Sales!A1+!B2");
  expect(() => namedFormula("=!$B$2:$A$1", { allowRelative: true })).toThrow("Choose a range");
});

test("names can be given their sheet", () => {
  const qualifyName = (name: string) => (name === "Total" ? "'Q1'!Total" : undefined);
  expect(namedFormula('=Total*2+Rest+S!Total&"Total"', { qualifyName })).toBe(
    "='Q1'!Total*2+Rest+S!Total&\"Total\"",
  );
  expect(() => namedFormula("=Total", { qualifyName: () => "[Book]x" })).toThrow("External");
});
