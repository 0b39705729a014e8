import { expect, test } from "vitest";
import { shown } from "../../testing/run-macro";

/** The text of an expression, or what stopped it. */
function result(expression: string): string | undefined {
  try {
    return shown(`Debug.Print ${expression}`, { context: { locale: "en-US" } })[0];
  } catch (error) {
    return (error as Error).message.replace(/^VBA line \d+: /, "");
  }
}

const call = "Invalid procedure call or argument";
const count = "Wrong number of arguments";
const isNull = "Invalid use of Null";

test.each([
  ['CInt("2.5")', "2"],
  ['CLng("&H10")', "Type mismatch"],
  ["CInt(CVErr(7))", "7"],
  ['CBool("TRUE"), CBool("0")', "True False"],
  ["CBool(Null)", isNull],
  ['CDate("2/29/2024") + 1', "3/1/2024"],
  ["CStr(CVErr(2042))", "Error 2042"],
  ["Error(11), Error(438)", "Division by zero Application-defined or object-defined error"],
  ["Str(5) & Str(-3) & Str(0.25)", " 5-3 .25"],
  ["Hex(255), Hex(-1), Hex(-1&), Oct(8), Hex(2.5)", "FF FFFF FFFFFFFF 10 2"],
  ["Hex(5000000000#)", "Overflow"],
  ['TypeName(Val("1"))', "Double"],
])("conversions: %s is %s", (expression, expected) => {
  expect(result(expression)).toBe(expected);
});

test.each([
  ["  -1.5e2xyz", "-150"],
  ["1 2 3", "123"],
  ["1d2", "100"],
  ["1E", "1"],
  ["abc", "0"],
  ["1e309", "Overflow"],
  ["&HFFFF", "-1"],
  ["&HFFFF&", "65535"],
  ["&H10000", "65536"],
  ["&HFFFFFFFF", "-1"],
  ["&HFFFFFFFFFFFFFFFF^", "-1"],
  ["&H10000000000000000", "Overflow"],
  ["&O777", "511"],
  ["&O8", "0"],
  ["1.0%", "1"],
  ["1.5%", "Type mismatch"],
  ["40000%", "Overflow"],
  ["1.2345@", "1.2345"],
  ["1.23456@", "Type mismatch"],
])("Val of %j is %s", (text, expected) => {
  expect(result(`Val("${text}")`)).toBe(expected);
});

test.each([
  ['Left("abc", 5), Left("abc", 0) & "|"', "abc |"],
  ['Left("abc", -1)', "Invalid string length."],
  ["Left$(Null, 1)", isNull],
  ["IsNull(Left(Null, 1))", "True"],
  ['Left("abc", Null)', isNull],
  ['Mid("abcdef", 2, 3), Mid("abc", 4) & "|"', "bcd |"],
  ['Mid("abc", 0)', "Invalid Mid position."],
  ['Trim("  a b  ") & "|" & LTrim("  a ") & "|"', "a b|a |"],
  ['String(3, 65), String(3, 321), String(2, "xy")', "AAA AAA xx"],
  ['AscW(ChrW(-1)), Asc("A"), Chr(65)', "-1 65 A"],
  ["Chr(128)", "Character code is outside the supported range."],
  ["StrReverse()", "strreverse needs an argument."],
  ['InStr("abc", "c"), InStr(2, "abcb", "b"), InStr("abc", "")', "3 2 1"],
  ['InStr(, "abc", "b")', "2"],
  ['InStr(1, "ABC", "b", 1), InStr(0, "a", "a")', call],
  ['InStrRev("abcb", "b"), InStrRev("abcb", "b", 3)', "4 2"],
  ['StrComp("a", "B", 1), StrComp("a", "B")', "-1 1"],
  ['Replace("aaaa", "aa", "b"), Replace("aaaa", "aa", "b", 3)', "bb b"],
  ['Replace(Expression:="aAa", Find:="A", Replace:="x", Compare:=1)', "xxx"],
  ['UBound(Split("a,,b", ",")), UBound(Split("")), Split("a,b,c", ",", 2)(1)', "2 -1 b,c"],
  ['Join(Array(1, "x", True), "-")', "1-x-True"],
  ["Len$(1)", "Invalid type declaration character for this intrinsic function."],
  ["Left()", count],
])("texts: %s is %s", (expression, expected) => {
  expect(result(expression)).toBe(expected);
});

test.each([
  ["a*c", "abc", true],
  ["a?c", "abc", true],
  ["[a-c]bc", "abc", true],
  ["a[!x]c", "abc", true],
  ["a[]bc", "abc", true],
  ["a#c", "a1c", true],
  ["a#c", "abc", false],
  ["[!]", "!", true],
  ["[a-]", "-", true],
  ["*a*b*c", "xxaxxbxxc", true],
  ["x[", "abc", false], // the bad list is never reached
  ["*x[", "abc", "Invalid pattern string"],
  ["[c-a]", "abc", "Invalid pattern string"],
])("Like %s: %s is %s", (pattern, text, expected) => {
  const shownAs = typeof expected === "string" ? expected : expected ? "True" : "False";
  expect(result(`"${text}" Like "${pattern}"`)).toBe(shownAs);
});

test.each([
  [
    "DateSerial(2024, 14, 1), DateSerial(2024, 3, 0), DateSerial(99, 13, 1)",
    "2/1/2025 2/29/2024 1/1/2000",
  ],
  ["DateSerial(10000, 1, 1)", call],
  ["TimeSerial(25, 0, 0), CDbl(TimeSerial(-1, 0, 0))", "12/31/1899 1:00:00 AM -1.95833333333333"],
  ['DateAdd("m", 1, #1/31/2024#), DateAdd("yyyy", 1, #2/29/2024#)', "2/29/2024 2/28/2025"],
  ['CDbl(DateAdd("h", 1, CDate(-1.25)))', "-1.29166666666667"],
  ['DateDiff("yyyy", #12/31/2023#, #1/1/2024#), DateDiff("d", #1/1/2024#, #3/1/2024#)', "1 60"],
  ['DateDiff("ww", #1/6/2024#, #1/7/2024#), DateDiff("ww", #1/6/2024#, #1/7/2024#, 2)', "1 0"],
  ['DateDiff("w", #1/1/2024#, #1/14/2024#), DateDiff("x", 1, 2)', call],
  ['DateDiff("s", #1/1/1900#, #1/1/2024#)', "Overflow"],
  [
    'DatePart("ww", #1/1/2021#), DatePart("ww", #1/1/2021#, 2, 2), DatePart("q", #5/1/2024#)',
    "1 53 2",
  ],
  [
    'DatePart("ww", #1/1/2021#, 0)',
    "System-locale VBA week defaults are not implemented yet. Use an explicit first day and first week.",
  ],
  [
    "Weekday(#1/7/2024#), Weekday(#1/7/2024#, 2), WeekdayName(1, True, 2), MonthName(9, True)",
    "1 7 Mon Sep",
  ],
  ['Year(Null) & "", TypeName(Year(1)), Hour(0.75)', " Integer 18"],
  ["Len(Date$), Len(Time$), Now >= Date", "10 8 True"],
])("dates: %s is %s", (expression, expected) => {
  expect(result(expression)).toBe(expected);
});

test.each([
  ['Abs(-5), TypeName(Abs(-5)), Abs("-2")', "5 Integer 2"],
  ["Abs(CInt(-32768))", "Overflow"],
  ['Int(-2.5), Fix(-2.5), Int(-2.5@), Int(CDec("-2.5"))', "-3 -2 -3 -3"],
  [
    'Round(2.5), Round(3.5), Round(2.675, 2), Round(2.345@, 2), Round(CDec("2.345"), 2)',
    "2 4 2.68 2.34 2.34",
  ],
  ["Sgn(-0.0001), Sqr(9), Sqr(-1)", call],
  ["Exp(710)", "Overflow"],
  ["IIf(True, 1, 1 / 0)", "Division by zero"], // both parts are evaluated
  ['Choose(1.5, "x", "y"), IsNull(Choose(3, 1, 2))', "y True"],
  ["Switch(False, 1, True, 2), IsNull(Switch(False, 1))", "2 True"],
  ["Switch(True)", call],
  ["RGB(1, 2, 3), RGB(256, 0, 0)", "RGB needs three numbers from 0 to 255."],
  ["RGB(1, 2, 3, 4)", "RGB needs three numbers from 0 to 255."],
  ["Round()", "round needs an argument."],
  [
    "Pmt(0.01, 12, 1000), Pmt(Rate:=0.01, NPer:=12, PV:=1000, Type:=1)",
    "-88.8487886783417 -87.9690977013284",
  ],
  ["IRR(Array(-1, 2))", "Pass a constructed, one-dimensional Double array."],
  ["LBound(VBA.Array(1)), UBound(Array()), UBound(5)", "Type mismatch"],
  ["LBound(Array(1), 1, 1)", "Type mismatch"],
  ["FormatNumber(2.5, none), FormatNumber(2.5)", "3 2.50"], // an empty variable counts as 0
  ['VBA.Strings.Left$("abc", 1), Math.Round(2.5)', "a 2"],
  ['Conversion.Left("abc", 1)', "Unknown or unsupported VBA function module member left"],
])("numbers and choices: %s is %s", (expression, expected) => {
  expect(result(expression)).toBe(expected);
});

test.each([
  [
    'TypeName(Array()), TypeName(Split("a")), TypeName(Nothing), TypeName(Null)',
    "Variant() String() Nothing Null",
  ],
  ['VarType(Array()), VarType(Split("a")), VarType(1@), VarType(New Collection)', "8204 8200 6 9"],
  ['IsNumeric(""), IsNumeric(Empty), IsNumeric(True), IsNumeric("1e5")', "False True False True"],
  ['IsDate(45000), IsDate("2/30/2024"), IsDate("2/29/2024")', "False False True"],
  ["IsObject(New Collection), IsEmpty(New Collection), IsArray(Array())", "True False True"],
  ["TypeName(VbVarType)", "Expected variable or procedure, not Enum type or Office library"],
])("what a value is: %s is %s", (expression, expected) => {
  expect(result(expression)).toBe(expected);
});

test("messages without a question are shown", () => {
  expect(shown('MsgBox "Hi", vbInformation, "Title"\nMsgBox ("a"), 0')).toEqual(["Hi", "a"]);
  expect(() => shown('x = MsgBox("Sure?", vbYesNo)')).toThrow("interactive choices");
});

test("members can be named by texts", () => {
  const box = {
    name: "Box",
    type: "class" as const,
    source: `
      Private content
      Property Get Total()
        Total = content
      End Property
      Property Let Total(value)
        content = value
      End Property
      Public Sub Reset(n)
        content = n
      End Sub`,
  };
  const use = (statements: string) => shown(`Set b = New Box\n${statements}`, { modules: [box] });
  expect(use('CallByName b, "total", VbLet, 5\nDebug.Print CallByName(b, "TOTAL", VbGet)')).toEqual(
    ["5"],
  );
  expect(use('CallByName b, "Reset", VbMethod, 7\nDebug.Print b.Total')).toEqual(["7"]);
  expect(() => use('CallByName b, "Total", VbMethod')).toThrow("Application-defined");
  expect(() => use('CallByName b, "Total", 3')).toThrow(call);
  expect(
    use('Set d = New Dictionary\nCallByName d, "Item", VbLet, "k", 7\nDebug.Print d("k")'),
  ).toEqual(["7"]);
});
