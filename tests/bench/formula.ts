// Checking, parsing and rewriting formula text, each beside the time it may take.

import { safeZezavavFormula } from "../../src/functions/formula-policy";
import { formulaExpressionText } from "../../src/formula/formula-text";
import { checkedTree } from "../../src/functions/formula-policy";
import { namedFormula } from "../../src/functions/named-formula";
import { translateNamedFormula } from "../../src/formula/names/named-references";
import { writeOoxmlFormula } from "../../src/formula/rewriting/ooxml-formula";
import { a1ToR1c1, r1c1ToA1 } from "../../src/formula/rewriting/r1c1";
import { relativeFormula } from "../../src/formula/rewriting/relative-formula";
import { bestTime, printFigure, printTime } from "./lib/figures";

/**
 * Every row has its own references, so no two formulas are the same text: the first reads B1, D1
 * and C1, the last B100000, D100000 and C100000.
 */
const short = Array.from(
  { length: 100_000 },
  (_, row) => `=IF(B${row + 1}="","",ROUND(D${row + 1}+Sales[@Jan]-C${row + 1},2))`,
);

printTime("100,000 short formulas through policy and parser", 1_000, () => {
  for (const formula of short) checkedTree(formula);
});
printTime("the same moved to another cell", 1_000, () => {
  for (const formula of short) relativeFormula(formula, "A1", "B9");
});
printTime("the same written for a file", 1_000, () => {
  for (const formula of short) writeOoxmlFormula(formula);
});

/**
 * Each operation gets the whole formula and may throw; the results are dropped, as only the time
 * matters. An operation added here is tried with every hostile piece.
 */
const operations: ((formula: string) => unknown)[] = [
  safeZezavavFormula,
  (formula) => formulaExpressionText(checkedTree(formula)),
  (formula) => relativeFormula(formula, "A1", "B9"),
  (formula) => r1c1ToA1(a1ToR1c1(formula, 0, 0), 1, 1),
  (formula) => translateNamedFormula(formula, "B9"),
  (formula) => namedFormula(formula, { allowRelative: true }),
  writeOoxmlFormula,
];

// Each is repeated up to the longest formula.
const hostile = [
  "a",
  "é",
  "(",
  '"',
  "'",
  "[",
  "!",
  "-",
  " ",
  "\\",
  "a!",
  "'a",
  "a[",
  "[[a]",
  "SUM(",
];

function slowest() {
  const times = hostile.flatMap((piece) => {
    // The pieces have 1, 2 or 4 characters, which all divide 8,192, so each formula has exactly
    // that many behind its equals sign: "SUM(" is repeated 2,048 times. A piece of 3 would give
    // only 8,190.
    const formula = `=${piece.repeat(8_192 / piece.length)}`;
    return operations.map((operation) => ({
      piece,
      time: bestTime(() => {
        // The error is caught inside the timed function, so a refusal is timed like a success and
        // does not end the series.
        try {
          operation(formula);
        } catch {
          // Most are refused; what counts is how soon.
        }
      }),
    }));
  });
  // All 15 pieces with all 7 operations give 105 times, and only the longest is kept; of two equal
  // ones, the earlier.
  return times.reduce((worst, next) => (next.time > worst.time ? next : worst));
}

const { piece, time } = slowest();
// The piece is printed as JSON so that a blank, a quotation mark or a backslash can be recognized
// in the output.
printFigure(`the slowest of all 8,192 hostile characters, ${JSON.stringify(piece)}`, {
  time,
  comparison: 5,
  mark: 1,
});
