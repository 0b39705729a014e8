import { expect, test } from "vitest";
import { shown } from "../../testing/run-macro";

function outcome(statements: string): unknown {
  try {
    return shown(statements);
  } catch (error) {
    return (error as Error).message.replace(/^VBA line \d+: /, "");
  }
}

const lastBoundOnly = "ReDim Preserve can change only the upper bound of the last dimension.";

test.each([
  [
    "Dim a(1 To 3, 1 To 2)\na(2, 1) = 5\na(1, 2) = 6\nb = a\nb(2, 1) = 7\nDebug.Print a(2, 1), b(2, 1), b(1, 2)",
    ["5 7 6"],
  ],
  [
    "ReDim a(1 To 3, 1 To 2)\na(2, 2) = 5\nReDim Preserve a(1 To 3, 1 To 5)\nDebug.Print a(2, 2), a(3, 5) = Empty",
    ["5 True"],
  ],
  ["ReDim a(1 To 3, 1 To 2)\nReDim Preserve a(1 To 4, 1 To 2)", lastBoundOnly],
  [
    "ReDim a(3)\na(3) = 1\nReDim Preserve a(1)\nReDim Preserve a(3)\nDebug.Print a(3) = Empty",
    ["True"],
  ],
  ["ReDim a(1)\nb = a\nReDim Preserve a(2)\na(1) = 5\nDebug.Print b(1) = Empty", ["True"]],
  ["Dim a() As Long\na(0) = 1", "Subscript out of range"],
  ["Dim a(3 To 1)\na(1) = 1", "Subscript out of range"],
  ["Dim a(2)\nReDim a(3)", "Array already dimensioned."],
  ["ReDim a(2)\nFor Each x In a\nReDim a(3)\nNext", "This array is fixed or temporarily locked"],
  ["ReDim a(2)\nFor Each x In a\nExit For\nNext\nReDim a(5)\na(5) = 1\nDebug.Print a(5)", ["1"]],
  ["Dim a(1) As Long\na(1) = 5\nErase a\nDebug.Print a(1)", ["0"]],
  ["ReDim a(1)\nErase a\na(1) = 1", "Subscript out of range"],
  ["Dim a(1) As New Collection\na(1).Add 5\nDebug.Print a(1).Count, a(0).Count", ["1 0"]],
])("arrays: %j: %j", (statements, expected) => {
  expect(outcome(statements)).toEqual(expected);
});

const filled = 'Dim c As New Collection\nc.Add 10, "a"\nc.Add 20\nc.Add 30, "c"\n';

test.each([
  ['Debug.Print c("A"), c(2), c.Item(2.5), c.Count', ["10 20 20 3"]],
  ["c.Add 5, Before:=1\nc.Add 6, , , 1\nDebug.Print c(1), c(2), c(3)", ["5 6 10"]],
  ['c.Add 1, "C"', "This key is already associated with an element of this collection."],
  ["Debug.Print c(0)", "Invalid procedure call or argument"],
  ['Debug.Print c("1")', "Invalid procedure call or argument"], // a key, not a place
  ["c.Add 1, , 1, 1", "Invalid procedure call or argument"],
  ["For Each x In c\nDebug.Print x\nc.Remove 1\nNext", ["10", "20", "30"]],
  [
    "For Each x In c\nIf c.Count < 5 Then c.Add x + 1\nDebug.Print x\nNext",
    ["10", "20", "30", "11", "21"],
  ],
  [
    "c.Add New Collection\nFor Each x In c\nc.Remove 1\nNext",
    "Collection mutation with object or array items during For Each is not implemented yet.",
  ],
])("Collection: %j: %j", (statements, expected) => {
  expect(outcome(filled + statements)).toEqual(expected);
});

const dictionary = 'Dim d As New Dictionary\nd.Add 1, "one"\n';

test.each([
  ["Debug.Print d(1#), d(True), d.Count", ["one  2"]], // reading a missing key adds it
  ["d.Add 1@, 0", "This key is already associated with an element of this collection."],
  ['d(0.1@) = 5\nDebug.Print d(0.1), d.Exists("1")', ["5 False"]],
  ["d.Key(1) = 2\nDebug.Print d(2)", ["one"]],
  ["d.Remove 5", "Element not found"],
  ["d.CompareMode = 1", "Invalid procedure call or argument"],
  ['Dim e As New Dictionary\ne.CompareMode = 1\ne("a") = 1\nDebug.Print e("A"), e.Count', ["1 1"]],
  [
    "For Each k In d\nd.Add 2, 2\nNext",
    "Collection mutation during For Each is not implemented yet.",
  ],
  ["For Each k In d\nd(k) = 5\nNext\nDebug.Print d(1)", ["5"]],
  ["ReDim a(1)\na(1) = 5\nSet d(2) = d\nd(3) = a\na(1) = 6\nDebug.Print d(3)(1)", ["5"]],
  ["Debug.Print d.Nothing1", "Application-defined or object-defined error"],
])("Dictionary: %j: %j", (statements, expected) => {
  expect(outcome(dictionary + statements)).toEqual(expected);
});
