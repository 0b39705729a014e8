/*
 * Feeds small pieces of VBA to parseVbaModule and compares what comes back. Most cases are
 * statements that body wraps in a Sub; those about module heads, procedures and classes go to
 * parse directly. Trees are compared as bracketed text made by written, as lists of statement
 * types, or by a few chosen properties. Refused source is checked by the text of its error, which
 * often includes the line.
 */
import { expect, test } from "vitest";
import { parseVbaModule } from "./parse-module";
import type { Argument, Expression, Statement } from "./syntax-tree";

/**
 * Every test module is called Module1, which is why messages begin with that name. The namespace
 * is in lower case, as parseVbaModule expects it.
 */
function parse(source: string, type: "standard" | "class" = "standard") {
  return parseVbaModule({
    name: "Module1",
    type,
    source,
    compilerConstants: {},
    typeNamespaces: ["module1"],
  });
}

function body(statements: string): readonly Statement[] {
  return parse(`Sub Main()\n${statements}\nEnd Sub`).procedures[0]!.body;
}

/** An expression with all its brackets. */
function written(node: Argument): string {
  switch (node.type) {
    case "numeric":
    case "date":
      return node.raw;
    case "literal":
      return JSON.stringify(node.value);
    case "name":
      return node.name;
    case "member":
      // A member of the With object is written with a bare point, so .Name gives .name.
      return `${node.target.type === "with" ? "" : written(node.target)}.${node.name}`;
    case "call":
      // Square brackets keep an argument list apart from the round ones, which show how operators
      // group.
      return `${written(node.target)}[${node.args.map(written).join(",")}]`;
    case "unary":
      return `(${node.op} ${written(node.value)})`;
    case "binary":
      return `(${written(node.left)} ${node.op} ${written(node.right)})`;
    case "namedArgument":
      return `${node.name}:=${written(node.value)}`;
    case "new":
      return `new ${node.name}`;
    // An omitted argument ends up here and is written as omitted.
    default:
      return node.type;
  }
}

test.each([
  ["a + b * c ^ d ^ e", "(a + (b * (c ^ (d ^ e))))"],
  ["-x ^ 2", "(- (x ^ 2))"],
  ["Not a = b And c", "((not (a = b)) and c)"],
  ["a & b + c", "(a & (b + c))"],
  ["a Mod b \\ c", "(a mod (b \\ c))"],
  ["a - b - c", "((a - b) - c)"],
  ["x.y(1).z", "x.y[1].z"],
  ["a = b = c", "((a = b) = c)"],
  ['"say ""hi"""', '"say \\"hi\\""'],
  ["&HFFFF& + 1.5E+3", "(&HFFFF + 1.5E+3)"],
])("%s reads as %s", (source, tree) => {
  // The cast is needed because a Statement may be of a type without a value; an assignment has
  // one.
  const [statement] = body(`r = ${source}`);
  expect(written((statement as { value: Expression }).value)).toBe(tree);
});

// Each row holds the source, the call's target and its arguments. Show (a) alone is a call with an
// argument list and stays whole in the target, while in Show (a) + 1 the parentheses are part of
// the first argument.
test.each([
  ["Debug.Print -1", "debug.print", "(- 1)"], // and doesn't subtract
  ['MsgBox ("Hi"), vbOKOnly', "msgbox", '"Hi",vbokonly'],
  ["Show (a) + 1", "show", "(a + 1)"],
  ["Show (a)", "show[a]", ""],
  ["Call Show(a, b)", "show[a,b]", ""],
  ["Show a:=1, , 3", "show", "a:=1,omitted,3"],
  ["Show a,", "show", "a,omitted"],
  ["list(1).Add 5", "list[1].add", "5"],
  ["With x\nDebug.Print .Name\nEnd With", "debug.print", ".name"],
  ["With x\n.Add .Name, .Size\nEnd With", ".add", ".name,.size"],
  ["With x\nDebug _\n  .Print 5\nEnd With", "debug.print", "5"], // a new line goes on
  ["x .Add 5", "x.add", "5"], // as nothing else could be meant
])("%j calls %s with %s", (source, target, args) => {
  const [first] = body(source);
  // The rows with a With block test the call inside it, not the block.
  const call = first!.type === "with" ? first!.body[0] : first;
  expect(call?.type).toBe("invoke");
  // The expectation above has thrown if this is another statement; the test here narrows the type
  // for the compiler.
  if (call?.type !== "invoke") return;
  expect([written(call.target), call.args.map(written).join(",")]).toEqual([target, args]);
});

const types = (statements: string) => body(statements).map(({ type }) => type);

test("a label stands first on its line, and a number needs no colon", () => {
  // Refresh has a colon behind it but doesn't start the line, so it is a call. In the next case it
  // comes first and becomes a label.
  expect(types("a = 1: Refresh: b = 2")).toEqual(["assign", "invoke", "assign"]);
  expect(types("Refresh: b = 2")).toEqual(["label", "assign"]);
  expect(types("10 x = 1\n20: y = 2\n30")).toEqual(["label", "assign", "label", "assign", "label"]);
  // Do is a keyword, so its colon separates statements and makes no label.
  expect(types("Do: x = 1: Loop")).toEqual(["do"]);
});

test("a remark ends with its line, wherever it stands", () => {
  // The remark swallows the colon and x = 1 with it, and leaves one empty statement.
  expect(types("Rem first: x = 1\ny = 2")).toEqual(["empty", "assign"]);
  // Neither Dim b nor the remark within the Enum may count, which leaves the member A and the
  // variable x.
  const { enums, globals } = parse("Rem a: Dim b\nEnum E\nRem c: d\nA\nEnd Enum\nDim x");
  expect([enums[0]!.members.length, globals.length]).toEqual([1, 1]);
});

test("statements keep the lines of the source", () => {
  const source = "#If Mac Then\nx = 1\n#Else\n\na = 1 + _\n  2\n#End If\nb = 2";
  expect(body(source).map(({ line }) => line)).toEqual([6, 9]);
});

// Only the properties given here are compared. An empty object stands for any node, but a list
// must have the same length.
test.each([
  ["If a Then b = 1 Else b = 2", { branches: [{ body: [{ type: "assign" }] }], otherwise: [{}] }],
  ["If a Then\nElseIf b Then\nc = 1\nElse\nEnd If", { branches: [{ body: [] }, { body: [{}] }] }],
  ["While a\nWend", { type: "do", before: { mode: "while" } }],
  ["Do\nLoop Until a", { type: "do", after: { mode: "until" } }],
  ["For i = 1 To 3\nNext i", { step: { type: "numeric", raw: "1" } }],
  [
    "Select Case x\nCase 1 To 3, Is > 10\nCase Else\nEnd Select",
    { branches: [{ cases: [{ op: "range" }, { op: ">" }] }], otherwise: [] },
  ],
  ["On Error GoTo 0", { mode: "off" }],
  ["On x GoSub a, 20", { subroutine: true, labels: ["a", "20"] }],
  ["Resume 0", { mode: "retry", label: null }],
  ["If a Then Resume Else b = 1", { branches: [{ body: [{ mode: "retry" }] }], otherwise: [{}] }],
  ["ReDim Preserve r(2).items(1 To n)", { preserve: true, items: [{ bounds: [{ lower: {} }] }] }],
])("%j", (source, statement) => {
  expect(body(source)[0]).toMatchObject(statement);
});

test.each([
  ["If a Then b: c", "Module1:2: Use block If for multiple conditional statements"],
  ["For i = 1 To 2\nNext j", "Module1:3: Next variable does not match For"],
  ["ReDim a()", "Module1:2: ReDim needs bounds"],
  ["Dim x As Decimal", "Module1:2: Decimal is a Variant subtype; use CDec instead"],
  ["Dim s As String * 10", "Module1:2: Unexpected *"],
  ["On Error GoTo -1", "Module1:2: Expected an error-handler label"],
  ["For i = 1 To 2\nIf a Then\nb = 1\nNext", "Module1:6: Expected if"],
  ["Do\nEnd\nLoop", "Module1:3: Unsupported VBA statement end"],
  ["Open f", "Module1:2: Unsupported VBA statement open"],
  ["Exit Select", "Module1:2: Unsupported Exit target"],
  ["x = d!Total", "Unsupported VBA character at line 2"],
  ["x = [A1]", "Unsupported VBA character at line 2"],
  ['x = "a', "Unclosed VBA string at line 2"],
  ["x = 1.5%", "Invalid integer literal type-declaration character at line 2"],
  [`x = ${"(".repeat(64)}1${")".repeat(64)}`, "Module1:2: Expression nesting exceeds 64 levels"],
  [
    `x = 1${" + 1".repeat(1_001)}`,
    "Module1:2: This expression is too long. Split it into several statements",
  ],
  [
    `x${".y".repeat(1_002)} = 1`,
    "Module1:2: This expression is too long. Split it into several statements",
  ],
  ["If a Then\n".repeat(65), "VBA statement nesting exceeds 64 levels."],
])("%j is refused", (source, message) => {
  expect(() => body(source)).toThrow(message);
});

test("64 statements may stand in each other", () => {
  // The innermost block has 64 statements around it, which is the limit. Only the outermost If is
  // counted in the result.
  expect(body(`${"If a Then\n".repeat(64)}${"End If\n".repeat(64)}`)).toHaveLength(1);
});

test("a module's head says who sees what", () => {
  // The rest of the parsed module is gathered in options, which holds its name and type as well.
  const { globals, records, enums, ...options } = parse(
    `Option Explicit
     Option Base 1
     Option Compare Text
     Public Const A = 1, B = 2
     Const C$ = "x"
     x As Long
     Private Type Pair
       Rem a remark
       rem As Long
       names(1 To 3) As String * 10
     End Type
     Enum Colour
       Red
       Green = 5
     End Enum`,
  );
  expect(options).toMatchObject({ explicit: true, optionBase: 1, compareText: true });
  // The kind is that of the first item: A has none, C$ gets its kind from the character, and x
  // without Dim is public.
  expect(globals.map(({ visibility, items }) => [visibility, items[0]!.kind])).toEqual([
    ["public", undefined],
    ["private", "string"],
    ["public", "long"],
  ]);
  // Rem a remark is skipped, while rem As Long declares a field of that name.
  expect(records[0]!.fields.map(({ name }) => name)).toEqual(["rem", "names"]);
  expect(enums[0]!.members.map(({ value }) => value && written(value))).toEqual([null, "5"]);
});

test("the user may run public Subs without parameters", () => {
  const entries = (source: string) =>
    parse(source)
      .procedures.filter(({ entry }) => entry)
      .map(({ name }) => name);
  const source =
    "Sub A()\nEnd Sub\nPrivate Sub B()\nEnd Sub\nSub C(x)\nEnd Sub\nFunction D()\nEnd Function";
  // B is private, C has a parameter and D is a Function, which leaves A.
  expect(entries(source)).toEqual(["a"]);
  expect(entries(`Option Private Module\n${source}`)).toEqual([]);
});

// These stand outside procedures and need parse. Declare isn't known there, so it is read as the
// name of a variable, and PtrSafe behind it is unexpected.
test.each([
  ["Sub S(ParamArray a)\nEnd Sub", "ParamArray must be the final Variant array"],
  ["Sub S(Optional x, ParamArray a())\nEnd Sub", "ParamArray must be the final Variant array"],
  ["Sub S(ByVal a())\nEnd Sub", "Typed array parameters must use ByRef"],
  ["Sub S$()\nEnd Sub", "Only value-returning procedures"],
  ['Private Declare PtrSafe Function F Lib "a" ()', "Unexpected ptrsafe"],
  ["Option Base 2", "Option Base must be 0 or 1"],
  ["Type T\nEnd Type", "A Type requires at least one field"],
])("%j is refused", (source, message) => {
  expect(() => parse(source)).toThrow(message);
});

test("a class has one default member", () => {
  const mark = (name: string, id = "0") => `Attribute ${name}.VB_UserMemId = ${id}`;
  // Only the number 0 makes a default member, and the name comes back in lower case.
  expect(parse(`${mark("Value")}\n${mark("Item", "-4")}`, "class").defaultMember).toBe("value");
  expect(() => parse(`${mark("A")}\n${mark("B")}`, "class")).toThrow("only one default member");
  // 1e3 isn't written as plain digits, so the line is refused although it mentions the attribute.
  expect(() => parse(mark("A", "1e3"), "class")).toThrow("Invalid VBA member dispatch attribute.");
});
