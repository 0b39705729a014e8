// Every worksheet function that a formula may call.

const baseNames =
  "SUM AVERAGE MIN MAX COUNT COUNTA COUNTIF COUNTIFS SUMIF SUMIFS IF IFS IFERROR AND OR NOT ROUND ROUNDUP ROUNDDOWN ABS MOD POWER SQRT CONCAT CONCATENATE LEFT RIGHT MID LEN TRIM UPPER LOWER TEXT VALUE DATE YEAR MONTH DAY TODAY NOW VLOOKUP HLOOKUP XLOOKUP INDEX MATCH ISBLANK ISNUMBER ISTEXT PRODUCT SUBTOTAL MEDIAN STDEV STDEV.S VAR VAR.S SUMPRODUCT CEILING FLOOR INT TRUE FALSE";

const financialNames = "NA PMT PV FV NPV IRR RATE MIRR SLN SYD DDB";

/** The fewest and the most arguments of each function. */
export const extendedFunctionSignatures: ReadonlyMap<string, readonly [number, number]> = new Map([
  ["ADDRESS", [2, 5]],
  ["OFFSET", [3, 5]],
  ["EXACT", [2, 2]],
  ["FIND", [2, 3]],
  ["SEARCH", [2, 3]],
  ["SUBSTITUTE", [3, 4]],
  ["REPLACE", [4, 4]],
  ["REPT", [2, 2]],
  ["CLEAN", [1, 1]],
  ["PROPER", [1, 1]],
  ["TRUNC", [1, 2]],
  ["SIGN", [1, 1]],
  ["EXP", [1, 1]],
  ["LN", [1, 1]],
  ["LOG", [1, 2]],
  ["LOG10", [1, 1]],
  ["PI", [0, 0]],
  ["SIN", [1, 1]],
  ["COS", [1, 1]],
  ["TAN", [1, 1]],
  ["RADIANS", [1, 1]],
  ["DEGREES", [1, 1]],
  ["EVEN", [1, 1]],
  ["ODD", [1, 1]],
  ["GCD", [1, 255]],
  ["LCM", [1, 255]],
  ["FACT", [1, 1]],
  ["COMBIN", [2, 2]],
  ["AVERAGEIF", [2, 3]],
  ["AVERAGEIFS", [3, 255]],
  ["COUNTBLANK", [1, 1]],
  ["LARGE", [2, 2]],
  ["SMALL", [2, 2]],
  ["RANK.EQ", [2, 3]],
  ["STDEV.P", [1, 255]],
  ["VAR.P", [1, 255]],
  ["CORREL", [2, 2]],
  ["SLOPE", [2, 2]],
  ["INTERCEPT", [2, 2]],
  ["NPER", [3, 5]],
  ["IPMT", [4, 6]],
  ["PPMT", [4, 6]],
  ["CUMIPMT", [6, 6]],
  ["CUMPRINC", [6, 6]],
]);

export const extendedFormulaNames: readonly string[] = Object.freeze([
  ...extendedFunctionSignatures.keys(),
  ..."IFNA ISERROR ISERR ISNA ISLOGICAL ISNONTEXT ISREF ERROR.TYPE ROW COLUMN ROWS COLUMNS ISFORMULA FORMULATEXT N TYPE CHOOSE SWITCH TEXTJOIN XLOOKUP XMATCH".split(
    " ",
  ),
]);

const allowed: ReadonlySet<string> = new Set([
  ...baseNames.split(" "),
  ...financialNames.split(" "),
  ...extendedFormulaNames,
]);

/** All of them, sorted by code unit. */
export const zezavavFormulaNames: readonly string[] = Object.freeze([...allowed].sort());

/** The name must be upper-case and without "_XLFN.". */
export function isFormulaName(name: string): boolean {
  return allowed.has(name);
}

const filePrefix = /^_xlfn\./i;

/** Newer functions carry this prefix in files; formulas may be typed with it too. */
export function withoutFilePrefix(name: string): string {
  return name.replace(filePrefix, "");
}
