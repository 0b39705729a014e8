import { expect, test } from "vitest";
import { messagesOf, shown } from "../../testing/run-macro";

function outcome(statements: string): unknown {
  try {
    return shown(statements);
  } catch (error) {
    return (error as Error).message.replace(/^VBA line \d+: /, "");
  }
}

test.each([
  ['x = "abcdef"\nMid(x, 2, 3) = "XY"\nDebug.Print x', ["aXYdef"]], // the shortest of all three
  ['x = "abc"\nMid(x, 3) = "XYZ"\nDebug.Print x', ["abX"]],
  ['x = "abc"\nMid(x, 4) = "X"', "Invalid procedure call or argument"],
  ["Dim n As Long\nMid(n, 1) = 5", "Mid statement requires a String or Variant variable."],
  ["Dim a(3) As Long\na(2) = 2.5\nDebug.Print a(2)", ["2"]],
  ["Dim a(3) As Long\na(4) = 1", "Subscript out of range"],
  ["Dim a(3)\na(1.5) = 7\nDebug.Print a(2)", ["7"]], // halves go to the even index
  ["Date = 5", "Changing the system clock is not implemented."],
  ["Err.Number = 5\nErr.Description = 12\nDebug.Print Err.Number, Err.Description", ["5 12"]],
  ["Dim d As Object\nSet d = New Dictionary\nd(1) = 2\nDebug.Print d(1), d.Count", ["2 1"]],
  ["Dim d As Object\nSet d = New Dictionary\nd = 5", "Wrong number of arguments"],
  ["Dim o As Object\no.Name = 1", "Object variable or With block variable not set"],
  ["x.Name = 1", "Object required for name"],
  ["xlPortrait = 1", "An Office enumeration constant, type or library cannot be assigned."],
])("%j: %j", (statements, expected) => {
  expect(outcome(statements)).toEqual(expected);
});

const counter = {
  name: "Counter",
  type: "class" as const,
  source: `
    Private items(5)
    Public Asked As Long
    Property Get Item(i)
      Item = items(i)
    End Property
    Property Let Item(i, value)
      items(i) = value * 2
    End Property`,
};

test("an object on the left is made once, and its property gets index and value", () => {
  const source = `
    Dim one As Counter
    Sub Main()
      Set one = New Counter
      Find().Item(3) = 5
      Debug.Print one.Item(3), one.Asked
    End Sub
    Function Find() As Counter
      one.Asked = one.Asked + 1
      Set Find = one
    End Function`;
  expect(messagesOf(source, { modules: [counter] })).toEqual(["10 1"]);
});
