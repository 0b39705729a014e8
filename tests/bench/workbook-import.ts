// Opening a workbook of 50 sheets × 2,000 cells with 1,000 styles, and saving it with one
// cell changed, compared with openpyxl, which neither calculates nor checks anything.

import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import { inPython } from "../compare/lib/other-programs";
import { milliseconds, printFigure } from "./lib/figures";

const { file, printed } = inPython(`
import io, json, openpyxl, time, xlsxwriter
book = xlsxwriter.Workbook(path, {"default_format_properties": {"font_name": "Arial"}})
styles = [book.add_format({"bold": at % 2, "bg_color": "#%06x" % (at * 997)}) for at in range(1000)]
for sheet in (book.add_worksheet() for _ in range(50)):
    for cell in range(2000):
        is_styled = cell % 100 == 0
        style = styles[(sheet.index * 20 + cell // 100) % 1000] if is_styled else None
        sheet.write_number(cell // 10, cell % 10, cell % 97, style)
book.close()
opened, saved = [], []
for _ in range(5):
    start = time.perf_counter()
    with open(path, "rb") as file: book = openpyxl.load_workbook(file)
    opened.append(time.perf_counter() - start)
    book.active["B7"] = 12345
    book.save(io.BytesIO())
    saved.append(time.perf_counter() - start)
print(json.dumps([sorted(times)[2] * 1000 for times in (opened, saved)]))
`);
const [opened, saved] = JSON.parse(printed) as [number, number];

function openAndSave(): Uint8Array {
  const { model, reason } = importWorkbook(file);
  if (reason) throw new Error(reason);
  const [first, ...others] = model.sheets;
  const cells = { ...first!.cells, B7: { value: 12345 } };
  return writeImportedWorkbook(file, model, {
    ...model,
    sheets: [{ ...first!, cells }, ...others],
  });
}

printFigure("opening 50 × 2,000 cells with 1,000 styles", {
  time: milliseconds(importWorkbook, () => file, 5),
  comparison: opened,
  mark: 1,
});
printFigure("opening it, changing a cell and saving it", {
  time: milliseconds(openAndSave, () => undefined, 5),
  comparison: saved,
  mark: 1,
});
