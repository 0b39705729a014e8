// Exports the same workbook in several formats and lets LibreOffice calculate them all: every
// formula gives what it gives in XLSX. The results that we store with it are taken away before.

import { writeSpreadsheetFormat } from "../../src/conversions/workbooks/spreadsheet-formats";
import type { ScalarValue } from "../../src/formula/types";
import { formulas, formulaWorkbook } from "./lib/formula-workbook";
import { convertedByLibreOffice } from "./lib/other-programs";
import { cellValues, recalculated } from "./lib/recalculated";

const texts = Object.values(formulas).flat();

for (const format of ["xls", "xlsb"]) {
  for (const date1904 of [false, true]) {
    const model = formulaWorkbook(texts, date1904);
    const expected = recalculated(model).get("Formulas")!;
    const file = writeSpreadsheetFormat(model, format);
    const values = cellValues(convertedByLibreOffice(file, format, "xlsx"), model).get("Formulas")!;
    let agreeing = 0;
    texts.forEach((text, row) => {
      const [one, other] = [values, expected].map((all) => all.get(`A${row + 1}`) ?? "");
      if (isSame(one!, other!)) agreeing++;
      else
        console.log(
          `${format}: =${text} is ${JSON.stringify(one)}, in XLSX ${JSON.stringify(other)}`,
        );
    });
    console.log(
      `${agreeing} of ${texts.length} formulas agree in ${format}${date1904 ? " with dates from 1904" : ""}.`,
    );
  }
}

function isSame(one: ScalarValue, other: ScalarValue): boolean {
  if (typeof one !== "number" || typeof other !== "number") return one === other;
  return Math.abs(one - other) <= 1e-12 * Math.max(1, Math.abs(other));
}
