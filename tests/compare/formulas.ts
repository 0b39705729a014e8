// Calculates several hundred formulas of every family with the application and with
// LibreOffice. They agree, except where the list at the end says why not.

import { smallWorkbook } from "../../src/calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../src/calculation/worksheet-engine";
import type { FormulaValue } from "../../src/formula/types";
import { isWorksheetErrorText } from "../../src/formula/values/worksheet-errors";
import { each, formulas, formulaWorkbook } from "./lib/formula-workbook";
import { oddCalls, oddCells } from "./lib/function-calls";
import { recalculated } from "./lib/recalculated";

/** Formulas that we calculate otherwise on purpose, by the reason. */
const ownWays: Record<string, string[]> = {
  "values of different kinds are never equal": ["1=TRUE", '"a"<TRUE'],
  "a text is the number that it spells, and an empty one is 0": [
    ...['"0x10"+1', '""+1', '"5%"+1', 'GCD("0x10",4)', 'NPV(0.1,"5")'],
    ...['LARGE(Data!A1:A10,"2")', 'SMALL(Data!A1:A10,"2")'],
  ],
  "TRUE is no number": ["GCD(TRUE,4)", "VALUE(TRUE)", 'TEXT(TRUE,"0")', "NPV(0.1,Data!D1:D6)"],
  "LARGE rounds a place up, as SMALL rounds it down": ["LARGE(Data!A1:A10,1.5)"],
  "in lookups, ~ stands for itself before an ordinary letter": [
    ...each("MATCH(#,Data!F1:F10,0)", '"~cherry"', '"~c*"'),
    'VLOOKUP("~cherry",Data!F1:F10,1,FALSE)',
  ],
  "in SEARCH, a ~ at the end stands for nothing": ['SEARCH("a~","Banana~")'],
  "nothing is calculated for each cell of a range, and a wrong sum would go unnoticed": [
    ...['SUMPRODUCT((Data!C1:C10="fig")*1)', "SUMPRODUCT(Data!A1:A10*Data!B1:B10)"],
    ...["SUMPRODUCT(--ISNUMBER(Data!D1:D10))", "AND(Data!B1:B10>0)"],
    "MAX(IF(Data!B1:B10>5,Data!A1:A10))",
  ],
  "a range where one value belongs is an error, which IFERROR must not hide": [
    "IFERROR(Data!A1:A2,0)",
  ],
  "a range has a type too, but no number": ["TYPE(Data!A1:A2)", "N(Data!A1:A3)"],
  "a text that says nothing is passed over or means no": [
    ...['AND(TRUE,"x")', 'TEXTJOIN(",","yes","a","")'],
  ],
  "a division by zero": ["FLOOR(5,0)"],
  "zero to the power of zero has no value": ["POWER(0,0)"],
  "a period may be broken off": ["IPMT(0.1,3.5,3,1000)", "CUMIPMT(0.01,24,1000,1.2,1.8,0)"],
  "nothing is left of money at a rate of -100 %": ["PMT(-1,10,1000)"],
  "IRR has one error for whatever stands among its payments": ["IRR(Data!G1:G3)"],
  "the calendar has a 29 February 1900, as in most workbooks": ["DATE(1900,2,29)", "DAY(60)"],
  "years below 1900 count from there": ["DATE(1899,12,31)"],
  "dates in texts are written as 2024-05-06, and days roll over": [
    ...['YEAR("5/6/2024")', 'MONTH("2024-02-30")'],
  ],
  "a negative size extends up or to the left": [
    ...["OFFSET(Data!C3,0,0,-2,1)", "ROWS(OFFSET(Data!C3,0,0,-2,1))"],
  ],
  "a single value has the size of one cell": ["ROWS(5)"],
  "an empty sheet name stands for the sheet that uses the address": ['ADDRESS(1,1,1,TRUE,"")'],
  "letter case is alike in every country": ['LOWER("İSTANBUL")', 'SEARCH("ß","SS")'],
  "lengths count as files do, where an emoji is two characters": ['LEN("😀")'],
  "exponents have at least two digits, not three": ["1E+20&1"],
};
formulas.ownWays = Object.values(ownWays).flat();

/** The same for formulas that are made from patterns. */
const deliberate: [pattern: RegExp, reason: string][] = [
  [
    /^=(SUM|AVERAGE|COUNT|MIN|PRODUCT|MEDIAN|STDEV.*|VAR.*)\(.*Data!D1:D10/,
    "TRUE in a cell is no number",
  ],
  [/^=COUNTIF\(.*,(TRUE|"t\*")\)/, "TRUE is neither a 1 nor a text"],
  [/^=COUNTIF\(.*,(10|6)\)/, "a number counts texts that read as it"],
  [/^=COUNTIF\(.*,"<>"\)/, "a cell that holds the empty text is not blank"],
  [/^=RANK\.EQ\(6,/, "a number that is not in the list has no rank"],
  [/^=SYD\(.*,6\)/, "there is no sixth of five years"],
  [
    /^=(ISNUMBER|ISLOGICAL|TYPE|LEN|UPPER|LOWER|PROPER|TRIM|CLEAN)\((TRUE|Data!D3)\)/,
    "TRUE is no number",
  ],
  [/&TRUE$|"z"<TRUE|^=CONCAT\(.*TRUE/, "TRUE is no 1 beside texts"],
  [/^=TYPE\(Data!G5\)/, "a formula has the type of its value"],
  [/^=POWER\(0,-/, "a division by zero"],
  [/^=UPPER\("ÄÖß"\)/, "ß stays, because its capital is rarely in a font"],
  [/^=(FIND|SEARCH)\("",/, "an empty text is found anywhere"],
  [/^=TEXT\((0|-0\.5),"(yyyy|d mmmm|hh|\[h)/, "the calendar begins with day 1"],
  [/^=(YEAR|MONTH|DAY)\(-1\)/, "the calendar begins with day 1"],
  [/^=YEAR\(2958465\)/, "the calendar ends with the year 9999"],
  [/^=ADDRESS\(.*"Data"\)/, "the address is one that formulas can read"],
];

function isDeliberate(formula: string): boolean {
  const isListed = formulas.ownWays!.includes(formula.slice(1));
  return isListed || deliberate.some(([pattern]) => pattern.test(formula));
}

const isOwnError = new Set<FormulaValue>(["#NUM!", "#REF!", "#N/A"]);

/** LibreOffice stores errors of its own, such as a wrong argument, as "#VALUE!". */
function isSame(ours: FormulaValue, theirs: FormulaValue): boolean {
  if (theirs === "#VALUE!" && isOwnError.has(ours)) return true;
  if (typeof ours !== "number" || typeof theirs !== "number") return ours === theirs;
  return Math.abs(ours - theirs) <= 1e-9 * Math.max(1, Math.abs(theirs));
}

/** Prints the formulas that LibreOffice calculates otherwise. */
function compare(claim: string, texts: string[], date1904: boolean): void {
  const places = texts.map((text, row) => ({ address: `A${row + 1}`, formula: `=${text}` }));
  const model = formulaWorkbook(texts, date1904);
  const expected = recalculated(model).get("Formulas")!;
  const engine = createWorksheetEngine(model, "Formulas");
  let agreeing = 0;
  for (const { address, formula } of places) {
    const ours = engine.evaluate(formula, address);
    const theirs = expected.get(address) ?? "";
    if (isSame(ours, theirs)) agreeing++;
    else if (!isDeliberate(formula)) {
      process.exitCode = 1;
      console.log(`${formula}: ${JSON.stringify(ours)}, LibreOffice ${JSON.stringify(theirs)}`);
    }
  }
  console.log(`${agreeing} of ${places.length} ${claim} agree.`);
}

const all = Object.values(formulas).flat();
compare("formulas", all, false);
compare(
  "formulas with dates from 1904",
  all.filter((text) => /DATE|YEAR|TEXT|NOW/.test(text)),
  true,
);

/** Calls with odd arguments that give another value on purpose. */
const deliberateCalls: [pattern: RegExp, reason: string][] = [
  [/TRUE|Odd!(E1|D1:D4|D2)/, "TRUE is no number"],
  [
    /^(DATE|YEAR|MONTH|DAY)\(/,
    "the calendar begins with day 1, and years below 1900 count from there",
  ],
  [/^CONCATENATE\(/, "a range is joined as a whole"],
  [/^(ISNA|ISERR|ISERROR)\(Odd!B1:B3\)/, "of a range, any error tells"],
  [/^ISNUMBER\(IFERROR\(/, "several values are no number"],
  [/^LCM\(.*Odd!Z9/, "a blank cell is passed over"],
  [/^TYPE\(Odd!E3\)/, "a formula has the type of its value"],
  [/^TEXT\(2\.5,(Odd!Z9)?\)/, "a blank format is 0"],
  [/^ERROR\.TYPE\(Nowhere/, "a worksheet that isn't there is a reference that isn't"],
  [/^PPMT\(Odd!F1/, "the smallest part of a payment counts"],
];

/**
 * Puts everything into every argument. Other programs calculate some of these calls for each
 * cell of a range, or with the cell of the same row; ours is one of their answers or an error.
 */
function compareOddCalls(): void {
  const typed = oddCalls.map((call, row) => [`A${row + 1}`, `=${call}`] as const);
  const model = smallWorkbook({ Calls: Object.fromEntries(typed), Odd: oddCells });
  const answers = [false, true].map((forEachCell) =>
    recalculated(model, { forEachCell }).get("Calls")!,
  );
  const engine = createWorksheetEngine(model, "Calls");
  let different = 0;
  for (const [address, formula] of typed) {
    engine.calculationBudget.reset();
    const { value, error } = engine.evaluateResult(formula, address);
    const theirs = answers.map((values) => values.get(address) ?? "");
    const isExplained = deliberateCalls.some(([pattern]) => pattern.test(formula.slice(1)));
    if (error || isExplained || theirs.some((other) => isSame(value, other))) continue;
    if (theirs.every(isWorksheetErrorText)) continue; // what they refuse, we may know
    different++;
    console.log(`${formula}: ${JSON.stringify(value)}, LibreOffice ${JSON.stringify(theirs)}`);
  }
  if (different > 0) process.exitCode = 1;
  console.log(`${typed.length} calls with odd arguments: ${different} give a wrong value.`);
}

compareOddCalls();
