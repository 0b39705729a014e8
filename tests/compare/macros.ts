// Works out several hundred expressions as macros and as Basic in LibreOffice. They agree,
// except where the list at the end says why not.

import { createVbaSession } from "../../src/vba/runtime/session";
import { basicResults } from "./lib/other-programs";

/** Puts every argument in the place of "#". */
function each(template: string, ...args: (string | number)[]): string[] {
  return args.map((argument) => template.replaceAll("#", String(argument)));
}

/** Every pair of operands with every operator. */
function combined(operators: readonly string[], operands: readonly string[]): string[] {
  return operators.flatMap((operator) =>
    operands.flatMap((left) => operands.map((right) => `${left} ${operator} ${right}`)),
  );
}

const numbers = ["7", "-2", "2.5", "CSng(1.5)", "CCur(3.25)", "CByte(200)", "100000", "True"];
const texts = ['"a"', '"B"', '"10"', '"9"', '""'];
/** Basic reads no time inside a date's number signs. */
const evening = "(DateSerial(2024, 2, 29) + TimeSerial(18, 30, 5))";
const lastSecond = "(DateSerial(1999, 12, 31) + TimeSerial(23, 59, 59))";
const spring = "(DateSerial(2024, 3, 31) + TimeSerial(6, 0, 0))";
const dates = ["#1/31/2024#", evening, lastSecond, "CDate(-1.25)"];
const intervals = ["yyyy", "q", "m", "y", "d", "w", "ww", "h", "n", "s"];

const expressions = [
  ...combined(["+", "-", "*", "/", "\\", "Mod"], numbers),
  ...combined(["=", "<", ">="], [...numbers.slice(0, 4), '"7"', '"2.5"']),
  ...combined(["=", "<", "&", "+"], texts),
  ...combined(["And", "Or", "Xor", "Eqv", "Imp"], ["6", "3", "-1", "0", "True", "False"]),
  ...each("TypeName(#)", "1 + 1", "1 / 1", "7 \\ 2", "2 ^ 2", "1 + 1.5", "CCur(1) * 2", "1 & 1"),
  ...[
    "-2 ^ 2",
    "2 ^ 3 ^ 2",
    "Not 5",
    "Not True",
    "7 \\ 2 * 2",
    "10 - 4 - 3",
    "1 + 2 & 3",
    "-7 \\ 2",
  ],
  ...each(
    "CStr(#)",
    "0.1 + 0.2",
    "1 / 3",
    "1E+15",
    "123456789012345",
    "0.0001",
    "1E-5",
    "CSng(1 / 3)",
    "2 / 3",
  ),
  ...each("CInt(#)", "2.5", "3.5", "-2.5", "0.4", "40000", '"12"', '"x"', "True"),
  ...each("CLng(#)", "2.5", "-0.5", "1E+10", '"-12.7"'),
  ...each("CByte(#)", "255.4", "256", "-1"),
  ...each("CBool(#)", "0", "5", '"True"', '"no"'),
  ...["Abs", "Int", "Fix", "Sgn"].flatMap((name) => each(`${name}(#)`, "-2.5", "2.5", "0", "7")),
  ...each("Sqr(#)", "2", "-1"),
  ...["Exp(1)", "Log(10)", "Log(0)", "Sin(1)", "Cos(1)", "Tan(1)", "Atn(1)"],
  ...each("Round(#)", "2.5", "3.5", "-2.5", "1.005, 2", "2.345, 2", "1234.5, 0"),
  ...each("Hex(#)", "255", "-1", "65536", "0"),
  ...each("Oct(#)", "8", "-1"),
  ...each("Str(#)", "5", "-5", "0.5", "1.5"),
  ...each("Val(#)", '"12abc"', '" 1 2 "', '"&HFF"', '".5"', '"1e3"', '"x"', '"-7.5"'),
  ...each('Left("Hello", #)', 0, 2, 9),
  ...each('Right("Hello", #)', 0, 2, 9),
  ...each('Mid("Hello", #)', "2", "2, 2", "6", "4, 9"),
  ...each(
    "InStr(#)",
    '"Hello", "l"',
    '4, "Hello", "l"',
    '"Hello", "z"',
    '"Hello", ""',
    '1, "HELLO", "l", 1',
  ),
  ...each("InStrRev(#)", '"Hello", "l"', '"Hello", "l", 3', '"Hello", "z"'),
  ...each("Replace(#)", '"aaaa", "aa", "b"', '"Hello", "l", "L", 1, 1', '"Hello", "L", "x"'),
  ...each("StrComp(#)", '"a", "b"', '"b", "a"', '"a", "A", 1', '"a", "A", 0'),
  ...[
    'UCase("aé1")',
    'LCase("ABC")',
    'Trim("  a ") & "|"',
    'LTrim("  a ") & "|"',
    'RTrim(" a ") & "|"',
  ],
  ...[
    'Len("Hello")',
    'Space(3) & "|"',
    'String(3, "x")',
    'StrReverse("abc")',
    'Asc("A")',
    "Chr(65)",
  ],
  ...['Join(Split("a,b,,c", ","), "-")', 'UBound(Split("a b c"))', 'Split("a b c", " ", 2)(1)'],
  ...combined(["Like"], ['"abc"', '"a*"', '"[a-c]bc"', '"a?c"', '"#"', '"[!a]*"', '"1"']),
  ...["Year", "Month", "Day", "Hour", "Minute", "Second", "Weekday"].flatMap((name) =>
    each(`${name}(#)`, ...dates),
  ),
  ...intervals.flatMap((interval) => [
    ...each(`DatePart("${interval}", #)`, ...dates.slice(0, 3)),
    `DateDiff("${interval}", ${lastSecond}, ${evening})`,
    `CDbl(DateAdd("${interval}", 5, #1/31/2024#))`,
    `CDbl(DateAdd("${interval}", -5, ${spring}))`,
  ]),
  ...each(
    "CDbl(DateSerial(#))",
    "2024, 2, 30",
    "2024, 14, 1",
    "2024, 1, 0",
    "99, 1, 1",
    "29, 1, 1",
  ),
  ...each("CDbl(TimeSerial(#))", "6, 30, 0", "25, 0, 0", "12, 90, 0"),
  ...["MonthName(3)", "MonthName(3, True)", "WeekdayName(1)", "WeekdayName(1, True, 2)"],
  ...[
    "0",
    "0.00",
    "#,##0.00",
    "000",
    "0%",
    "0.0#",
    "#.##",
    "0.00E+00",
    "0;(0);zero",
    "$0.00",
  ].flatMap((mask) =>
    ["1234.567", "-0.5", "0", "2.5"].map((value) => `Format(${value}, "${mask}")`),
  ),
  ...["yyyy-mm-dd", "d mmm yy", "dddd", "hh:nn:ss", "h:nn AM/PM", "mmmm", "q", "ww"].map(
    (mask) => `Format(${evening}, "${mask}")`,
  ),
  ...["Fixed", "Standard", "Percent", "Scientific", "General Number", "Yes/No"].map(
    (name) => `Format(1234.567, "${name}")`,
  ),
  ...[
    'Format("hello", ">")',
    'Format("ab", "@@@@")',
    "FormatNumber(1234.5)",
    "FormatNumber(0.5, 2, 0)",
  ],
  ...["FormatPercent(0.125)", "FormatNumber(-5, 2, -1, -1)"],
  ...each("Pmt(#)", "0.01, 12, 1000", "0.01, 12, 1000, 0, 1", "0, 4, 100"),
  ...["FV(0.01, 12, -100)", "PV(0.01, 12, -100)", "NPer(0.01, -100, 1000)", "Rate(12, -100, 1000)"],
  ...["IPmt(0.01, 3, 12, 1000)", "PPmt(0.01, 3, 12, 1000)", "SLN(2400, 300, 10)"],
  ...["SYD(2400, 300, 10, 2)", "DDB(2400, 300, 10, 2)", "DDB(2400, 300, 10, 10)"],
  ...["IIf(1 > 2, 1, 2)", 'Choose(2, "a", "b")', 'Switch(1 > 2, "a", True, "b")', "RGB(1, 2, 3)"],
  ...each("IsNumeric(#)", '"12"', '"x"', '""', "1.5"),
  ...each("IsDate(#)", '"2/30/2024"', '"2/29/2024"', '"x"'),
  ...each("VarType(#)", "1", "100000", "1.5", '"a"', "True", "#1/1/2024#", "CCur(1)"),
];

/** The text of the expression, or the number of its error. */
const functions = expressions.map(
  (expression) => `Function Result() As String
On Error GoTo failed
Result = CStr(${expression})
Exit Function
failed:
Result = "error " & Err.Number
End Function`,
);

function asMacro(source: string): string {
  const main = `Sub Main()\nDebug.Print Result()\nEnd Sub\n${source}`;
  const session = createVbaSession({ modules: [{ name: "M", type: "standard", source: main }] });
  try {
    const context = { locale: "en-US" };
    return session.run("M.Main", { kind: "text", text: "" }, { context }).messages[0]!.text;
  } catch (error) {
    return (error as Error).message;
  }
}

/** Where both differ on purpose. */
const deliberate: [pattern: RegExp, reason: string][] = [
  [/CCur/, "Basic shows money with all its four places, and cuts what it divides"],
  [/CByte\(200\) [+*] CByte|^100000 \* 100000/, "a kind of numbers doesn't widen by itself"],
  [/\/ CSng|CSng.* \/|^CStr\(CSng/, "a Single stays one, and shows seven digits"],
  [/\/ 100000$|^CStr\(1E/, "very small and very large numbers have an exponent"],
  [/2\.5.* (\\|Mod) |(\\|Mod) 2\.5$/, "halves go to the even number before they divide"],
  [/^C(Int|Lng|Byte)\(/, "halves go to the even number, and words are no numbers"],
  [/^TypeName/, "the kinds of results follow their operators"],
  [/^-2 \^ 2|^2 \^ 3/, "powers bind before a sign, and from the right"],
  [/ 2 & 3$/, "Basic takes the ampersand for a number's type"],
  [/^(Day|Hour)\(CDate\(-1\.25/, "the time of day counts forward on every day"],
  [/^CDbl\(TimeSerial\((25|12, 90)/, "hours and minutes may run over"],
  [/^Format\(0, "#\.##"/, "the point stays"],
  [/^Format\(0, ".*zero/, "Basic reads words in a mask as letters of dates"],
  [/^Format\("ab", "@@@@"/, "every place that takes a character is filled"],
  [/^FormatNumber\(1234/, "thousands are grouped"],
  [/^DateDiff\("n", .*23, 59, 59/, "each new minute counts, not each sixty seconds"],
  [/^Format\(.*"(hh:nn|h:nn|q)/, "n stands for minutes and q for the bare quarter"],
  [/^VarType\(#/, "a date is a date"],
];

/** Long series of operations may end in another last digit. */
function isSame(ours: string, theirs: string | null): boolean {
  if (ours === theirs) return true;
  const [one, other] = [Number(ours), Number(theirs)];
  return theirs !== null && ours.length > 12 && Math.abs(one - other) < 1e-11 * Math.abs(other);
}

const here = functions.map(asMacro);
const there = basicResults(functions.map((source) => `Option VBASupport 1\n${source}`));
let agreeing = 0;
for (const [at, expression] of expressions.entries())
  if (isSame(here[at]!, there[at]!)) agreeing++;
  else if (!deliberate.some(([pattern]) => pattern.test(expression))) {
    process.exitCode = 1;
    console.log(`${expression}: ${here[at]}, LibreOffice ${there[at]}`);
  }
console.log(`${agreeing} of ${expressions.length} expressions agree.`);
