import { expect, test } from "vitest";
import { messagesOf, shown } from "../../testing/run-macro";

function outcome(source: string, run: (source: string) => string[] = shown): unknown {
  try {
    return run(source);
  } catch (error) {
    return (error as Error).message;
  }
}

test.each([
  ["For i = 1 To 3\nNext\nDebug.Print i", ["4"]],
  ["For i = 1 To 0\nDebug.Print 0\nNext\nDebug.Print i", ["1"]],
  ["For i = 3 To 1 Step -1\ni = i - 1\nDebug.Print i\nNext", ["2", "0"]], // the loop sees it
  [
    "For d = #1/30/2024# To #2/1/2024#\nDebug.Print d\nNext",
    ["1/30/2024", "1/31/2024", "2/1/2024"],
  ],
  ["For i = 1 To 2 Step 0\nNext", "VBA line 2: For Step cannot be zero."],
  ["Dim i As Integer\nFor i = 32767 To 40000\nNext", "VBA line 3: Overflow"],
  ["Do\nx = x + 1\nIf x = 3 Then Exit Do\nLoop\nDebug.Print x", ["3"]],
  ["Do Until x = 2\nx = x + 1\nLoop\nDebug.Print x", ["2"]],
  ["While x < 2\nx = x + 1\nWend\nDebug.Print x", ["2"]],
  ["For i = 1 To 2\nDo\nExit For\nLoop\nNext\nDebug.Print i", ["1"]],
  [
    "Select Case 5\nCase 1 To 4\nx = 1\nCase Is > 4, 9\nx = 2\nCase Else\nx = 3\nEnd Select\nDebug.Print x",
    ["2"],
  ],
  ['v = 5\nSelect Case v\nCase ""\nx = 1\nCase Else\nx = 2\nEnd Select\nDebug.Print x', ["2"]],
  ["GoSub a\nDebug.Print x\nExit Sub\na: x = 7\nReturn", ["7"]],
  [
    "For i = 1 To 2\nGoSub a\nNext\nDebug.Print i\nExit Sub\na:\nFor j = 1 To 2\nNext\nReturn",
    ["3"],
  ],
  ["Return", "VBA line 2: Return without GoSub"],
  ["a: GoSub a", "VBA line 2: VBA GoSub return-stack limit reached; no changes were applied."],
  ["On 2 GoTo a, b\na: Debug.Print 1\nb: Debug.Print 2", ["2"]],
  ["On 3 GoTo a\na: Debug.Print 1", ["1"]],
  ["On -1 GoTo a\na: Debug.Print 1", "VBA line 2: Invalid procedure call or argument"],
  ["GoTo a\nFor i = 1 To 2\na: Next", "VBA line 3: For loop not initialized"],
  ["Const c = 1\nFor i = 1 To 2\nConst d = c + 1\nNext\nDebug.Print d", ["2"]],
])("%j: %j", (statements, expected) => {
  expect(outcome(statements)).toEqual(expected);
});

const trapped = "On Error Resume Next\n";

test.each([
  [
    `${trapped}x = 5\nx = 1 / 0\nDebug.Print x, Err.Number, Err.Description`,
    ["5 11 Division by zero"],
  ],
  [`${trapped}If 1 / 0 Then\nDebug.Print 1\nEnd If\nDebug.Print 2`, ["2"]], // the whole block
  [
    `${trapped}x = 1 / 0\nIf Err Then Debug.Print Err\nErr = 0\nDebug.Print Err.Number`,
    ["11", "0"],
  ],
  [`${trapped}Select Case 1 / 0\nCase 1\nDebug.Print 1\nEnd Select\nDebug.Print 2`, ["2"]],
  [`${trapped}For i = 1 To 1 / 0\nDebug.Print 1\nNext\nDebug.Print 2`, ["2"]],
  [`${trapped}10 x = 1 / 0\nDebug.Print 2`, ["2"]],
  [
    `${trapped}Err.Raise 513, , "mine"\nDebug.Print Err.Number, Err.Source, Err.Description`,
    ["513 Module1 mine"],
  ],
  [
    `${trapped}Error 6\nDebug.Print Err.Description\nOn Error GoTo 0\nDebug.Print Err.Number`,
    ["Overflow", "0"],
  ],
  ["On Error GoTo h\nx = 1 / 0\nDebug.Print Err.Number\nExit Sub\nh: Resume Next", ["0"]],
  ["On Error GoTo h\ny = 0\nDebug.Print 4 / y\nExit Sub\nh: y = 2\nResume", ["2"]],
  ["On Error GoTo h\nx = 1 / 0\nExit Sub\nh: x = 1 / 0", "VBA line 5: Division by zero"],
  [
    "On Error GoTo h\nReDim g(1)\nx = 1 / 0\nReDim g(2)\nDebug.Print UBound(g)\nExit Sub\n" +
      "h:\nFor Each v In g\nGoSub s\nNext\ns: Resume Next", // which leaves that loop
    ["2"],
  ],
  ["Resume Next", "VBA line 2: Resume without error"],
  [`${trapped}ReDim a(20000)\nDebug.Print 1`, "VBA line 3: VBA array exceeds 20,000 entries."],
])("%j: %j", (statements, expected) => {
  expect(outcome(statements)).toEqual(expected);
});

test("an error goes up to the first procedure that traps it", () => {
  const source = `
    Sub Main()
      On Error GoTo trapped
      Fail
      Debug.Print "after"
      Exit Sub
    trapped:
      Debug.Print Err.Number
      Resume Next
    End Sub
    Sub Fail()
      Dim i As Integer
      i = 40000
      Debug.Print "never"
    End Sub`;
  expect(messagesOf(source)).toEqual(["6", "after"]);
});

test("a macro that stops says where, also after a call came back", () => {
  const source =
    "Function Two()\nTwo = 2\nEnd Function\nFunction Zero()\nZero = 1 / 0\nEnd Function";
  const modules = [{ name: "Sums", type: "standard" as const, source }];
  const stopped = (statement: string) => () =>
    messagesOf(`Sub Main()\n\n${statement}\nEnd Sub`, { modules });
  expect(stopped("x = Two / 0")).toThrow("VBA line 3: Division by zero");
  expect(stopped("x = Zero")).toThrow("VBA line 5: Division by zero");
});

test.each([
  ["Exit Function", "Exit function does not match the procedure."],
  ["Exit For", "Exit for has no matching loop."],
  ["GoTo nowhere", "VBA label not found: nowhere"],
  ["a:\na:", "Duplicate VBA label a"],
])("%j is refused before anything runs", (statements, message) => {
  expect(outcome(statements)).toBe(message);
});
