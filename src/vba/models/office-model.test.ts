import { expect, test } from "vitest";
import type { DocumentModel } from "../../core/model/document-model";
import { blankDocument } from "../../documents/model/rich-document";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import { frozen } from "../../workbook/testing/frozen";
import type { VbaSourceModule } from "../host";
import { createVbaSession } from "../runtime/session";
import { outcome } from "../testing/macro-outcome";

const model = frozen<WorkbookModel>({
  kind: "workbook",
  sheets: [
    { name: "O'Neil", cells: { A1: { value: 2 }, A2: { value: 4 }, A3: { formula: "=A1" } } },
    { name: "Two", cells: { A1: { formula: "='O''Neil'!A1+1" } } },
  ],
});
const document: DocumentModel = { kind: "document", doc: blankDocument() };
const text: DocumentModel = { kind: "text", text: "" };

test.each([
  ["MsgBox ThisWorkbook Is ActiveWorkbook", "True"],
  ['MsgBox Worksheets(1) Is Sheets("o\'neil")', "True"],
  ['MsgBox Range("A1") Is Range("A1")', "False"],
  ["MsgBox Worksheets(1.5).Name", "1004: Worksheet not found."],
  ['MsgBox Worksheets("1").Name', "1004: Worksheet not found."],
  ["MsgBox Worksheets(1, 2).Name", "1004: Choose one worksheet."],
  ["MsgBox Worksheets.Item(1).Name", "ends: sheets.item is not implemented."],
  ['Worksheets(2).Activate\nMsgBox Range("A1").Value & ActiveSheet.Index', "32"],
  ["For Each s In Worksheets\nMsgBox s.Name\nNext", "O'Neil\nTwo"],
  ['Worksheets(1).Name = "New"\nMsgBox Worksheets(2).Range("A1").Formula', "='New'!A1+1"],
  ['Worksheets(1).Name = "two"', "1004: Use a unique worksheet name of 1–31 characters."],
  ['ActiveCell = 8\nSelection = Selection + 1\nMsgBox Range("A1").Value', "9"],
  ["Rows = 3\nMsgBox Rows", "3"], // a variable
  ["MsgBox ActiveSheet.Parent.Name & ActiveWorkbook.Creator", "ThisWorkbook1480803660"],
  ["ActiveSheet.Creator = 1", "450: Wrong number of arguments"],
  ["Set ActiveSheet.Parent = Nothing", "438: Application-defined or object-defined error"],
  ["MsgBox ActiveSheet.Constructor", "ends: sheet.constructor is not implemented."],
  ["ActiveWorkbook.Path = 1", "ends: workbook.path cannot be assigned in Tamwick yet."],
  ["MsgBox Application.Visible", "ends: Application.visible is not implemented."],
  ["Application.ScreenUpdating = 0\nMsgBox Application.ScreenUpdating", "False"],
  ["Application.ScreenUpdating = 1", "13: Use a Boolean value."],
  ["MsgBox InchesToPoints(2) & Application.CentimetersToPoints(2.54)", "14472"],
  ["MsgBox InchesToPoints(1, 2)", "450: Wrong number of arguments"],
  ["MsgBox ActiveDocument.Name", "5: This macro requires a document."],
  ['MsgBox Range("A1:A2").Cells.Count', "5: This method needs to be called."],
  ["Dim r As Range\nSet r = Cells", "13: Type mismatch"],
  ["MsgBox ActiveSheet.Cells(ColumnIndex:=1, RowIndex:=2)", "4"],
  ['Range("A1").Select x:=1', "446: Named arguments are not available for this procedure."],
])("%s: %s", (statements, expected) => {
  expect(outcome(statements, { model })).toBe(expected);
});

test.each([
  ["MsgBox TypeName(PicasToPoints(2)) & Application.PointsToInches(Points:=36)", "Single0.5"],
  ["MsgBox Worksheets(1).Name", "ends: Variable not defined: worksheets"],
  ["MsgBox ActiveWorkbook.Name", "5: This macro requires a spreadsheet."],
  ["MsgBox Application.Creator", "1297307460"],
  ['Selection = "a"\nMsgBox ActiveDocument.Content.Text', "a\r"],
])("in a document, %s: %s", (statements, expected) => {
  expect(outcome(statements, { model: document })).toBe(expected);
});

test("a text has no worksheets", () => {
  expect(outcome("MsgBox ActiveSheet.Name", { model: text })).toBe(
    "5: This macro requires a spreadsheet.",
  );
});

test.each([
  ['Sum(Range("A1:A3"), 1)', "9"],
  ['VLookup(Range("A2"), Range("A1:B3"), 1, False)', "4"], // one cell is a value
  ['StDev_S(Range("A1:A2"))', "1.4142135623731"],
  ['Match("x", Range("A1:A2"), 0)', "1004: Worksheet function failed: #N/A"],
  ['Round(Range("A1:A3"), 1)', "1004: Worksheet function failed: #VALUE!"],
  ["Nonsense(45292)", "1004: Worksheet function failed: #NAME?"],
  ["Offset(1, 2)", "438: Application-defined or object-defined error"],
  ["Sum(, 1)", "ends: Unsupported worksheet-function argument."],
  // Of the cell, which holds 4 and no day.
  ['CountIf(Range("A2"), "<" & DateSerial(2024, 2, 1))', "1"],
  ['CountIf(Range("A2"), ">=" & DateSerial(2024, 2, 1))', "0"],
])("WorksheetFunction.%s is %s", (call, expected) => {
  // The active cell has a formula, and lies in the range.
  const context = { activeCell: "A3" };
  expect(outcome(`MsgBox WorksheetFunction.${call}`, { model, context })).toBe(expected);
});

test.each([
  { activeSheet: 2 },
  { activeSheet: "length" as unknown as number },
  { activeCell: "A0" },
  { selection: { row: 0, col: 0, lastRow: 2 ** 20, lastCol: 0 } },
])("nothing runs from %j", (context) => {
  expect(outcome("MsgBox 1", { model, context })).toBe("ends: Invalid active worksheet or cell.");
});

test("the module of a worksheet means its own cells, whatever is active", () => {
  const modules: VbaSourceModule[] = [
    {
      name: "Two",
      type: "document",
      source: "Public Sub Show()\nMsgBox Name & Cells(1, 1)\nEnd Sub",
    },
    { name: "Main", type: "standard", source: "Sub Main()\nTwo.Show\nEnd Sub" },
  ];
  const hostBindings = { Two: { kind: "sheet", sheetName: "two" } } as const;
  const run = (book: DocumentModel) =>
    createVbaSession({ modules, hostBindings }).run("Main.Main", book).messages[0]!.text;
  expect(run(model)).toBe("Two3");
  expect(() => run({ ...model, sheets: model.sheets.slice(0, 1) })).toThrow(
    "VBA worksheet host no longer matches its code name. Reset the project before running again.",
  );
  expect(() => run(text)).toThrow("This macro requires a spreadsheet.");
});
