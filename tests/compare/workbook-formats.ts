// Exports a workbook with every function in several formats and lets LibreOffice calculate all
// of them anew: each formula gives what it gives in XLSX, but for those that LibreOffice reads
// otherwise itself.

import { writeSpreadsheetFormat } from "../../src/conversions/workbooks/spreadsheet-formats";
import type { ScalarValue } from "../../src/formula/types";
import { formulas, formulaWorkbook } from "./lib/formula-workbook";
import { convertedByLibreOffice } from "./lib/other-programs";
import { cellValues, recalculated } from "./lib/recalculated";

const texts = Object.values(formulas).flat();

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
    /^ERROR\.TYPE\(#NUM!\)/,
  ],
};

for (const [format, patterns] of Object.entries(otherReadings)) {
  for (const date1904 of [false, true]) {
    const model = formulaWorkbook(texts, date1904);
    const expected = recalculated(model).get("Formulas")!;
    const file = writeSpreadsheetFormat(model, format);
    const values = cellValues(convertedByLibreOffice(file, format, "xlsx"), model).get("Formulas")!;
    let agreeing = 0;
    texts.forEach((text, row) => {
      const [one, other] = [values, expected].map((all) => all.get(`A${row + 1}`) ?? "");
      if (isSame(one!, other!)) agreeing++;
      else if (!patterns.some((pattern) => pattern.test(text))) {
        process.exitCode = 1;
        console.log(`=${text}: ${JSON.stringify(one)}, in XLSX ${JSON.stringify(other)}`);
      }
    });
    const dates = date1904 ? " with dates from 1904" : "";
    console.log(`${agreeing} of ${texts.length} formulas agree in ${format}${dates}.`);
  }
}

/** Some formats don't tell TRUE from 1 in results. */
function isSame(one: ScalarValue, other: ScalarValue): boolean {
  if (typeof one === "string" || typeof other === "string") return one === other;
  return Math.abs(Number(one) - Number(other)) <= 1e-12 * Math.max(1, Math.abs(Number(other)));
}
