import { expect, test } from "vitest";
import { preprocessVba } from "./conditional";

const windows = { platform: "win32", arch: "x64", compilerConstants: { debugmode: 1 } };

/** Which branch of the condition stays. */
function holds(condition: string, before = ""): boolean {
  const source = `${before}#If ${condition} Then\nyes\n#End If`;
  return preprocessVba(source, windows).includes("yes");
}

test.each([
  ["Win64 And VBA7", true],
  ["Mac", false],
  ["DebugMode = 1", true],
  ["Unknown", false],
  ["Not 0 = 1", true], // the comparison binds first
  ["-2 ^ 2 = -4", true],
  ["2 ^ 3 ^ 2 = 512", true],
  ['"A" < "b"', true], // texts compare without capitals
  ['"10" = 10', true],
  ["&HFF = 255", true],
])("#If %s is %s", (condition, expected) => {
  expect(holds(condition)).toBe(expected);
});

test("lines that go leave empty ones, and a source without directives stays as it is", () => {
  const source =
    "#Const A = 2\r\n#If A = 1 Then ' a remark\r\none\r\n#ElseIf A = 2 Then\r\ntwo\r\n#Else\r\nx\r\n#End If\r\nend";
  expect(preprocessVba(source, windows)).toBe("\n\n\n\ntwo\n\n\n\nend");
  expect(preprocessVba("a\r\nb", windows)).toBe("a\r\nb");
});

test("conditions in branches left out are worked out, constants aren't", () => {
  expect(preprocessVba("#If 0 Then\n#Const A = Nowhere\n#End If", windows)).toBe("\n\n");
  expect(() => preprocessVba("#If 0 Then\n#If 1 / 0 Then\n#End If\n#End If", windows)).toThrow(
    /^Division by zero$/,
  );
});

test.each([
  ["#Const A = B", "line 1: Undefined compiler constant b"],
  [
    "#If 0 Then\n#Const Win32 = 1\n#End If",
    "line 2: Cannot redefine built-in compiler constant win32",
  ],
  ["#If 1 Then", "line 1: Missing #End If"],
  ["#If 1 Then\n#Else\n#Else\n#End If", "line 3: Unexpected #Else"],
  ["#If 1\n#End If", "line 1: Expected #If expression Then"],
  ["#EndIf", "line 1: Unsupported directive #EndIf"],
  ["#If f(1) Then\n#End If", "line 1: Only constants and operators are allowed"],
  ["x\n#Const A = 1 + _", "line 2: Invalid directive continuation"],
  ["#If 1 Then\n".repeat(65), "line 65: Conditional nesting limit reached"],
])("%j is refused", (source, message) => {
  expect(() => preprocessVba(source, windows)).toThrow(`Conditional compilation at ${message}`);
});
