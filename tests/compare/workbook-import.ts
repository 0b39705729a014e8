// Workbooks that other programs wrote. One that holds what most workbooks hold opens for
// editing with the same content, whether openpyxl, XlsxWriter or LibreOffice saved it; one
// that holds more says what.

import { isDeepStrictEqual } from "node:util";
import { formatCellValue } from "../../src/workbook/formats/format-cell-value";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { convertedByLibreOffice, inPython } from "./lib/other-programs";

function check(claim: string, actual: unknown, expected: unknown): void {
  const isSame = isDeepStrictEqual(actual, expected);
  console.log(`${isSame ? "yes" : "NO "}  ${claim}`);
  if (isSame) return;
  process.exitCode = 1;
  console.log(`     here: ${JSON.stringify(actual)}\n     not:  ${JSON.stringify(expected)}`);
}

/** What the user sees of a workbook, whoever wrote it. */
function shown(file: Uint8Array) {
  const { model, reason } = importWorkbook(file);
  const [data, more] = model.sheets;
  const texts = Object.entries(data!.cells)
    .filter(([, { value, formula }]) => value !== undefined || formula) // openpyxl stores no results
    .map(([address, { value, formula, format }]) => {
      const number = Number(value);
      const isNumber = value !== "" && typeof value === "string" && Number.isFinite(number);
      const options = { date1904: model.date1904 };
      return `${address} ${formula ?? formatCellValue(isNumber ? number : value!, format, options)}`;
    });
  const { merges, freezeTopRow, printSetup, conditionalFormats = [] } = data!;
  const { paper, landscape, area, repeatRows } = printSetup!;
  return {
    reason,
    texts,
    isBold: data!.cells.A1!.format!.bold,
    fill: data!.cells.A1!.format!.fill?.toUpperCase(),
    merges,
    freezeTopRow,
    print: { paper, landscape, area, repeatRows },
    icons: conditionalFormats.map((rule) => rule.kind === "iconSet" && rule.iconSet),
    names: model.namedRanges?.map(({ name, sheet, ref }) => `${name} ${sheet}!${ref}`),
    more: [more!.name, more!.cells.A1!.formula],
  };
}

const expected = {
  reason: "",
  texts: [
    ...["A1 Region", "B1 Amount", "C1 Day"],
    ...["A2 North & <South>", "B2 1.5", "C2 2024-02-29"],
    ...["A3 Überlauf", "B3 -20", "C3 1999-12-31"],
    ...["B4 =SUM(B2:B3)", "A6 A heading over three columns"],
  ],
  isBold: true,
  fill: "#FFCC00",
  merges: ["A6:C6"],
  freezeTopRow: true,
  print: { paper: "A4", landscape: true, area: "A1:C6", repeatRows: "1:1" },
  icons: ["3Arrows"],
  names: ["Rate Data!B2"],
  more: ["More data", "=Data!B4*Rate"],
};

const content = `
import datetime
rows = [["Region", "Amount", "Day"],
  ["North & <South>", 1.5, datetime.date(2024, 2, 29)],
  ["Überlauf", -20, datetime.date(1999, 12, 31)]]
`;

const xlsxWriter = (from1904: boolean) => `${content}
import xlsxwriter
book = xlsxwriter.Workbook(path, {"date_1904": ${from1904 ? "True" : "False"}, "default_date_format": "yyyy-mm-dd"})
data = book.add_worksheet("Data")
heading = book.add_format({"bold": True, "bg_color": "#FFCC00"})
for at, row in enumerate(rows): data.write_row(at, 0, row, heading if at == 0 else None)
data.write_formula("B4", "=SUM(B2:B3)", None, -18.5)
data.merge_range("A6:C6", "A heading over three columns", book.add_format({"align": "center"}))
data.freeze_panes(1, 0)
data.autofilter("A1:C3")
data.conditional_format("B2:B3", {"type": "icon_set", "icon_style": "3_arrows"})
data.set_landscape(); data.set_paper(9); data.print_area("A1:C6"); data.repeat_rows(0)
book.define_name("Rate", "=Data!$B$2")
book.add_worksheet("More data").write_formula("A1", "=Data!B4*Rate", None, -27.75)
book.close()`;

const openpyxl = (from1904: boolean) => `${content}
import openpyxl
from openpyxl.formatting.rule import IconSetRule
from openpyxl.styles import Font, PatternFill
from openpyxl.utils.datetime import CALENDAR_MAC_1904
from openpyxl.workbook.defined_name import DefinedName
book = openpyxl.Workbook()
${from1904 ? "book.epoch = CALENDAR_MAC_1904" : ""}
data = book.active
data.title = "Data"
for row in rows: data.append(row)
for cell in data[1]: cell.font = Font(bold=True); cell.fill = PatternFill("solid", fgColor="FFCC00")
data["B4"] = "=SUM(B2:B3)"
data["A6"] = "A heading over three columns"
data.merge_cells("A6:C6")
data.freeze_panes = "A2"
data.auto_filter.ref = "A1:C3"
data.conditional_formatting.add("B2:B3", IconSetRule("3Arrows", "percent", [0, 33, 67]))
data.page_setup.orientation = "landscape"; data.page_setup.paperSize = 9
data.print_area = "A1:C6"; data.print_title_rows = "1:1"
names = book.defined_names
(names.append if hasattr(names, "append") else names.add)(DefinedName("Rate", attr_text="Data!$B$2"))
book.create_sheet("More data")["A1"] = "=Data!B4*Rate"
with open(path, "wb") as file: book.save(file)`;

for (const from1904 of [false, true])
  for (const [program, script] of Object.entries({ XlsxWriter: xlsxWriter, openpyxl })) {
    const { file } = inPython(script(from1904));
    const days = from1904 ? "days from 1904" : "days from 1900";
    check(`A workbook of ${program} opens for editing, ${days}`, shown(file), expected);
    const saved = convertedByLibreOffice(file, "xlsx", "xlsx");
    // Without a window, LibreOffice drops what belongs to the view.
    const unfrozen = { ...expected, freezeTopRow: false };
    check(`The same after LibreOffice saved it, ${days}`, shown(saved), unfrozen);
  }

const reasonOf = (more: string) => {
  const { file } = inPython(`
import xlsxwriter
book = xlsxwriter.Workbook(path)
data = book.add_worksheet()
${more}
book.close()`);
  return importWorkbook(file).reason?.replace(/^This workbook contains |\. It stays .*/g, "");
};

const objects = "charts, tables, or embedded objects; advanced worksheet objects or rules";
check("Notes are named", reasonOf('data.write_comment("A1", "Mind this.")'), objects);
check("Tables are named", reasonOf('data.add_table("A1:B3")'), objects);
check(
  "Array formulas and hidden rows are named",
  reasonOf(
    'data.write_array_formula("A1:A2", "{=SUM(B1:B2)}"); data.set_row(4, None, None, {"hidden": 1})',
  ),
  "shared, array, or dynamic-array formulas; hidden or grouped rows or columns",
);
