import fc from "fast-check";
import { expect, test } from "vitest";
import { formulaExpressionText } from "./formula-text";
import { checkedTree } from "../functions/formula-policy";
import { calculatedTree } from "./formula-tree";
import type { BinaryOperator, ErrorLiteral, FormulaAstNode } from "./types";

test.each([
  ["=1+2*3", "(1+(2*3))"],
  ["=1-2-3", "((1-2)-3)"],
  ["=2^3^2", "((2^3)^2)"], // from left to right
  ["=-2^2", "(-(2)^2)"], // the sign binds first
  ["=-5%", "-((5)%)"],
  ["=--1", "-(-(1))"],
  ["=A1:B2%", "(A1:B2)%"],
  ["=-A1:B2", "-(A1:B2)"],
  ["=1<=2<>3", "((1<=2)<>3)"],
  ['=A1&"x"&1+2="y"', '(((A1&"x")&(1+2))="y")'],
  ["=A1:B2:C3", "(A1:B2:C3)"],
  ["=Sheet1!A1:Sheet1!B2", "'Sheet1'!A1:B2"],
  ["=Sheet1!A1:sheet1!B2", "('Sheet1'!A1:'sheet1'!B2)"], // names as written differ
  ["=!A1:!B2", "!A1:!B2"],
  ["=!A1:B2", "!A1:B2"],
  ["=(A1):INDEX(B1:B9,2)", "((A1):INDEX(B1:B9,2))"],
  ["='O''Brien'!$A1", "'O''Brien'!$A1"],
  ["=Übersicht!a$1", "'Übersicht'!A$1"],
  ["=Sheet1!#REF!", "#REF!"],
  ["=Table1[Bob's]*2", "(Table1[Bob's]*2)"],
  ["=A0+XFE1+A1048577+A1.5", "(((A0+XFE1)+A1048577)+A1.5)"], // names
  ["=XFD1048576", "XFD1048576"],
  ["=LOG10(100)", "LOG10(100)"],
  ["=SUM (A1, )", "SUM(A1,)"],
  ["=CONCAT(,)", "CONCAT(,)"],
  ["=NOW( )", "NOW()"],
  ["=_XLFN.concat(true,False)", "CONCAT(TRUE,FALSE)"],
  ["=Sheet1!TRUE", "'Sheet1'!TRUE"],
  ["=1.+.5+1E21+0.00000015", "(((1+0.5)+1e+21)+1.5e-7)"],
  ['="a""b"', '"a""b"'],
  ["=1\u00a0+ 2", "(1+2)"],
])("%s is read as %s", (formula, text) => {
  expect(formulaExpressionText(checkedTree(formula))).toBe(text);
});

test("nodes hold exactly what was written", () => {
  const first = { row: 0, col: 0, lockColumn: true, lockRow: false };
  const last = { row: 1, col: 1, lockColumn: false, lockRow: true };
  expect(checkedTree("=$A1")).toStrictEqual({ kind: "cell", point: first });
  expect(checkedTree("=!$A1:!B$2")).toStrictEqual({
    kind: "range",
    sheet: "",
    first,
    last,
    lastWorksheetRelative: true,
  });
  expect(checkedTree("=TRUE()")).toStrictEqual({ kind: "call", name: "TRUE", args: [] });
});

test.each([
  ["=1=<2", 3],
  ["=A 1", 3],
  ["=Sheet1!Table1[Jan]", 14],
  ["=1+", 3],
  ["=(1+2", 5],
  ["=1)", 2],
  ["=1,2", 2],
  ["=(1,2)", 3],
  ["=#ref!", 1],
  ["=#CALC!", 1],
  ["=Sheet1!5", 8],
  ["=A1:-B1", 4],
  ["=A1%:B1", 4],
  ["=''!A1", 1],
])("%s can't be read at character %d", (formula, character) => {
  expect(() => checkedTree(formula)).toThrow(
    `Unsupported XLSB formula syntax at character ${character}. The original file is unchanged.`,
  );
});

test.each(["=A1:!B2", "=!Total", "=1e999"])("%s can't be read", (formula) => {
  expect(() => checkedTree(formula)).toThrow("Unsupported XLSB formula syntax");
});

test("nesting, arguments and printing have limits", () => {
  const nested = (count: number) => `=${"(".repeat(count)}1${")".repeat(count)}`;
  expect(checkedTree(nested(127)).kind).toBe("group");
  expect(() => checkedTree(nested(128))).toThrow("XLSB formula nesting exceeds 128 levels.");
  expect(checkedTree(`=${"-".repeat(127)}1`).kind).toBe("unary");
  expect(() => checkedTree(`=${"-".repeat(128)}1`)).toThrow("nesting exceeds 128 levels.");

  const call = (args: number) => `=CONCAT(${Array(args).fill("1").join(",")})`;
  expect(checkedTree(call(255))).toMatchObject({ args: { length: 255 } });
  expect(() => checkedTree(call(256))).toThrow("Use up to 255 XLSB function arguments.");

  const chain = (operators: number) => checkedTree(`=1${"+1".repeat(operators)}`);
  expect(formulaExpressionText(chain(256))).toHaveLength(257 + 3 * 256);
  expect(() => formulaExpressionText(chain(257))).toThrow("#NUM!");
});

test("a formula is calculated whether or not the policy accepts it, but for its nesting", () => {
  expect(() => checkedTree("=RAND()")).toThrow("Unsupported formula function: RAND");
  expect(calculatedTree("=RAND()")).toMatchObject({ kind: "call", name: "RAND" });
  expect(() => checkedTree("=RAND()")).toThrow("Unsupported formula function: RAND");
  expect(calculatedTree('="a\tb\n"')).toEqual({ kind: "string", value: "a\tb\n" });
  expect(() => calculatedTree("=")).toThrow("#ERROR!");
  expect(() => calculatedTree(`=${"(".repeat(128)}1${")".repeat(128)}`)).toThrow("#ERROR!");
});

test.each([
  ["=1+", "Something is missing at the end of this formula."],
  ["=1,5*2", "Write decimals with a point, such as 1.5."],
  ["=1×2", "Check this formula from ×2 on."],
])("%s isn't read: %s", (formula, reason) => {
  expect(() => calculatedTree(formula)).toThrow(expect.objectContaining({ reason }));
});

const point = fc.record({
  row: fc.integer({ min: 0, max: 1_048_575 }),
  col: fc.integer({ min: 0, max: 16_383 }),
  lockColumn: fc.boolean(),
  lockRow: fc.boolean(),
});
const sheet = fc.constantFrom(
  "Data",
  "SUM",
  "A1",
  "O'Brien",
  "été 2024",
  "'",
  "constructor",
  'x "y" (z',
);
const name = fc.constantFrom("Total", "Été", "__proto__", "A0", "\\x", "a.b_1", "SUM");
const heading = fc.constantFrom("Jan", "Bob's", 'a "b"', "IFS(x", "été", "A1", ",");
const operator = fc.constantFrom<BinaryOperator>(
  "^",
  "*",
  "/",
  "+",
  "-",
  "&",
  "=",
  "<>",
  "<",
  ">",
  "<=",
  ">=",
);
const error = fc.constantFrom<ErrorLiteral>(
  "#REF!",
  "#DIV/0!",
  "#VALUE!",
  "#NAME?",
  "#N/A",
  "#NUM!",
  "#NULL!",
);
const kind = <Kind extends string>(of: Kind) => fc.constant(of);

const { tree } = fc.letrec<{ tree: FormulaAstNode; leaf: FormulaAstNode }>((tie) => ({
  tree: fc.oneof(
    { maxDepth: 6, withCrossShrink: true },
    tie("leaf"),
    fc.record({ kind: kind("group"), value: tie("tree") }),
    fc.record({
      kind: kind("unary"),
      operator: fc.constantFrom("+", "-", "%"),
      value: tie("tree"),
    }),
    fc.record({ kind: kind("binary"), operator, left: tie("tree"), right: tie("tree") }),
    fc.record({
      kind: kind("call"),
      name: fc.constantFrom("SUM", "IF", "LOG10"),
      args: fc.array(tie("tree"), { minLength: 1, maxLength: 4 }),
    }),
  ),
  leaf: fc.oneof(
    fc.record({
      kind: kind("number"),
      value: fc.double({ min: 0, noNaN: true, noDefaultInfinity: true }).map(Math.abs),
    }),
    fc.record({
      kind: kind("string"),
      value: fc.string().map((text) => text.replace(/[\0-\x1f]/g, "")),
    }),
    fc.record({ kind: kind("boolean"), value: fc.boolean() }),
    fc.record({ kind: kind("error"), value: error }),
    fc.record({ kind: kind("cell"), sheet, point }, { requiredKeys: ["kind", "point"] }),
    fc.record(
      { kind: kind("range"), sheet, first: point, last: point },
      { requiredKeys: ["kind", "first", "last"] },
    ),
    fc.record({ kind: kind("name"), sheet, name }, { requiredKeys: ["kind", "name"] }),
    fc.record({ kind: kind("structured"), value: heading.map((text) => `Sales[@${text}]`) }),
  ),
}));

/** Printing adds groups, which change nothing. */
function withoutGroups(node: FormulaAstNode): FormulaAstNode {
  switch (node.kind) {
    case "group":
      return withoutGroups(node.value);
    case "unary":
      return { ...node, value: withoutGroups(node.value) };
    case "binary":
      return { ...node, left: withoutGroups(node.left), right: withoutGroups(node.right) };
    case "call":
      return { ...node, args: node.args.map(withoutGroups) };
    default:
      return node;
  }
}

test("printed trees parse back to equal ones", () => {
  fc.assert(
    fc.property(tree, (original) => {
      const again = checkedTree(formulaExpressionText(original));
      expect(withoutGroups(again)).toEqual(withoutGroups(original));
    }),
    { numRuns: 500 },
  );
});
