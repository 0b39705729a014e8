/*
 * Runs short macros against small workbooks and compares the text of their message boxes, or of
 * the error that ended them. The tables cover lookup, A1 and R1C1 notation and refusals, mostly on
 * one shared set of names. Later tests run longer macros, one of them in a session whose module
 * variables outlive a run, to check that name objects follow their records. Several results are
 * joined with & in one message, so an expected text such as "51" is two answers side by side.
 */
import { expect, test } from "vitest";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { frozen } from "../../../../workbook/testing/frozen";
import { validateWorkbook } from "../../../../workbook/validate-workbook";
import { createVbaSession } from "../../../runtime/session";
import { outcome } from "../../../testing/macro-outcome";

/**
 * The third sheet has an apostrophe, so references to it need quotes and a doubled apostrophe.
 */
function book(namedRanges: WorkbookName[] = []): WorkbookModel {
  const sheets = ["Sheet1", "Sheet2", "O'Neil"].map((name) => ({ name, cells: {} }));
  return frozen({ kind: "workbook", sheets, namedRanges });
}

/**
 * The records are out of order on purpose. By index they come as a, b, B and then the two Rates,
 * regardless of case, and Gone is not counted. Rate exists both in the workbook and on Sheet1, to
 * show which of them a lookup prefers.
 */
const rates = book([
  { name: "Rate", sheet: "Sheet1", formula: "=1" },
  { name: "Rate", sheet: "Sheet1", scope: "Sheet1", formula: "=2" },
  { name: "b", sheet: "Sheet2", scope: "Sheet2", formula: "=3" },
  { name: "a", sheet: "Sheet1", ref: "A1:B2" },
  { name: "B", sheet: "Sheet1", formula: "=4" },
  { name: "Gone", sheet: "Sheet1", formula: "=#NAME?", binaryDeleted: true },
]);

// Sheet2 has no Rate of its own, so "Sheet2!Rate" falls back to the workbook's "=1". A worksheet's
// collection ignores the qualifier, which is why "Other!b" is found. The index 2.5 rounds to the
// even 2, and 0 leads to no entry. "51" is five names in the workbook and one on the second sheet.
test.each([
  ['Names("rate")', "=2"], // the active worksheet's own
  ['Names("Sheet2!Rate")', "=1"],
  ['Worksheets(2).Names("Other!b")', "=3"],
  ["Names(1)", "=Sheet1!$A$1:$B$2"],
  ["Names(2.5)", "=3"],
  ["Names(3)", "=4"],
  ["Names(0)", "9: Subscript out of range"],
  ['Names("Gone")', "1004: Application-defined or object-defined error"],
  ["Names(1).Category", "1004: Application-defined or object-defined error"],
  ["Names(1).Constructor", "438: Application-defined or object-defined error"],
  ["Names.Count & Worksheets(2).Names.Count", "51"],
  ['Names("Sheet1!Rate").Name & Names("B").Index', "Sheet1!Rate3"],
])("%s is %s", (name, expected) => {
  expect(outcome(`MsgBox ${name}`, { model: rates })).toBe(expected);
});

// Seen from A1, the row of b$2 is fixed and its column is one to the right, hence R2C[1]; c4 is
// three down and two across, hence R[3]C[2]. A Range argument turns into absolute references
// wherever the active cell is. Text inside quotes stays as it is, although it looks like a cell.
test.each([
  // what is written, the active cell, how it reads in A1 and in R1C1 notation
  ['"=A1"', "B2", "=Sheet1!A1", "=Sheet1!R[-1]C[-1]"],
  ['"=sheet2!b$2:c4"', "A1", "=sheet2!B$2:C4", "=sheet2!R2C[1]:R[3]C[2]"],
  [`"=SUM('O''Neil'!$A$1,1)"`, "A1", "=SUM('O''Neil'!$A$1,1)", "=SUM('O''Neil'!R1C1,1)"],
  ['Range("B2:C3")', "C9", "=Sheet1!$B$2:$C$3", "=Sheet1!R2C2:R3C3"],
  ["5", "A1", "=5", "=5"],
  ["True", "A1", "=TRUE", "=TRUE"],
  [`"=""A1""&Local"`, "A1", '="A1"&Sheet1!Local', '="A1"&Sheet1!Local'],
])("%s seen from %s is %s or %s", (written, activeCell, a1, r1c1) => {
  // Local belongs to Sheet1, so a workbook-wide formula that uses it must come back with the sheet
  // in front.
  const model = book([{ name: "Local", sheet: "Sheet1", scope: "Sheet1", formula: "=1" }]);
  const statements = `Set n = Names.Add("Total", ${written})
MsgBox n.RefersTo
MsgBox n.RefersToR1C1`;
  expect(outcome(statements, { model, context: { activeCell } })).toBe(`${a1}\n${r1c1}`);
});

// One row above the first wraps round to row 1048576. There is no row 0, so R0C1 is taken for a
// name, whereas a row or an offset beyond the sheet is an error.
test.each([
  ["=Sheet1!R2C3", "=Sheet1!$C$2"],
  ["=R[-1]C", "=Sheet1!A1048576"],
  ["=R0C1", "=R0C1"], // a name
  ["=R2000000C1", "ends: Name reference is outside worksheet limits."],
  ["=R[1048576]C", "ends: Name reference offset is outside worksheet limits."],
  ["=!R1C1", "ends: Unsupported named-formula syntax."],
])("%s in R1C1 notation is %s", (written, expected) => {
  // Add returns the new name, and the message box shows its default value, the A1 formula.
  const statements = `MsgBox Names.Add("Total", RefersToR1C1:="${written}")`;
  expect(outcome(statements, { model: book() })).toBe(expected);
});

// The expected texts are only parts of the outcome. In the last case the underscore keeps names
// such as n1_ from being cell addresses, and the names already in the book make the loop cross 200
// before it ends.
test.each([
  ['Names.Add "A1", "=1"', "1004: Use a unique name within its scope, beginning with a letter,"],
  ['Names.Add "x", "5"', "1004: Use a formula beginning with = and an existing worksheet."],
  ['Names.Add "x", "=!A1"', "1004: This API does not accept worksheet-relative ! references."],
  ['Names.Add "Nowhere!x", "=1"', "1004: Application-defined"],
  ['Names.Add "x", "=1", MacroType:=1', "ends: Excel 4 macro/function names are not supported"],
  ['Names.Add "x"', "1004: Application-defined"],
  ['Names("a").Name = "Sheet2!a"', "1004: Application-defined"],
  ['Names("a").Index = 2', "438: "],
  ['Set n = Names("a")\nn.Delete\nMsgBox n.Name', "438: Object doesn't support this property"],
  ['MsgBox Range("A1").Name', "1004: Application-defined"],
  ['For i = 1 To 200\nNames.Add "n" & i & "_", "=1"\nNext', "5: Use up to 200 workbook names."],
])("%s fails: %s", (statements, expected) => {
  expect(outcome(statements, { model: rates })).toContain(expected);
});

/** Runs the procedures of one project on each other's results. */
function session(source: string) {
  const project = createVbaSession({ modules: [{ name: "M", type: "standard", source }] });
  return (name: string, model: WorkbookModel) => {
    const result = project.run(`M.${name}`, model);
    const texts = result.messages.map(({ text }) => text);
    return { model: validateWorkbook(result.model as WorkbookModel), texts };
  };
}

// Changes the sheet's name, the name itself, its comment and its formula in turn while one
// variable holds the object. Adding Area again takes the comment from the record it replaces;
// adding it after Delete takes the one that the deletion put aside.
test("a name keeps its object while it changes, also from run to run", () => {
  const run = session(`Dim kept, area
Sub First()
Set kept = Range("A1:B2").Name
Set area = Worksheets(2).Range("C3").Font
Worksheets(1).Name = "New"
kept.Name = "Area"
kept.Comment = "mine"
MsgBox kept.RefersTo & (kept Is Names("Area"))
End Sub
Sub Again()
Names.Add "Area", "=5"
MsgBox kept & kept.Comment
kept.Delete
Names.Add "Area", "=6"
MsgBox Names("Area").Comment
MsgBox area.Parent.Address & area.Parent.Parent.Name
End Sub`);
  const first = run("First", rates);
  expect(first.texts).toEqual(["=New!$A$1:$B$2True"]);
  // The user has moved a worksheet meanwhile.
  const { sheets, ...rest } = structuredClone(first.model);
  // The clone has equal records but new identities, and Sheet2 moves from second to third place.
  // The kept objects can be found again neither by identity nor by position.
  const moved = { ...rest, sheets: [sheets[0]!, sheets[2]!, sheets[1]!] };
  // The kept cell still reports Sheet2, not the sheet that now stands second.
  expect(run("Again", moved).texts).toEqual(["=5mine", "mine", "$C$3Sheet2"]);
});

// The qualified lookup yields the workbook's Rate, but Sheet1 is active and has its own, so that
// one becomes "=9" and the other stays "=1".
test("writing the workbook's name changes the one that the active worksheet has", () => {
  const statements = `Names("Sheet2!Rate").RefersTo = "=9"
MsgBox Names("Sheet1!Rate") & Names("Sheet2!Rate")`;
  expect(outcome(statements, { model: rates })).toBe("=9=1");
});

// The cell gives 7*2 = 14, then 8*2 = 16 without being written again. The last message joins the
// rewritten formula =Everything*2 and the unchanged 16.
test("formulas see a name at once, and follow it", () => {
  const statements = `Names.Add "Total", "=7"
Range("A1").Formula = "=Total*2"
MsgBox Range("A1").Value
Names("Total").RefersTo = 8
MsgBox Range("A1").Value
Names("Total").Name = "Everything"
MsgBox Range("A1").Formula & Range("A1").Value`;
  expect(outcome(statements, { model: book() })).toBe("14\n16\n=Everything*216");
});
