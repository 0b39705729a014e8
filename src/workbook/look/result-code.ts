// Which number format the result of a formula takes from what it is made of.

import { type Argument, isPlainReference } from "../../formula/types";
import { isDateCode, isDayCode, showsHours } from "../formats/date-code";
import { localSpelling } from "../formats/local-spelling";
import { isPercentCode } from "../formats/number-format";

const general = "General";
const hours = "[h]:mm"; // a total of working hours goes on behind 24:00
const { dateCode } = localSpelling;

/** Counted from 0. */
export type Line = { column: number } | { row: number };

/** The code of the first cell that has one, of all cells or of one line of them. */
export type CodeOfCells = (reference: Argument, line?: Line) => string;

export function resultCode(node: Argument | undefined, cells: CodeOfCells): string {
  if (!node) return general;
  const codeOf = (part: Argument | undefined) => resultCode(part, cells);
  if (isPlainReference(node)) return cells(node);
  if (node.kind === "group") return codeOf(node.value);
  if (node.kind === "unary") return node.operator === "%" ? general : codeOf(node.value);
  if (node.kind === "binary") {
    if (node.operator === ":") return cells(node);
    const [left, right] = [codeOf(node.left), codeOf(node.right)];
    const isPlain = left === general && right === general;
    return isPlain ? general : (operations[node.operator]?.(left, right) ?? general);
  }
  return node.kind === "call"
    ? (functions[node.name]?.(node.args, codeOf, cells) ?? general)
    : general;
}

const operations: Partial<Record<string, (left: string, right: string) => string>> = {
  "+": (left, right) => {
    const day = [left, right].find(isDayCode);
    return day && [left, right].some(isTimeCode) ? withHours(day) : first(left, right);
  },
  "-": difference,
  "*": product,
  "/": (left, right) =>
    right === general || isPercentCode(right) ? product(left, right) : general,
};

const isTimeCode = (code: string) => isDateCode(code) && !isDayCode(code);

function first(...codes: string[]): string {
  return codes.find((code) => code !== general) ?? general;
}

function withHours(day: string): string {
  return showsHours(day) ? day : `${day} h:mm`;
}

/** Between two days there are days, between two times there are hours. */
function difference(left: string, right: string): string {
  if (!isDateCode(right)) return first(left, right);
  if (!isDayCode(right)) return isDayCode(left) ? withHours(left) : hours;
  return showsHours(left) && showsHours(right) ? hours : general;
}

/** Prices stay prices, whatever they are multiplied with. Hours times 24 are a plain number. */
function product(left: string, right: string): string {
  if (isDateCode(left) || isDateCode(right)) return general;
  const amounts = [left, right].filter((code) => code !== general && !isPercentCode(code));
  const isMoney = (code: string) => /"[^"]+"|\[\$|\p{Sc}/u.test(code);
  if (amounts.length > 0) return amounts.find(isMoney) ?? amounts[0]!;
  return left === right ? left : general;
}

type CodeOfCall = (
  args: readonly Argument[],
  codeOf: (argument: Argument | undefined) => string,
  cells: CodeOfCells,
) => string;

/** As the first of these arguments that has a format; of all without places. */
function like(...places: number[]): CodeOfCall {
  return (args, codeOf) =>
    first(...(places.length > 0 ? places.map((place) => args[place]) : args).map(codeOf));
}

const likeAllBehindFirst: CodeOfCall = ([, ...others], codeOf) => first(...others.map(codeOf));

/** As whatever stands behind each condition. */
const likeChoices: CodeOfCall = (args, codeOf) =>
  first(...args.filter((_, at) => at % 2 === 1 || at === args.length - 1).map(codeOf));

const productOfAll: CodeOfCall = (args, codeOf) => args.map(codeOf).reduce(product);

/** Of a table in which a number names the column or the row. */
function lineOf(line: (number: number) => Line): CodeOfCall {
  return ([, table, number], _, cells) =>
    table && number?.kind === "number" ? cells(table, line(number.value - 1)) : general;
}

/** Of cells that meet conditions. The sums may stand in cells of their own. */
const likeSummed: CodeOfCall = ([tested, , summed = tested], codeOf) => codeOf(summed);

/** Of SUBTOTAL: an average, the most, the least and a sum. Counts and variances are plain numbers. */
const subtotalsLikeCells = [1, 4, 5, 9];

/** All others give plain numbers. */
const functions: Partial<Record<string, CodeOfCall>> = {
  ...{ SUM: like(), AVERAGE: like(), MEDIAN: like(), MIN: like(), MAX: like() },
  ...{ SMALL: like(0), LARGE: like(0), SUMIFS: like(0), AVERAGEIFS: like(0) },
  ...{ SUMIF: likeSummed, AVERAGEIF: likeSummed },
  SUBTOTAL: ([kind, ...cells], codeOf) =>
    kind?.kind === "number" && subtotalsLikeCells.includes(kind.value % 100)
      ? first(...cells.map(codeOf))
      : general,
  ...{ PRODUCT: productOfAll, SUMPRODUCT: productOfAll },

  ...{ ABS: like(0), ROUND: like(0), ROUNDUP: like(0), ROUNDDOWN: like(0), TRUNC: like(0) },
  ...{ INT: like(0), CEILING: like(0), FLOOR: like(0) },
  // Of a shift through the night. What is left of a day is none.
  MOD: ([number], codeOf) => (isDayCode(codeOf(number)) ? general : codeOf(number)),

  ...{
    IF: like(1, 2),
    IFERROR: like(0, 1),
    IFNA: like(0, 1),
    CHOOSE: likeAllBehindFirst,
  },
  ...{ IFS: likeChoices, SWITCH: ([, ...cases], ...rest) => likeChoices(cases, ...rest) },

  // Payments show like the loan.
  ...{ PMT: like(2, 3), IPMT: like(3, 4), PPMT: like(3, 4), CUMIPMT: like(2), CUMPRINC: like(2) },
  ...{ PV: like(2, 3), FV: like(2, 3), NPV: likeAllBehindFirst },
  ...{ SLN: like(0), SYD: like(0), DDB: like(0) },

  VLOOKUP: lineOf((column) => ({ column })),
  HLOOKUP: lineOf((row) => ({ row })),
  XLOOKUP: like(2),
  INDEX: ([table, row, column], _, cells) => {
    if (!table) return general;
    if (column?.kind === "number" && column.value > 0)
      return cells(table, { column: column.value - 1 });
    return row && !column ? cells(table) : general;
  },

  ...{ DATE: () => dateCode, TODAY: () => dateCode, NOW: () => withHours(dateCode) },
};
