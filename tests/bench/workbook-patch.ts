// Saving into the packages of other programs: opening a workbook of 50 sheets × 2,000
// cells with 1,000 styles, changing one cell and saving, compared with openpyxl; and
// filling 20,000 cells, compared with 5,000.

import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { smallPackage } from "../../src/workbook/testing/small-package";
import { inPython } from "../compare/lib/other-programs";
import { milliseconds, printFigure } from "./lib/figures";

const { file, printed } = inPython(
  `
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
    with open(path, "rb") as file: loaded = openpyxl.load_workbook(file)
    loaded.worksheets[0]["A1"] = 5
    loaded.save(path + ".copy")
    times.append(time.perf_counter() - start)
print(min(times) * 1000)
`,
  undefined,
  "xlsx",
);

/** The workbook with the same number in cells of its first worksheet. */
function filled({ sheets, ...workbook }: WorkbookModel, addresses: string[]): WorkbookModel {
  const [first, ...others] = sheets;
  const format = { bold: true };
  const fresh = addresses.map((address) => [address, { value: 5, format }]);
  const cells = { ...first!.cells, ...Object.fromEntries(fresh) };
  return { ...workbook, sheets: [{ ...first!, cells }, ...others] };
}

function openAndSave(archive: Uint8Array) {
  const { model } = importWorkbook(archive);
  writeImportedWorkbook(archive, model, filled(model, ["A1"]));
}

printFigure("one cell changed in 50 × 2,000", {
  time: milliseconds(openAndSave, () => file, 5),
  comparison: Number(printed),
  mark: 1,
});

const archive = smallPackage();
const { model } = importWorkbook(archive);
const fill = (count: number) => {
  const addresses = Array.from({ length: count }, (_, at) => `${"ABCDE"[at % 5]}${at + 1}`);
  return milliseconds(
    (edited) => writeImportedWorkbook(archive, model, edited),
    () => filled(model, addresses),
  );
};
fill(1_000); // the first runs are slow whatever they do
printFigure("20,000 cells filled", { time: fill(20_000), comparison: fill(5_000), mark: 5 });
