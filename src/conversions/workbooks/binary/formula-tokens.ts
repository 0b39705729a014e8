// The tokens of compiled formulas that XLS and XLSB have in common. A formula is a sequence of
// them, each operand before its operator. Tokens from 0x20 on come in three classes: what they
// give is a reference, a value or an array.

import type { BinaryOperator } from "../../../formula/types";

export const tokens = {
  shared: 0x01, // the formula stands with another cell
  commonCells: 0x0f, // of two ranges
  union: 0x10,
  range: 0x11,
  plus: 0x12,
  minus: 0x13,
  percent: 0x14,
  parentheses: 0x15,
  missing: 0x16,
  text: 0x17,
  control: 0x19,
  error: 0x1c,
  boolean: 0x1d,
  integer: 0x1e,
  number: 0x1f,
  // From here on in the class of references
  function: 0x21,
  countedFunction: 0x22,
  name: 0x23,
  cell: 0x24,
  area: 0x25,
  subexpression: 0x29,
  sharedCell: 0x2c,
  sharedArea: 0x2d,
  sheetName: 0x39,
  sheetCell: 0x3a,
  sheetArea: 0x3b,
} as const;

/** Added to a token in the class of references. */
export const valueClass = 0x20;
export const arrayClass = 0x40;

/** Kinds of the control token, which tells programs what to skip while they calculate. */
export const controls = { if: 0x02, choose: 0x04, skip: 0x08, sum: 0x10, ifError: 0x80 } as const;

export const operatorTokens = new Map<BinaryOperator, number>([
  ["+", 0x03],
  ["-", 0x04],
  ["*", 0x05],
  ["/", 0x06],
  ["^", 0x07],
  ["&", 0x08],
  ["<", 0x09],
  ["<=", 0x0a],
  ["=", 0x0b],
  [">=", 0x0c],
  [">", 0x0d],
  ["<>", 0x0e],
  [":", tokens.range],
]);

/** Calls a function that is named by the operand before the arguments. */
export const namedFunction = 255;

/** Functions that XLS files call as those of an add-in. They do nothing but calculate. */
export const passiveAddins: ReadonlySet<string> = new Set(["GCD", "LCM", "CUMIPMT", "CUMPRINC"]);

// In the number of a column
export const relativeColumn = 0x4000;
export const relativeRow = 0x8000;
