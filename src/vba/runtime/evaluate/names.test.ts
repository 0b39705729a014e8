import { expect, test } from "vitest";
import { messagesOf, runMacro, shown } from "../../testing/run-macro";

const failure = (run: () => unknown) => {
  try {
    return run();
  } catch (error) {
    return (error as Error).message;
  }
};

test("names that nothing declares are new variables, unless they are called", () => {
  expect(shown("Debug.Print x = 0, constructor = Empty, wdFoo = 0")).toEqual(["True True True"]);
  expect(
    messagesOf("Sub Main()\nFill result\nDebug.Print result\nEnd Sub\nSub Fill(a)\na = 5\nEnd Sub"),
  ).toEqual(["5"]);
  expect(failure(() => shown("On Error Resume Next\nDebug.Print Sume(1)"))).toBe(
    "VBA line 3: Variable not defined: sume",
  );
  expect(failure(() => shown("Refresh"))).toBe("VBA line 2: Variable not defined: refresh");
  expect(failure(() => messagesOf("Option Explicit\nSub Main()\nx = 1\nEnd Sub"))).toBe(
    "VBA line 3: Variable not defined: x",
  );
  expect(failure(() => shown("Debug.Print Int(Rnd * 6)"))).toBe(
    "VBA line 2: VBA rnd is not implemented.",
  );
});

test("a variable exists from the first line on, and Static ones stay", () => {
  expect(shown("Debug.Print n\nIf False Then\nDim n As Long\nEnd If")).toEqual(["0"]);
  const counting = `
    Sub Main()
      Count: Count: Count
    End Sub
    Sub Count()
      Static n As Long
      n = n + 1
      Debug.Print n
    End Sub`.replace("Count: Count: Count", "Count\nCount\nCount");
  expect(messagesOf(counting)).toEqual(["1", "2", "3"]);
});

test("the nearest declaration wins", () => {
  const other = {
    name: "Other",
    type: "standard" as const,
    source: `
      Public total As Long
      Public Enum Colour
        Red = 7
      End Enum
      Public Const Site = "Other " & Town
      Public Const Town = "Ulm"
      Private secret As Long
      Public Function Round(n)
        Round = "mine"
      End Function`,
  };
  const run = (source: string) => failure(() => messagesOf(source, { modules: [other] }));
  expect(
    run("Sub Main()\ntotal = 5\nDebug.Print total, Other.total, Red, Colour.Red\nEnd Sub"),
  ).toEqual(["5 5 7 7"]);
  expect(run("Dim total\nSub Main()\ntotal = 5\nDebug.Print total, Other.total\nEnd Sub")).toEqual([
    "5 0",
  ]);
  expect(run("Sub Main()\nDebug.Print Round(1.5), VBA.Round(1.5)\nEnd Sub")).toEqual(["mine 2"]);
  // Each constant is worked out in its own module, even if it needs a later one.
  expect(run('Const Greeting = "Dear " & Site\nSub Main()\nDebug.Print Greeting\nEnd Sub')).toEqual(
    ["Dear Other Ulm"],
  );
  expect(run("Sub Main()\nDebug.Print Other.secret\nEnd Sub")).toBe(
    "VBA line 2: Private module variable is not accessible.",
  );
  expect(run("Sub Main()\nRed = 1\nEnd Sub")).toBe(
    "VBA line 2: A VBA enumeration constant cannot be changed.",
  );
});

test.each([
  ["Dim n As Integer: n = 2.5", "2"],
  ['Dim n As Integer: n = "12"', "12"],
  ['Dim n As Integer: n = "x"', "VBA line 2: Type mismatch"],
  ["Dim n As Integer: n = 40000", "VBA line 2: Overflow"],
  ["Dim n As Integer: n = Null", "VBA line 2: Invalid use of Null"],
  ["Dim n As Integer: n = Empty", "0"],
  ["Dim n As String: n = True", "True"],
  ['Dim n As Boolean: n = "FALSE"', "False"],
  ["Const n = 1: n = 2", "VBA line 2: A VBA constant cannot be changed."],
  ["Dim n As New Long", "As New requires a declared creatable class, Collection or Dictionary"],
])("%s leaves %s", (declaration, text) => {
  expect([failure(() => shown(`${declaration}\nDebug.Print n`))].flat()).toEqual([text]);
});

test("a run that may use its whole budget succeeds, and one unit less fails", () => {
  const source = "Sub Main()\nDebug.Print 1 + 2\nEnd Sub";
  const { steps } = runMacro(source);
  expect(runMacro(source, { maxSteps: steps }).steps).toBe(steps);
  expect(() => runMacro(source, { maxSteps: steps - 1 })).toThrow(
    "VBA line 2: VBA instruction limit reached; no changes were applied.",
  );
});
