// A workbook with every function goes to LibreOffice and back in several formats.
//
// There, each formula gives what it gives in XLSX, but for those that LibreOffice reads
// otherwise itself. Here, each formula of a file that LibreOffice wrote gives what it gave
// before, and where that is an error, LibreOffice's result stays.

import { createWorksheetEngine } from "../../src/calculation/worksheet-engine";
import { loadCodePages } from "../../src/conversions/workbooks/grid-library/spreadsheet-library";
import {
  readSpreadsheetFormat,
  writeSpreadsheetFormat,
} from "../../src/conversions/workbooks/spreadsheet-formats";
import type { FormulaValue } from "../../src/formula/types";
import { isWorksheetErrorText } from "../../src/formula/values/worksheet-errors";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { formulas, formulaWorkbook } from "./lib/formula-workbook";
import { convertedByLibreOffice } from "./lib/other-programs";
import { cellValues, recalculated, withoutResults } from "./lib/recalculated";

const texts = Object.values(formulas).flat();
await loadCodePages();

/** What LibreOffice makes of these formats, also where other programs wrote them. */
const otherReadings: Record<string, RegExp[]> = {
  xls: [
    /^GCD\(12\.7,18\.2\)/, // as the function of an add-in, it doesn't break numbers off
    /Data!D3\)$|^COUNTIF\(Data!D1:D10,"t\*"\)/, // TRUE is a number that looks like it
    /^ERROR\.TYPE\(#NUM!\)/,
  ],
  xlsb: [
    /\bTotal\b|\bPrices\b/, // defined names are errors
    /^\w+\([^()]*,\)$/, // a missing last argument is left out
    /^ISLOGICAL\(Data!D3\)/, // in XLSX, TRUE is a number that looks like it
    /^ERROR\.TYPE\(#NUM!\)/,
  ],
  ods: [
    /^(TYPE|ISLOGICAL)\(Data!D3\)/, // in XLSX, TRUE is a number that looks like it
    /^COUNTIF\(Data!C1:C10,"<>"\)/, // an empty text is the result of a formula
  ],
  xml: [
    /Data!D3\b|Data!D1:D10/, // cells with TRUE or FALSE are left out
    /^ISLOGICAL\(TRUE\)/,
    /^(?:CEILING|FLOOR)\(-/, // those of OpenDocument, which treat negative numbers otherwise
    /^"a"="A"/, // letter case counts
  ],
};

for (const [format, patterns] of Object.entries(otherReadings)) {
  // It counts all days of Excel 2003 XML from 1900.
  for (const date1904 of format === "xml" ? [false] : [false, true]) {
    const model = formulaWorkbook(texts, date1904);
    const expected = recalculated(model).get("Formulas")!;
    const file = writeSpreadsheetFormat(model, format);
    const values = cellValues(convertedByLibreOffice(file, format, "xlsx"), model).get("Formulas")!;
    compare(`in ${format}${date1904 ? " with dates from 1904" : ""}`, values, expected, patterns);
  }
}

type Values = ReadonlyMap<string, FormulaValue>;

for (const format of ["xls", "ods"]) {
  const model = formulaWorkbook(texts);
  const file = convertedByLibreOffice(withoutResults(writeWorkbook(model)), "xlsx", format);
  const copy = readSpreadsheetFormat(file, format).model as WorkbookModel;
  const theirs = anyError(recalculated(model).get("Formulas")!);
  const expected = [...anyError(resultsHere(model))].map(
    ([address, ours]) => [address, ours === "an error" ? theirs.get(address)! : ours] as const,
  );
  compare(`in ${format} of LibreOffice`, anyError(resultsHere(copy)), new Map(expected), [
    /^COUNTIF\(Data!C1:C10,"<>"\)/, // it writes no empty texts
  ]);
}

/** It has errors of its own, and stores most of them as "#VALUE!". */
function anyError(values: Values): Values {
  return new Map(
    [...values].map(([address, value]) => [
      address,
      isWorksheetErrorText(value) ? "an error" : value,
    ]),
  );
}

function resultsHere(model: WorkbookModel): Values {
  const engine = createWorksheetEngine(model, "Formulas");
  const { cells } = model.sheets.find(({ name }) => name === "Formulas")!;
  return new Map(
    Object.entries(cells).map(([address, { formula, value }]) => [
      address,
      formula ? engine.evaluate(formula, address) : value!,
    ]),
  );
}

function compare(where: string, values: Values, expected: Values, patterns: readonly RegExp[]) {
  let agreeing = 0;
  texts.forEach((text, row) => {
    const [one, other] = [values, expected].map((all) => all.get(`A${row + 1}`) ?? "");
    if (isSame(one!, other!)) agreeing++;
    else if (!patterns.some((pattern) => pattern.test(text))) {
      process.exitCode = 1;
      console.log(`=${text}: ${JSON.stringify(one)}, not ${JSON.stringify(other)}`);
    }
  });
  console.log(`${agreeing} of ${texts.length} formulas agree ${where}.`);
}

/** Some formats don't tell TRUE from 1 in results. */
function isSame(one: FormulaValue, other: FormulaValue): boolean {
  const isNumber = (value: FormulaValue) => typeof value === "number" || typeof value === "boolean";
  if (!isNumber(one) || !isNumber(other)) return String(one) === String(other);
  return Math.abs(Number(one) - Number(other)) <= 1e-12 * Math.max(1, Math.abs(Number(other)));
}
