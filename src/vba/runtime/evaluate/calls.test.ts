import { expect, test } from "vitest";
import { messagesOf } from "../../testing/run-macro";

/** What Main shows, or what stopped it. */
function outcome(main: string, procedures: string): unknown {
  try {
    return messagesOf(`Sub Main()\n${main}\nEnd Sub\n${procedures}`);
  } catch (error) {
    return (error as Error).message.replace(/^VBA line \d+: /, "");
  }
}

const raise = "Sub Raise(n)\nn = n + 1\nEnd Sub";
const typed = "Sub Raise(n As Long)\nn = n + 1\nEnd Sub";

test.each([
  ["x = 1\nRaise x\nDebug.Print x", raise, ["2"]],
  ["x = 1\nRaise (x)\nDebug.Print x", raise, ["1"]], // brackets make a copy
  ["x = 1\nCall Raise(x)\nDebug.Print x", raise, ["2"]],
  ["x = 1\nCall Raise((x))\nDebug.Print x", raise, ["1"]],
  ["Dim a(2)\nRaise a(1)\nDebug.Print a(1)", raise, ["1"]],
  ["Dim x As Integer\nRaise x", typed, "ByRef argument type mismatch: n"],
  ["Dim x As Integer\nRaise x + 0\nDebug.Print x", typed, ["0"]],
  ["Raise", raise, "Missing VBA argument n"],
  ["Raise 1, 2", raise, "Wrong number of arguments"],
  ["Raise m:=1", raise, "Named argument not found: m"],
])("%j of %j: %j", (main, procedure, expected) => {
  expect(outcome(main, procedure)).toEqual(expected);
});

const show = "Sub Show(a, Optional b = a + 1, Optional c)\nDebug.Print a, b, IsMissing(c)\nEnd Sub";

test.each([
  ["Show 1", ["1 2 True"]], // a default may name an earlier parameter
  ["Show 1, , 3", ["1 2 False"]],
  ["Show b:=5, a:=4", ["4 5 True"]],
  ["Show a:=1, 2", "Positional arguments must precede named arguments."],
  ["Show 1, a:=2", "Argument supplied more than once."],
])("%s: %j", (call, expected) => {
  expect(outcome(call, show)).toEqual(expected);
});

test.each([
  ["Optional c", "Last c", ["True"]],
  ["Optional ByVal c", "Last c", ["True"]],
  ["Optional c", "Last (c)", "Optional argument was not supplied."],
  ["ByVal c", "Last c", "Optional argument was not supplied."],
  ["Optional ByVal c As Long", "Last c", "Optional argument was not supplied."],
])("what was left out has no value, but %s gets it by %s", (parameter, statement, expected) => {
  const last = `Sub Last(${parameter})\nDebug.Print IsMissing(c)\nEnd Sub`;
  expect(outcome("First", `Sub First(Optional c)\n${statement}\nEnd Sub\n${last}`)).toEqual(
    expected,
  );
});

test("the rest of the arguments become an array", () => {
  const count = "Sub Count(ParamArray all())\nDebug.Print LBound(all), UBound(all)\nEnd Sub";
  expect(outcome("Count\nCount 1, 2", count)).toEqual(["0 -1", "0 1"]);
  expect(outcome("Count all:=1", count)).toBe(
    "Named arguments are not available for this procedure.",
  );
});

test("functions call themselves by name, and give what was assigned to it", () => {
  const factorial =
    "Function F(n) As Double\nIf n < 2 Then F = 1 Else F = n * F(n - 1)\nEnd Function";
  expect(outcome("Debug.Print F(5)", factorial)).toEqual(["120"]);
  expect(outcome("Debug.Print F(33)", factorial)).toBe("VBA call-depth limit reached.");
  expect(outcome("Debug.Print F(31)", factorial)).toHaveLength(1);
  const walk = "Function Walk(n)\nDebug.Print n\nIf n > 0 Then Walk n - 1\nEnd Function";
  expect(outcome("Walk 2", walk)).toEqual(["2", "1", "0"]);
  expect(outcome("Debug.Print G", "Function G() As Long\nEnd Function")).toEqual(["0"]);
});

test("an array stays in place while somebody writes to its element", () => {
  const grow = "Sub Grow(x)\nReDim a(5)\nEnd Sub";
  expect(outcome("ReDim a(2)\nGrow a(1)", `${grow}\n`)).toEqual([]); // that one is its own
  const shared = messages(`
    Dim a()
    Sub Main()
      ReDim a(2)
      On Error Resume Next
      Grow a(1)
      Debug.Print Err.Number
      ReDim a(3)
      Debug.Print UBound(a)
    End Sub
    ${grow}`);
  expect(shared).toEqual(["10", "3"]);
});

function messages(source: string): string[] {
  return messagesOf(source);
}

test("a message holds 2,000 characters, and a run 20 messages", () => {
  expect(outcome('Debug.Print 1, "x", True', "")).toEqual(["1 x True"]);
  expect(outcome("For i = 1 To 20\nDebug.Print i\nNext", "")).toHaveLength(20);
  expect(outcome("For i = 1 To 21\nDebug.Print i\nNext", "")).toBe("Too many macro messages.");
  const [long] = outcome("Debug.Print Space(3000)", "") as string[];
  expect(long).toHaveLength(2_000);
});
