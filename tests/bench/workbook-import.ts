// Opening a workbook of 50 sheets × 2,000 cells with 1,000 styles, compared with openpyxl,
// which only reads it: here it is also calculated and checked.

import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { inPython } from "../compare/lib/other-programs";
import { milliseconds, printFigure } from "./lib/figures";

const { file, printed } = inPython(`
import openpyxl, time, xlsxwriter
book = xlsxwriter.Workbook(path, {"default_format_properties": {"font_name": "Arial"}})
styles = [book.add_format({"bold": at % 2, "bg_color": "#%06x" % (at * 997)}) for at in range(1000)]
for sheet in (book.add_worksheet() for _ in range(50)):
    for cell in range(2000):
        is_styled = cell % 100 == 0
        style = styles[(sheet.index * 20 + cell // 100) % 1000] if is_styled else None
        sheet.write_number(cell // 10, cell % 10, cell % 97, style)
book.close()
times = []
for _ in range(5):
    start = time.perf_counter()
    with open(path, "rb") as file: openpyxl.load_workbook(file)
    times.append(time.perf_counter() - start)
print(min(times) * 1000)
`);

const { reason } = importWorkbook(file);
if (reason) throw new Error(reason);
printFigure("50 × 2,000 cells with 1,000 styles", {
  time: milliseconds(importWorkbook, () => file, 5),
  comparison: Number(printed),
  mark: 1,
});
