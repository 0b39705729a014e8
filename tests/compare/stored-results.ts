// Opens workbooks that XlsxWriter wrote and LibreOffice calculated: several worksheets,
// names, a balance, newer functions, both date systems. Every formula gives what is stored.

import { createWorksheetEngine } from "../../src/calculation/worksheet-engine";
import type { FormulaValue } from "../../src/formula/types";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { convertedByLibreOffice, inPython } from "./lib/other-programs";
import { withoutResults } from "./lib/recalculated";

const summary = [
  "SUM(Amounts)*Rate",
  '_xlfn.TEXTJOIN(", ",TRUE,Sales!A1:A5)',
  '_xlfn.IFS(Rate>1000,"a",Rate>0,"b")',
  'SUMIFS(Sales!D1:D60,Sales!A1:A60,"n*",Sales!C1:C60,">="&DATE(2024,1,1))',
  'TEXT(Sales!C5,"d mmm yyyy")',
  'YEAR(Sales!C60)&"-"&MONTH(Sales!C60)',
  'VLOOKUP("east",Sales!A1:D60,4,FALSE)',
  "INDEX(Sales!D1:D60,MATCH(MAX(Sales!B1:B60),Sales!B1:B60,0))",
  "_xlfn.STDEV.S(Amounts)",
  "_xlfn.RANK.EQ(Rate,Amounts)",
  "PMT(0.05/12,360,-Rate*1000)",
  "SUMPRODUCT(Sales!B1:B60,Sales!D1:D60)",
  'COUNTIF(Sales!C1:C60,"<"&Sales!C30)',
  "DATE(2024,2,30)-Sales!C1",
  '_xlfn.SWITCH(Sales!A2,"north",1,"south",2)',
];

const script = (from1904: boolean) => `
import datetime, xlsxwriter
book = xlsxwriter.Workbook(path, {"date_1904": ${from1904 ? "True" : "False"}, "default_date_format": "yyyy-mm-dd"})
sales = book.add_worksheet("Sales"); summary = book.add_worksheet("Bob's summary")
for row in range(60):
  sales.write_row(row, 0, [["north", "south", "east"][row % 3], (row * 37 % 201) / 2])
  sales.write_datetime(row, 2, datetime.datetime(2023, 1, 1) + datetime.timedelta(days=row * 17))
  sales.write_formula(row, 3, f"=ROUND(B{row + 1}*1.19,2)")
  sales.write_formula(row, 4, f'=IF(A{row + 1}="north",D{row + 1},0)' + (f"+E{row}" if row else ""))
book.define_name("Rate", "=Sales!$B$3"); book.define_name("Amounts", "=Sales!$B$1:$B$60")
for row, formula in enumerate(${JSON.stringify(summary)}): summary.write_formula(row, 0, "=" + formula)
book.close()`;

function isSame(ours: FormulaValue, stored: unknown): boolean {
  if (typeof ours !== "number") return String(ours) === String(stored);
  return Math.abs(ours - Number(stored)) <= 1e-9 * Math.max(1, Math.abs(ours));
}

for (const from1904 of [false, true]) {
  const written = withoutResults(inPython(script(from1904), undefined, "xlsx").file);
  const { model } = importWorkbook(convertedByLibreOffice(written, "xlsx", "xlsx"));
  let formulas = 0;
  let agreeing = 0;
  for (const { name, cells } of model.sheets) {
    const engine = createWorksheetEngine(model, name);
    for (const [address, { formula, value }] of Object.entries(cells)) {
      if (!formula) continue;
      formulas++;
      const ours = engine.evaluate(formula, address);
      if (isSame(ours, value)) agreeing++;
      else console.log(`${name} ${address} ${formula}: ${JSON.stringify(ours)}, stored ${value}`);
    }
  }
  if (agreeing < formulas || formulas === 0) process.exitCode = 1;
  const days = from1904 ? "days from 1904" : "days from 1900";
  console.log(`${agreeing} of ${formulas} formulas give the stored result, ${days}.`);
}
