// Workbooks of other programs, edited and saved here, in other programs again. They read
// the new content beside the old, and every part that the edit doesn't reach is as it was.

import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import { defineWorkbookName } from "../../src/workbook/edits/names/defined-names";
import { withSheet } from "../../src/workbook/edits/with-sheet";
import { setWorksheetPrintSetup } from "../../src/workbook/edits/worksheets/print-settings";
import { renameWorksheet } from "../../src/workbook/edits/worksheets/rename-worksheet";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { check } from "./lib/check";
import { convertedByLibreOffice, inPython } from "./lib/other-programs";

// ── The edit ─────────────────────────────────────────────────────────────────

function edited(opened: WorkbookModel): WorkbookModel {
  let model = withSheet(opened, 0, (sheet) => ({
    ...sheet,
    cells: {
      ...sheet.cells,
      A2: { ...sheet.cells.A2, value: "Süd <&>", type: "text" },
      B2: { value: 4, type: "number", format: { ...sheet.cells.B2!.format, bold: true } },
      D1: { value: "new", type: "text", format: { fill: "#00FF00", font: "Courier New" } },
      D2: { formula: "=B2/8", format: { numberFormat: "percent" } },
      D20: { value: true, type: "boolean" },
    },
    columnWidths: { ...sheet.columnWidths, D: 30 },
    rowHeights: { ...sheet.rowHeights, 2: 40 },
    merges: ["A5:B5"],
    freezeTopRow: true,
  }));
  model = setWorksheetPrintSetup(model, 0, { ...model.sheets[0]!.printSetup, area: "A1:D20" });
  model = defineWorkbookName(model, { name: "Half", sheet: "Data", ref: "=Data!$B$2/2" });
  model = renameWorksheet(model, 0, "Bob's data");
  const cells = { A1: { formula: "='Bob''s data'!B4+Half" } };
  return { ...model, sheets: [...model.sheets, { name: "Added", cells }] };
}

const summary = `
def look(cell): return [cell.value, bool(cell.font.b), cell.number_format]
def summary(book):
    data = book["Bob's data"]
    names = book.defined_names
    return {
        "sheets": book.sheetnames,
        "cells": {at: look(data[at]) for at in ["A1", "A2", "B2", "B3", "B4", "D1", "D2", "D20"]},
        "border": data["B3"].border.top.style,
        "fill": [data[at].fill.fgColor.rgb[2:] for at in ["A1", "D1"]],
        "font": data["D1"].font.name,
        "width": data.column_dimensions["D"].width,
        "height": data.row_dimensions[2].height,
        "merged": [str(each) for each in data.merged_cells.ranges],
        "frozen": data.freeze_panes,
        "printed": "A1:D20" in str(data.print_area).replace("$", ""),
        "half": names["Half"].attr_text,
        "added": book["Added"]["A1"].value,
    }
`;

const expected = {
  sheets: ["Bob's data", "More", "Added"],
  cells: {
    A1: ["Region", true, "General"],
    A2: ["Süd <&>", false, "General"],
    B2: [4, true, "0.00"],
    B3: [-20, false, "0.00"],
    B4: ["=SUM(B2:B3)", false, "General"],
    D1: ["new", false, "General"],
    D2: ["=B2/8", false, "0.00%"],
    D20: [true, false, "General"],
  },
  border: "thin",
  fill: ["FFCC00", "00FF00"],
  font: "Courier New",
  width: 30,
  height: 40,
  merged: ["A5:B5"],
  frozen: "A2",
  printed: true,
  half: "'Bob''s data'!$B$2/2",
  added: "='Bob''s data'!B4+Half",
};

// ── The workbooks ────────────────────────────────────────────────────────────

const xlsxWriter = `
import xlsxwriter
book = xlsxwriter.Workbook(path)
data = book.add_worksheet("Data")
heading = book.add_format({"bold": True, "bg_color": "#FFCC00"})
number = book.add_format({"num_format": "0.00", "border": 1})
data.write_row("A1", ["Region", "Amount"], heading)
data.write("A2", "North"); data.write("B2", 1.5, number)
data.write("A3", "South"); data.write("B3", -20, number)
data.write_formula("B4", "=SUM(B2:B3)", None, -18.5)
book.add_worksheet("More").write_formula("A1", "=Data!B4", None, -18.5)
book.set_properties({"title": "Regions"})
book.close()`;

const openpyxl = `
import openpyxl
from openpyxl.styles import Border, Font, PatternFill, Side
book = openpyxl.Workbook()
data = book.active
data.title = "Data"
for row in [["Region", "Amount"], ["North", 1.5], ["South", -20]]: data.append(row)
for cell in data[1]: cell.font = Font(bold=True); cell.fill = PatternFill("solid", fgColor="FFCC00")
for cell in [data["B2"], data["B3"]]:
    cell.number_format = "0.00"; cell.border = Border(top=Side("thin"))
data["B4"] = "=SUM(B2:B3)"
book.create_sheet("More")["A1"] = "=Data!B4"
with open(path, "wb") as file: book.save(file)`;

const made = {
  XlsxWriter: inPython(xlsxWriter, undefined, "xlsx").file,
  openpyxl: inPython(openpyxl, undefined, "xlsx").file,
};
const files = { ...made, LibreOffice: convertedByLibreOffice(made.XlsxWriter, "xlsx", "xlsx") };

for (const [program, file] of Object.entries(files)) {
  const { model, reason } = importWorkbook(file);
  check(`A workbook of ${program} opens for editing`, reason, "");
  const saved = writeImportedWorkbook(file, model, edited(model));

  const read = `${summary}\nprint(json.dumps(summary(openpyxl.load_workbook(path))))`;
  check(
    "openpyxl reads the new content and the old",
    JSON.parse(inPython(read, saved, "xlsx").printed),
    expected,
  );
  const calculated = convertedByLibreOffice(saved, "xlsx", "xlsx");
  const values = `
book = openpyxl.load_workbook(path, data_only=True)
data = book["Bob's data"]
print(json.dumps([data["A2"].value, data["B4"].value, data["D2"].value, data["D20"].value, book["More"]["A1"].value, book["Added"]["A1"].value]))`;
  check(
    "LibreOffice calculates with it",
    JSON.parse(inPython(values, calculated, "xlsx").printed),
    ["Süd <&>", -16, 0.5, true, -16, -14],
  );

  const [before, after] = [readOfficeArchive(file), readOfficeArchive(saved)];
  const reached =
    /^(\[Content_Types\]\.xml|docProps\/app\.xml|xl\/(workbook|styles|sharedStrings|worksheets\/sheet[12])\.xml|xl\/_rels\/workbook\.xml\.rels|xl\/calcChain\.xml)$/;
  const changed = [...before.keys()].filter(
    (name) => !reached.test(name) && !Buffer.from(before.get(name)!).equals(after.get(name)!),
  );
  check(`All ${before.size} parts are there, and those out of reach unchanged`, changed, []);
}
