// Runs macros as tutorials and people write them, here and in LibreOffice: lists that are
// cleaned, totalled and formatted, and letters. Afterwards both have the same.

import type { RichDocument } from "../../src/documents/model/rich-document";
import { shown } from "../../src/vba/testing/run-macro";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { check } from "./lib/check";
import { basicResults } from "./lib/other-programs";

/** Where LibreOffice does it in another way, that stands second. */
type Macro = string | readonly [here: string, there: string];

// --- Lists ------------------------------------------------------------------------

const sales = `Cells(1, 1).Value = "Region"
Cells(1, 2).Value = "Month"
Cells(1, 3).Value = "Units"
Cells(1, 4).Value = "Price"
For n = 1 To 6
Cells(n + 1, 1).Value = Choose(n, "North", "South", "east ", "East", "South", "")
Cells(n + 1, 2).Value = Choose(n, "Jan", "Feb", "Mar", "Apr", "May", "Jun")
Cells(n + 1, 3).Value = n * 7 Mod 10
Cells(n + 1, 4).Value = n * 2.5
Next
`;

const lists: Record<string, Macro> = {
  "format a report": `Range("A1:D1").Font.Bold = True
Range("A1:D1").Interior.Color = RGB(200, 220, 255)
Range("D2:D7").NumberFormat = "#,##0.00"`,
  "headings in a whole row": "Rows(1).Font.Bold = True",
  "one formula for a column": [
    'Range("E1").Value = "Total"\nRange("E2:E7").Formula = "=C2*D2"',
    'Range("E1").Value = "Total"\nRange("E2").Formula = "=C2*D2"\nRange("E2:E7").FillDown',
  ],
  "a recorded total": `Range("E2").Select
ActiveCell.FormulaR1C1 = "=RC[-2]*RC[-1]"
Selection.AutoFill Destination:=Range("E2:E7")
Range("E8").FormulaR1C1 = "=SUM(R[-6]C:R[-1]C)"`,
  "clean a list": `For i = 2 To 7
Cells(i, 1).Value = Trim(Cells(i, 1).Value)
If Cells(i, 1).Value = "" Then Cells(i, 1).Value = "unknown"
Next i`,
  "mark large amounts": `For Each cell In Range("C2:C7")
If cell.Value > 5 Then
cell.Interior.Color = vbYellow
Else
cell.Font.Bold = True
End If
Next cell`,
  "add up in a loop": `Dim total As Double
For Each cell In Range("C2:C7")
total = total + cell.Value
Next cell
Range("C8").Value = total`,
  "find the last row": `lastRow = 1
Do While Cells(lastRow + 1, 2).Value <> ""
lastRow = lastRow + 1
Loop
Cells(lastRow + 1, 2).Value = "Total"
Cells(lastRow + 1, 3).Formula = "=SUM(C2:C" & lastRow & ")"`,
  "split a text into cells": `parts = Split("12;7.5;abc;-3", ";")
For i = 0 To UBound(parts)
Cells(i + 1, 6).Value = parts(i)
Next
Range("F9").Formula = "=SUM(F1:F4)"`,
  "take numbers out of codes": `For i = 1 To 3
Cells(i, 7).Value = Mid(Choose(i, "A-15", "B-7", "C-20"), 3)
Next
Range("G4").Formula = "=MAX(G1:G3)"`,
  "functions of worksheets": `Range("F1").Value = WorksheetFunction.Sum(Range("C2:C7"))
Range("F2").Value = WorksheetFunction.CountIf(Range("A2:A7"), "South")
Range("F3").Value = WorksheetFunction.SumIf(Range("A2:A7"), "South", Range("C2:C7"))
Range("F4").Value = WorksheetFunction.VLookup("East", Range("A2:D7"), 4, False)`,
  "sort by hand": `For i = 2 To 6
For j = i + 1 To 7
If Cells(j, 3).Value < Cells(i, 3).Value Then
kept = Cells(i, 3).Value
Cells(i, 3).Value = Cells(j, 3).Value
Cells(j, 3).Value = kept
End If
Next
Next`,
  "delete the old data": 'Range("A2:D7").ClearContents\nRange("A2").Value = "none"',
  "work in an array": `table = Range("A1:D7").Value
For i = 2 To 7
table(i, 4) = table(i, 3) * 10
Next
Range("F1:I7").Value = table`,
  "copy values": 'Range("F1:F7").Value = Range("C1:C7").Value',
  "due dates": `Range("F1").Value = DateSerial(2024, 1, 31)
Range("F2").Value = DateAdd("m", 1, Range("F1").Value)
Range("F1:F2").NumberFormat = "dd/mm/yyyy"`,
  "keep leading zeros": 'Range("F1").NumberFormat = "@"\nRange("F1").Value = "00123"',
  "walk down a column": `Range("B2").Select
Do Until ActiveCell.Value = ""
ActiveCell.Offset(0, 3).Value = ActiveCell.Row - 1
ActiveCell.Offset(1, 0).Select
Loop`,
  grades: `For i = 2 To 7
Select Case Cells(i, 3).Value
Case 0 To 3: Cells(i, 5).Value = "low"
Case 4, 5: Cells(i, 5).Value = "fair"
Case Is > 5: Cells(i, 5).Value = "high"
End Select
Next`,
  "a times table": `For i = 1 To 5
For j = 1 To 5
Cells(i + 8, j).Value = i * j
Next
Next`,
  "mark repeated names": `For i = 2 To 6
If WorksheetFunction.CountIf(Range("A2:A7"), Cells(i, 1).Value) > 1 Then Cells(i, 1).Font.Bold = True
Next`,
  "a total as text": `Range("F1").Value = 1234.5
Range("F1").NumberFormat = "$#,##0.00"
Range("F2").Value = "Sum: " & Range("F1").Text`,
};

/** A colour that isn't there is white here, and an apostrophe before a text is no part of it. */
const cells = `For Each c In Range("A1:J14")
fill = c.Interior.Color
If fill = vbWhite Then fill = -1
content = Replace(c.Formula, "'", "")
If content <> "" Or fill <> -1 Then t = t & c.Address & " " & content & " " & c.Text & " " & c.Font.Bold & fill & vbLf
Next`;

const emptySheet: WorkbookModel = { kind: "workbook", sheets: [{ name: "Sheet1", cells: {} }] };

// --- Letters ----------------------------------------------------------------------

const letter = ["Dear Ada,", "", "the terms are fine, please pay.", "No terms change.", "", "Tom"];

const replaced = (text: string, replacement: string) => `search = d.createReplaceDescriptor()
search.SearchRegularExpression = True
search.SearchString = "${text}"
search.ReplaceString = "${replacement}"
d.replaceAll(search)`;

const letters: Record<string, readonly [here: string, there: string]> = {
  "another word everywhere": [
    'With ActiveDocument.Content.Find\n.Text = "terms"\n.Replacement.Text = "rules"\n.Execute Replace:=wdReplaceAll\nEnd With',
    replaced("terms", "rules"),
  ],
  "a new paragraph for each part": [
    'ActiveDocument.Content.Find.Execute ", ", ReplaceWith:="," & vbCr, Replace:=wdReplaceAll',
    replaced(", ", ",\\n"),
  ],
  "a tab before the name": [
    'ActiveDocument.Content.Find.Execute "Tom", ReplaceWith:=vbTab & "Tom", Replace:=wdReplaceAll',
    replaced("Tom", "\\tTom"),
  ],
  "no empty paragraphs": [
    "ActiveDocument.Content.Find.Execute vbCr & vbCr, ReplaceWith:=vbCr, Replace:=wdReplaceAll",
    replaced("^$", ""),
  ],
  "a heading": [
    'ActiveDocument.Range(0, 0).Text = "Reminder" & vbCr\nWith ActiveDocument.Paragraphs(1)\n.Alignment = wdAlignParagraphCenter\n.Range.Font.Bold = True\nEnd With',
    `d.Text.insertString(d.Text.Start, "Reminder" & Chr(13), False)
first = d.Text.createEnumeration().nextElement()
first.ParaAdjust = com.sun.star.style.ParagraphAdjust.CENTER
first.CharWeight = 150`,
  ],
  "a closing line": [
    'ActiveDocument.Content.InsertAfter " Miller"',
    'd.Text.insertString(d.Text.End, " Miller", False)',
  ],
  "words in bold": [
    'Set r = ActiveDocument.Content\nDo While r.Find.Execute("No terms change.")\nr.Font.Bold = True\nLoop',
    `search = d.createSearchDescriptor()
search.SearchString = "No terms change."
d.findFirst(search).CharWeight = 150`,
  ],
};

/** Each paragraph with its look. */
const paragraphs = `For Each p In ActiveDocument.Paragraphs
t = t & Replace(p.Range.Text, vbCr, "") & "|" & -p.Range.Font.Bold & p.Alignment & vbLf
Next
MsgBox t`;

const paragraphsThere = `all = d.Text.createEnumeration()
Do While all.hasMoreElements()
p = all.nextElement()
t = t & p.String & "|" & IIf(p.CharWeight > 100, 1, 0) & IIf(p.ParaAdjust = 3, 1, 0) & Chr(10)
Loop
d.close(True)`;

const letterModel: RichDocument = {
  kind: "document",
  doc: {
    type: "doc",
    content: letter.map((text) => ({
      type: "paragraph",
      ...(text && { content: [{ type: "text", text }] }),
    })),
  },
};

// --- Both -------------------------------------------------------------------------

const here = [
  ...Object.values(lists).map((macro) => {
    const source = typeof macro === "string" ? macro : macro[0];
    return shown(`${sales}${source}\n${cells}\nMsgBox t`, { model: emptySheet }).at(-1);
  }),
  ...Object.values(letters).map(([source]) =>
    shown(`${source}\n${paragraphs}`, { model: letterModel }).at(-1),
  ),
];

const there = basicResults([
  ...Object.values(lists).map((macro) => {
    const source = typeof macro === "string" ? macro : macro[1];
    return `Option VBASupport 1\nFunction Result()\nCells.Clear\n${sales}${source}\n${cells}\nResult = t\nEnd Function`;
  }),
  ...Object.values(letters).map(
    ([, source]) => `Function Result()
d = StarDesktop.loadComponentFromURL("private:factory/swriter", "_blank", 0, Array())
d.Text.String = Join(Array(${letter.map((text) => `"${text}"`).join(", ")}), Chr(13))
${source}
${paragraphsThere}
Result = t
End Function`,
  ),
]);

for (const [at, name] of [...Object.keys(lists), ...Object.keys(letters)].entries())
  check(name, here[at]?.split("\n"), there[at]?.split("\n"));
