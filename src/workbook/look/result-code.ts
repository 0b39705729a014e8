// Which number format the result of a formula takes from what it is made of.

import { isReference } from "../../calculation/areas-read";
import type { Argument } from "../../formula/types";
import { isDateCode, isDayCode, showsHours } from "../formats/date-code";
import { localSpelling } from "../formats/local-spelling";
import { isPercentCode } from "../formats/number-format";

const general = "General";
const hours = "[h]:mm"; // a total of working hours goes on behind 24:00
const { dateCode } = localSpelling;

/** Counted from 0. */
export type Line = { column: number } | { row: number };

/** The codes of those cells that hold numbers, all or one line of them. */
export type CodesOfCells = (reference: Argument, line?: Line) => Iterable<string>;

export function resultCode(node: Argument | undefined, cells: CodesOfCells): string {
  if (!node) return general;
  const codeOf = (part: Argument | undefined) => resultCode(part, cells);
  if (isReference(node)) return firstCode(cells(node));
  if (node.kind === "group") return codeOf(node.value);
  if (node.kind === "unary") return node.operator === "%" ? general : codeOf(node.value);
  if (node.kind === "binary") {
    const [left, right] = [codeOf(node.left), codeOf(node.right)];
    const isPlain = left === general && right === general;
    return isPlain ? general : (operations[node.operator]?.(left, right) ?? general);
  }
  return node.kind === "call"
    ? (functions[node.name]?.(node.args, codeOf, cells, node) ?? general)
    : general;
}

const operations: Partial<Record<string, (left: string, right: string) => string>> = {
  "+": (left, right) => {
    const day = [left, right].find(isDayCode);
    return day && [left, right].some(isTimeCode) ? withHours(day) : firstCode([left, right]);
  },
  "-": difference,
  "*": product,
  "/": (left, right) =>
    right === general || isPercentCode(right) ? product(left, right) : general,
};

const isTimeCode = (code: string) => isDateCode(code) && !isDayCode(code);

export function firstCode(codes: Iterable<string>): string {
  for (const code of codes) if (code !== general) return code;
  return general;
}

function withHours(day: string): string {
  return showsHours(day) ? day : `${day} h:mm`;
}

/** Between two days there are days, between two times there are hours. */
function difference(left: string, right: string): string {
  if (!isDateCode(right)) return firstCode([left, right]);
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
  cells: CodesOfCells,
  whole: Argument, // the call itself, which may lead to a cell
) => string;

/** As the first of these arguments that has a format; of all without places. */
function like(...places: number[]): CodeOfCall {
  return (args, codeOf) =>
    firstCode((places.length > 0 ? places.map((place) => args[place]) : args).map(codeOf));
}

const likeAllBehindFirst: CodeOfCall = ([, ...others], codeOf) => firstCode(others.map(codeOf));

/**
 * As the one of these arguments that is chosen. What the formula itself writes has no format. Only IF
 * and CHOOSE lead to cells, so that others need the IF that chooses the same.
 */
function likeChosen(
  choicesIn: (args: readonly Argument[]) => readonly Argument[],
  asIf?: (args: readonly Argument[]) => Argument,
): CodeOfCall {
  return (args, codeOf, cells, whole) => {
    const choices = choicesIn(args).filter(
      ({ kind }) => !/number|string|boolean|missing/.test(kind),
    );
    const calculated: string[] = [];
    const codes = choices.flatMap((choice) => {
      if (isReference(choice)) return [...cells(choice)];
      const code = codeOf(choice); // once: asked again, each level of others in it doubles the work
      calculated.push(code);
      return code;
    });
    return codeOfOne(codes, cells, asIf?.(args) ?? whole) ?? firstCode(calculated);
  };
}

/** Where they differ, as the cell that the formula leads to now, if it leads to one. */
function codeOfOne(
  codes: Iterable<string>,
  cells: CodesOfCells,
  place: Argument,
): string | undefined {
  const all = [...new Set(codes)];
  const looks = new Set(all.map((code) => code.replace(/General|[#0,.]/g, "")));
  return looks.size < 2 ? firstCode(all) : [...cells(place)][0];
}

/** Whatever stands behind each condition. */
const behindConditions = (args: readonly Argument[]) =>
  args.filter((_, at) => at % 2 === 1 || at === args.length - 1);

const productOfAll: CodeOfCall = (args, codeOf) => args.map(codeOf).reduce(product);

const one: Argument = { kind: "number", value: 1 };
const zero: Argument = { kind: "number", value: 0 };
const call = (name: string, ...args: Argument[]): Argument => ({ kind: "call", name, args });

/** IF(a, b, IF(c, d, e)) of a, b, c, d and e. */
function nestedIf([condition, choice, ...others]: readonly Argument[]): Argument {
  if (!condition) return { kind: "missing" };
  return choice ? call("IF", condition, choice, nestedIf(others)) : condition;
}

function switchAsIf([wanted, ...cases]: readonly Argument[]): Argument {
  const isCase = (at: number) => at % 2 === 0 && at < cases.length - 1;
  return nestedIf(
    cases.map((part, at) =>
      isCase(at) ? { kind: "binary", operator: "=", left: wanted!, right: part } : part,
    ),
  );
}

const unless =
  (fault: string) =>
  ([tried, other]: readonly Argument[]): Argument =>
    nestedIf([call(fault, tried!), other!, tried!]);

/** VLOOKUP searches the first column of its table, HLOOKUP the first row. */
function likeFound(isColumn: boolean): CodeOfCall {
  return ([wanted, table, number, ...mode], _, cells) => {
    if (!wanted || !table || number?.kind !== "number") return general;
    const searched = call("INDEX", table, ...(isColumn ? [zero, one] : [one, zero]));
    const found = call("MATCH", wanted, searched, ...mode);
    const place = call("INDEX", table, ...(isColumn ? [found, number] : [number, found]));
    const line = number.value - 1;
    const codes = cells(table, isColumn ? { column: line } : { row: line });
    return codeOfOne(codes, cells, place) ?? general;
  };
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
      ? firstCode(cells.map(codeOf))
      : general,
  ...{ PRODUCT: productOfAll, SUMPRODUCT: productOfAll },

  ...{ ABS: like(0), ROUND: like(0), ROUNDUP: like(0), ROUNDDOWN: like(0), TRUNC: like(0) },
  ...{ INT: like(0), CEILING: like(0), FLOOR: like(0) },
  // Of a shift through the night. What is left of a day is none.
  MOD: ([number], codeOf) => {
    const code = codeOf(number);
    return isDayCode(code) ? general : code;
  },

  ...{
    IF: likeChosen(([, ...choices]) => choices),
    IFERROR: likeChosen((choices) => choices, unless("ISERROR")),
    IFNA: likeChosen((choices) => choices, unless("ISNA")),
    CHOOSE: likeChosen(([, ...choices]) => choices),
    IFS: likeChosen(behindConditions, nestedIf),
    SWITCH: likeChosen(([, ...cases]) => behindConditions(cases), switchAsIf),
  },

  // Payments show like the loan.
  ...{ PMT: like(2, 3), IPMT: like(3, 4), PPMT: like(3, 4), CUMIPMT: like(2), CUMPRINC: like(2) },
  ...{ PV: like(2, 3), FV: like(2, 3), NPV: likeAllBehindFirst },
  ...{ SLN: like(0), SYD: like(0), DDB: like(0) },

  VLOOKUP: likeFound(true),
  HLOOKUP: likeFound(false),
  XLOOKUP: likeChosen(([, , ...found]) => found.slice(0, 2)),
  INDEX: ([table, , column], _, cells, whole) => {
    const hasColumn = column?.kind === "number" && column.value > 0;
    if (!table || (column && !hasColumn)) return general;
    const codes = cells(table, hasColumn ? { column: column.value - 1 } : undefined);
    return codeOfOne(codes, cells, whole) ?? general;
  },

  ...{ DATE: () => dateCode, TODAY: () => dateCode, NOW: () => withHours(dateCode) },
};
