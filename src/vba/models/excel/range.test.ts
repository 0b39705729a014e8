import { expect, test } from "vitest";
import { parseCellInput } from "../../../workbook/edits/cells/cell-input";
import { americanSpelling } from "../../../workbook/formats/local-spelling";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";
import { frozen } from "../../../workbook/testing/frozen";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import { outcome } from "../../testing/macro-outcome";
import { runMacro } from "../../testing/run-macro";

function book(cells: Record<string, WorksheetCell> = {}, more: Partial<WorksheetModel> = {}) {
  const sheets = [
    { name: "One", cells, ...more },
    { name: "Two", cells: { B2: { value: "there", type: "text" } as WorksheetCell } },
  ];
  return frozen<WorkbookModel>({ kind: "workbook", sheets });
}

/** The first worksheet after the statements, which must be a valid one. */
function edited(statements: string, model = book(), context = {}): WorksheetModel {
  const result = runMacro(`Sub Main()\n${statements}\nEnd Sub`, { model, context });
  return validateWorkbook(result.model as WorkbookModel).sheets[0]!;
}

test.each([
  ['Range("B3:$A1")', "$A$1:$B$3"],
  ["Range(Cells(1, 1), Cells(3, 2))", "$A$1:$B$3"],
  ["Range(Worksheets(2).Cells(1, 1), Worksheets(2).Cells(3, 2))", "$A$1:$B$3"],
  ['Range("A1:B2", "C3")', "$A$1:$C$3"],
  ['Range("A1:B2")(5)', "$A$3"], // along the rows, and out of the range
  ['Range("A1:B2")(2, 3)', "$C$2"],
  ['Range("C2:D3").Resize(3)', "$C$2:$D$4"],
  ['Range("C2:D3").Offset(ColumnOffset:=1)', "$D$2:$E$3"],
  ['Range("C1:E5").Columns("B")', "$D$1:$D$5"],
  ['Range("B2:D5").Rows(1)', "$B$2:$D$2"],
  ["Rows(3)", "$A$3:$XFD$3"],
  ["Worksheets(2).UsedRange", "$B$2"],
  ["UsedRange", "$A$1"],
])("%s is %s", (range, address) => {
  const statements = `MsgBox ${range.replace(/^UsedRange/, "ActiveSheet.UsedRange")}.Address`;
  expect(outcome(statements, { model: book() })).toBe(address);
});

test.each([
  ['Range("A:A")', "1004: Invalid worksheet range."],
  ['Range("A1").Offset(-1, 0)', "1004: Invalid worksheet range."],
  ['Range("Two!A1")', "1004: Use Worksheets(name).Range(address) for another worksheet."],
  ['Range("Nobody")', "1004: #NAME?"],
  ["Range(Cells(1, 1), Worksheets(2).Cells(1, 1))", "1004: Use cells from one worksheet."],
  ["Worksheets(2).Range(Cells(1, 1), Cells(3, 2))", "1004: Use cells from one worksheet."],
  ["Worksheets(2).Range(Cells(1, 1))", "1004: Use cells from one worksheet."],
  ['Cells(1, "A")', "1004: Invalid worksheet range."],
  ['Range("A1").Resize(0)', "9: Resize dimensions must be positive."],
  ["Rows(0)", "1004: Application-defined or object-defined error"],
  ["Columns(1, 2)", "450: Wrong number of arguments"],
  ['Range("A1:A20001")', "ends: A macro can address up to 20,000 cells at once."],
  ["Columns(1)", "ends: A macro can address up to 20,000 cells at once."],
  ['Range("A1").EntireRow', "ends: range.entirerow is not implemented."],
  ['Range("A1").Constructor', "ends: range.constructor is not implemented."],
])("%s: %s", (range, expected) => {
  expect(outcome(`MsgBox ${range}.Value`, { model: book() })).toBe(expected);
});

const date = { numberFormat: "custom", formatCode: "m/d/yy" } as const;
const euro = { numberFormat: "custom", formatCode: "[$€-407]0.00" } as const;
const stored = {
  A1: { value: 45_000, format: date },
  A2: { value: 0.5, format: { numberFormat: "custom", formatCode: "h:mm" } },
  A3: { value: 59, format: date },
  A4: { value: 61, format: date },
  A5: { value: 2.345_67, format: euro },
  A6: { value: "#N/A", type: "error" },
  A7: { value: "7", type: "number" },
  A8: { value: "", type: "number" }, // cleared
  A9: { value: "", formula: "=A7*2" },
  A10: { value: "", formula: "=1/0" },
  B1: { value: 60, format: date },
  B2: { value: "#CALC!", type: "error" },
  B3: { value: 25.5, format: { numberFormat: "custom", formatCode: '0.00" €"' } }, // as typed
} satisfies Record<string, WorksheetCell>;

test.each([
  ["A1", "Date 3/15/2023"],
  ["A2", "Double 0.5"], // a time alone stays a number
  ["A3", "Date 2/28/1900"],
  ["A4", "Date 3/1/1900"],
  ["A5", "Currency 2.3457"],
  ["A6", "Error Error 2042"],
  ["A7", "Double 7"],
  ["A8", "Empty "],
  ["A9", "Double 14"],
  ["A10", "Error Error 2007"],
  [
    "B1",
    "ends: The fictitious Excel date 1900-02-29 cannot be represented as a VBA Date and is not supported.",
  ],
  ["B2", "ends: This worksheet error kind is not implemented yet."],
  ["B3", "Currency 25.5"],
])("the value of %s reads as %s", (address, expected) => {
  const statements = `x = Range("${address}").Value\nMsgBox TypeName(x) & " " & CStr(x)`;
  expect(outcome(statements, { model: book(stored) })).toBe(expected);
});

test.each([
  [".Value = #1/1/2024#", { value: 45_292, type: "number", format: { numberFormat: "date" } }],
  [".Value = #12:00:00#", { value: 0.5, type: "number", format: { numberFormat: "time" } }],
  [".Value = CCur(1.45901)", { value: 1.459, type: "number" }],
  [".Value = CVErr(xlErrNA)", { value: "#N/A", type: "error" }],
  ['.Value = "=A1"', { value: "=A1", type: "text" }],
  ['.Value2 = "=A1"', { value: "=A1", type: "text" }],
  // Other texts are what they would be if somebody typed them.
  ['.Value = "5"', { value: "5", type: "number" }],
  ['.Value2 = Split("a,5", ",")(1)', { value: "5", type: "number" }],
  ['.Value = "007"', { value: "007", type: "text" }],
  [".Value = Str(7)", { value: "7", type: "number" }],
  ['.Value = Split("12, 30 , 8", ",")(1)', { value: "30", type: "number" }],
  ['.Value = " 30 m "', { value: " 30 m ", type: "text" }],
  ['.Formula = "5"', { value: "5", type: "number" }],
  [`.FormulaR1C1 = "'5"`, { value: "5", type: "text" }],
  [
    '.NumberFormat = "@"\n.Value = "5"',
    { value: "5", type: "text", format: { numberFormat: "text" } },
  ],
  ['.FormulaR1C1 = "=R[1]C"', { value: "", type: "text", formula: "=C4" }],
  [".Value = 1\n.Value = Empty", {}],
  ['.Value = 1\n.Value = ""', {}],
])("%s is stored as %j", (statements, cell) => {
  const source = `With Range("C3")\n${statements}\nEnd With`;
  expect(edited(source).cells.C3).toEqual(cell);
});

test.each([
  ['.Formula = "=C2*$D$1+Two!A1"', "=C3*$D$1+Two!A2 =D3*$D$1+Two!B2"],
  ['.FormulaR1C1 = "=RC3"', "=$C3 =$C3"],
  // Each cell of an array says what it wants.
  ['.Formula = Array(Array("=A1", "=A1"), Array("=A1", "=A1"))', "=A1 =A1"],
])("a formula moves along with the cells that it is written to: %s", (statement, expected) => {
  const { cells } = edited(`Range("E2:F3")${statement}`);
  expect(`${cells.E3!.formula} ${cells.F3!.formula}`).toBe(expected);
});

test("a number from a cell shows 15 digits, as any other does", () => {
  const model = book({ A1: { value: 1.1 * 3 }, A2: { value: -1e-300 * 1e-300 } });
  expect(outcome('MsgBox Range("A1") & " " & Range("A2") & " " & -0#', { model })).toBe("3.3 0 0");
});

test("the used range holds all stored cells, also those that only have a look", () => {
  const statements = `MsgBox ActiveSheet.UsedRange.Address
Range("B2").Value = 1
Range("D9").Interior.Color = vbRed
MsgBox ActiveSheet.UsedRange.Address`;
  expect(outcome(statements, { model: book() })).toBe("$A$1\n$B$2:$D$9");
});

test("a name whose letters lie beyond the last column is no cell", () => {
  const model = {
    ...book(),
    namedRanges: [{ name: "Sales2024", sheet: book().sheets[0]!.name, ref: "B2:B3" }],
  };
  expect(outcome('MsgBox Range("Sales2024").Address', { model })).toBe("$B$2:$B$3");
});

test("dates follow the 1904 system of the workbook", () => {
  const model = { ...book({ A1: { value: 0, format: date } }), date1904: true };
  const statements = 'MsgBox Range("A1").Value\nRange("A1").Value = ';
  expect(outcome(`${statements}#1/2/1904#\nMsgBox Range("A1").Value2`, { model })).toBe(
    "1/1/1904\n1",
  );
  expect(outcome(`${statements}#12/31/1903#`, { model })).toBe(
    "ends: Dates before the workbook date epoch are not supported yet.",
  );
});

test.each([
  ["Array(Array(1, 2, 3))", "1 3"], // a row of its own
  ["Array(1, 2, 3)", "9: Array dimensions must match the target range."],
  [
    "Array(Array(1, 2, CVErr(2001)))",
    "ends: This VBA error code is not implemented as a worksheet error yet.",
  ],
  ['Worksheets(2).Range("A2:C2").Value', " "],
])("%s into three cells: %s", (array, expected) => {
  const statements = `Range("A1:C1").Value = ${array}
MsgBox Range("A1").Value & " " & Range("C1").Value`;
  expect(outcome(statements, { model: book() })).toBe(expected);
});

test("macros count and add up what people typed", () => {
  const typed = ["6/30/2024", "7/1/2024", "12/31/2024", "1,250.00", "16", "$12.50", "n/a", "15%"];
  const typing = { spelling: americanSpelling };
  const cells = typed.map((text, at) => [`A${at + 1}`, parseCellInput(text, undefined, typing)]);
  const { cells: counted } = edited(
    `For i = 1 To 3: If Cells(i, 1).Value >= DateSerial(2024, 7, 1) Then n = n + 1
Next
For Each c In Range("A4:A8"): If IsNumeric(c.Value) Then t = t + c.Value
Next
Range("B1").Value = n: Range("B2").Value = t`,
    book(Object.fromEntries(cells) as Record<string, WorksheetCell>),
  );
  expect([counted.B1!.value, counted.B2!.value]).toEqual([2, 1278.65]);
});

test("a date that a macro has made a text is the same day again, whatever the language", () => {
  const { cells } = edited(`Range("A1").Value = CStr(DateSerial(2026, 12, 1))`);
  expect(cells.A1!.value).toBe(46357);
});

test.each([
  ['"2026-12-31"', "2026-12-31", "46387", "yyyy-mm-dd"],
  ["DateSerial(2026, 12, 31)", "12/31/26", "46387", "m/d/yy"],
  ['"1,250.00"', "1,250.00", "1250", "#,##0.00"],
  ['"15%"', "15%", "0.15", "0%"],
  ["0.15", "0.15", "0.15", "General"],
  ["True", "TRUE", "True", "General"],
  ['"007"', "007", "007", "General"],
])("a cell with %s reads %s", (value, ...read) => {
  const { cells } = edited(`Range("A1").Value = ${value}
With Range("A1"): a = .Text & "|" & .Formula & "|" & .NumberFormat: End With
Range("B1").Value = "'" & a`);
  expect(cells.B1!.value).toBe(read.join("|"));
});

test.each([
  ["For c = 1 To 3: Cells(1, c) = MonthName(c + 1): Next", "February March April"],
  ["a = Cells(1, 1): Cells(1, 1) = Cells(1, 2): Cells(1, 2) = a", "February January March"],
  ['Range("A1:C1").ClearContents: For c = 1 To 3: Cells(1, c) = "Q" & c: Next', "Q1 Q2 Q3"],
])("formulas follow their columns: %s", (statements, headings) => {
  const formulaWith = ([one, two, three]: string[]) =>
    `=SUM(Sales[${one}])+10*[@${two}]+100*SUM([[${two}]:[${three}]])`;
  const months = ["January", "February", "March"];
  const cells: Record<string, WorksheetCell> = {
    ...Object.fromEntries(months.map((value, at) => [`${"ABC"[at]}1`, { value, type: "text" }])),
    ...{ A2: { value: 1 }, B2: { value: 2 }, C2: { value: 3 } },
    D1: { value: "Total", type: "text" },
    D2: { formula: formulaWith(months) },
  };
  const model = book(cells, { tables: [{ name: "Sales", ref: "A1:D2" }] });
  const result = 'Range("F1").Value = Range("D2").Value'; // calculated between the headings, too
  const { cells: renamed } = edited(statements.replaceAll(": ", `: ${result}: `), model);
  expect(renamed.D2!.formula).toBe(formulaWith(headings.split(" ")));
  expect(renamed.F1!.value).toBe(521);
});

test("a recorded macro gives what the recorded person saw", () => {
  const { cells, columnWidths } = edited(
    `Range("A1").Select
ActiveCell.FormulaR1C1 = "2"
Range("A2").Select
ActiveCell.FormulaR1C1 = "4"
Range("A1:A2").Select
Selection.AutoFill Destination:=Range("A1:A4"), Type:=xlFillDefault
Range("A1:A4").Select
Selection.Font.Bold = True
Range("A5").Select
ActiveCell.FormulaR1C1 = "=SUM(R[-4]C:R[-1]C)"
Selection.NumberFormat = "0.00"
Selection.Interior.Color = 65535
Columns("A:A").Select
Selection.ColumnWidth = 20
Range("B1:B2").Value = "gone"
Range("B1:B2").Select
Selection.ClearContents`,
  );
  expect(cells).toEqual({
    A1: { value: "2", type: "number", format: { bold: true } },
    A2: { value: "4", type: "number", format: { bold: true } },
    A3: { value: 6, format: { bold: true } },
    A4: { value: 8, format: { bold: true } },
    A5: {
      value: "",
      type: "text",
      formula: "=SUM(A1:A4)",
      format: { numberFormat: "number", fill: "#ffff00" },
    },
    B1: {},
    B2: {},
  });
  expect(columnWidths).toEqual({ A: 20 });
});

test("the selection is the user's until the macro selects", () => {
  const selection = { row: 0, col: 1, lastRow: 1_048_575, lastCol: 2 };
  const context = { activeCell: "B1", selection };
  const shown = outcome(
    `MsgBox Selection.Address & ActiveCell.Address
Range("C3:D4").Select
MsgBox Selection.Address & ActiveCell.Address
Worksheets(2).Activate
MsgBox Selection.Address & Selection.Parent.Name`,
    { model: book(), context },
  );
  expect(shown).toBe("$B$1:$C$1048576$B$1\n$C$3:$D$4$C$3\n$A$1Two");
  const result = runMacro('Sub Main()\nRange("C3:D4").Select\nEnd Sub', { model: book() });
  expect(result).toMatchObject({ changed: 0, activeSheet: 0, activeCell: "C3" });
});

test.each([
  ['Rows(2).RowHeight = 30\nMsgBox IsNull(Range("A1:A3").RowHeight)', "True"],
  ['Rows(2).RowHeight = 30\nRows.RowHeight = 20\nMsgBox Range("A1:A3").RowHeight', "20"],
  ["MsgBox Columns(2).ColumnWidth & ActiveSheet.StandardHeight", "1422.5"],
  [
    "Rows(1).RowHeight = 5",
    "ends: Hidden or out-of-range worksheet dimensions are not implemented yet.",
  ],
  ["Rows(1).RowHeight = 410", "1004: Application-defined or object-defined error"],
  [
    "Columns(1).ColumnWidth = 150",
    "ends: Hidden or out-of-range worksheet dimensions are not implemented yet.",
  ],
  ['Rows("1:20001").RowHeight = 20', "ends: Resize up to 20,000 rows or columns at once."],
  ['For Each r In Range("A1:C2").Rows\nMsgBox r.Address\nNext', "$A$1:$C$1\n$A$2:$C$2"],
  ["For Each r In ActiveSheet.Rows\nNext", "ends: Enumerate up to 20,000 rows or columns."],
  ["MsgBox Rows.Count & Columns.Count", "104857616384"],
])("%s: %s", (statements, expected) => {
  expect(outcome(statements, { model: book() })).toBe(expected);
});

test.each([
  [".Font.Color = 255\nMsgBox .Font.Color & .Font.Size & .Font.Name", "25511Arial"],
  [".Font.Underline = -4142\nMsgBox .Font.Underline & .Interior.Color", "-414216777215"],
  [".Font.Bold = 1", "5: Use a Boolean formatting value."],
  [".Interior.Color = -1", "5: Use an RGB color."],
  [
    ".Interior.Bold = True",
    "ends: Unsupported formatting property. format.bold cannot be assigned in Tamwick yet.",
  ],
  ['.NumberFormat = "m/d/yy"\nMsgBox .NumberFormat', "m/d/yy"],
  ['.NumberFormat = ""', "5: Use an Excel number format code of 1–256 characters."],
  ['.Cells(1, 1).NumberFormat = "0.00"\nMsgBox IsNull(.NumberFormat) & IsNull(.Text)', "TrueTrue"],
  [
    "MsgBox .NumberFormatLocal",
    "ends: VBA display formatting for this regional profile is not implemented yet.",
  ],
])("the look of cells: %s: %s", (statements, expected) => {
  const source = `With Range("A1:B2")\n${statements}\nEnd With`;
  expect(outcome(source, { model: book(), context: { locale: "de-DE" } })).toBe(expected);
});

test("whole rows get their format as far as anybody would look", () => {
  const { cells } = edited(
    'Rows(1).NumberFormat = "0.00"\nRows(2).Value = Empty\nRange("AB3") = Rows(1).NumberFormat',
  );
  expect(Object.keys(cells)).toHaveLength(27);
  expect([cells.Z1!.format, cells.AB3!.value]).toEqual([{ numberFormat: "number" }, "0.00"]);
  expect(edited("Rows(2).Font.Bold = True", book({ AC9: { value: 1 } })).cells).toHaveProperty(
    "AC2",
  );
});

test("what a macro leaves alone stays shared, and what it was given stays as it was", () => {
  const format = { italic: true };
  const model = book({ A1: { value: 1, format }, A2: { value: 2, format } });
  const { sheets } = runMacro('Sub Main()\nRange("A1").Font.Bold = True\nEnd Sub', { model })
    .model as WorkbookModel;
  expect(sheets[0]!.cells.A1!.format).toEqual({ italic: true, bold: true });
  expect(sheets[0]!.cells.A2).toBe(model.sheets[0]!.cells.A2);
  expect(sheets[1]).toBe(model.sheets[1]);
});

test("a macro may make 50,000 edits", () => {
  const clear = 'Range("A1:A20000").ClearContents\n';
  expect(outcome(clear.repeat(2), { model: book(), maxSteps: 200_000 })).toBe("");
  // Only the next checked edit notices.
  expect(
    outcome(`${clear.repeat(3)}Range("A1").Value = 1`, { model: book(), maxSteps: 200_000 }),
  ).toBe("ends: Macro exceeds the cell-edit limit.");
});
