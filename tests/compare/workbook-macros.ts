// Runs macros on a worksheet here and in LibreOffice, written as recorders and people write
// them. Afterwards the cells hold the same.

import { shown } from "../../src/vba/testing/run-macro";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { basicResults } from "./lib/other-programs";

const recorded = `Range("A1").Select
ActiveCell.FormulaR1C1 = "2"
Range("A2").Select
ActiveCell.FormulaR1C1 = "4"
Range("A1:A2").Select
Selection.AutoFill Destination:=Range("A1:A6"), Type:=xlFillDefault
Range("A7").Select
ActiveCell.FormulaR1C1 = "=SUM(R[-6]C:R[-1]C)"
Range("A1:A3").Select
Selection.ClearContents`;

const macros = [
  recorded,
  'Range("A1").Value = "Jan"\nRange("A1").AutoFill Range("A1:F1")',
  'Range("A1").Value = "Item 1"\nRange("A1").AutoFill Range("A1:A5")',
  'Range("A1").Value = #1/31/2024#\nRange("A1").AutoFill Range("A1:A5")\nRange("A1:A5").NumberFormat = "0"',
  'Range("A1:C1").Value = 7\nRange("A1:C4").FillDown\nRange("E1").Formula = "=A1+1"\nRange("E1:H1").FillRight',
  'For i = 1 To 5\nCells(i, 1).Value = i * i\nCells(i, 2).Formula = "=A" & i & "*2"\nNext',
  'Range("A1:B2").Value = 3\nRange("A1:B2").Select\nFor Each c In Selection\nc.Value = c.Value + c.Row\nNext',
  'Range("A1:A3").FormulaR1C1 = "=ROW()"\nRange("B1:B3").FormulaR1C1 = "=RC[-1]*R1C1"\nRange("C1").Value = "is " & Range("B2").Formula & Range("B2").FormulaR1C1',
  'Dim a(1 To 2, 1 To 3)\nFor i = 1 To 2\nFor j = 1 To 3\na(i, j) = i * 10 + j\nNext\nNext\nRange("A1:C2").Value = a\nb = Range("A1:C2").Value\nRange("A4").Value = b(2, 3)',
  'Range("B2").Select\nActiveCell.Offset(1, 1).Value = "o"\nActiveCell.Offset(-1, -1).Select\nActiveCell.Value = Selection.Address',
  'Set r = Range("A1:C3")\nr.Cells(2, 2).Value = "mid"\nr(1).Value = "first"\nr.Rows(3).Value = "row"\nr.Columns(3).Value = "column"\nRange("E1").Value = r.Rows.Count',
  'Range("A1:A3").Value = 2\nRange("B1").Value = WorksheetFunction.Max(Range("A1:A3"), 7)\nRange("B2").Value = WorksheetFunction.CountIf(Range("A1:A3"), ">1")',
  'Range("A1").Value = "b"\nRange("A2").Value = "c"\nRange("B1:B2").Value = 8\nRange("C1").Value = WorksheetFunction.VLookup("c", Range("A1:B2"), 2, False)',
  'Range("A1").Value = 10\nRange("B1").FormulaR1C1 = "=RC[-1]/4"\nRange("B1").NumberFormat = "0.00"\nRange("C1").Value = "is " & Range("B1").Text',
  'With Range("A1:B1")\n.Font.Bold = True\n.Font.Size = 14\n.Interior.Color = RGB(255, 255, 0)\nEnd With\nRange("A2").Value = Range("A1").Interior.Color & "/" & Range("B1").Font.Size',
];

const list = `For Each c In Range("A1:H8")
If Not IsEmpty(c.Value) Then s = s & c.Address & " " & c.Value & vbLf
Next`;
const model: WorkbookModel = { kind: "workbook", sheets: [{ name: "Sheet1", cells: {} }] };

const there = basicResults(
  macros.map(
    (macro) =>
      `Option VBASupport 1\nFunction Result()\nCells.Clear\n${macro}\n${list}\nResult = s\nEnd Function`,
  ),
);
for (const [at, macro] of macros.entries()) {
  const [here] = shown(`${macro}\n${list}\nMsgBox s`, { model });
  const isSame = here === there[at];
  console.log(`${isSame ? "yes" : "NO "}  ${macro.replaceAll("\n", " : ")}`);
  if (isSame) continue;
  process.exitCode = 1;
  console.log(`here:\n${here}LibreOffice:\n${there[at]}`);
}
