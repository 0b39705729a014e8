// What the result of a formula looks like: like the cells whose values it consists of, and plain where
// these differ. So 30 days after a date are a date, and pieces summed by their tax rate are no rate.

import { isReference } from "../../calculation/areas-read";
import type { Argument } from "../../formula/types";
import { isDateCode, isDayCode, showsHours } from "../formats/date-code";
import { localSpelling } from "../formats/local-spelling";

const general = "General";
const hours = "[h]:mm"; // a total of working hours goes on behind 24:00
const { dateCode } = localSpelling;

/** A number format of the cells in a reference, or of what is calculated from cells. */
export type Look = { code: string; cells?: Argument };

/** Of the cells that are for numbers, each once. */
export type LooksOfCells = (reference: Argument) => readonly Look[];

/** Of all that the result may be. What the formula itself writes has no look. */
export function resultLooks(node: Argument | undefined, cells: LooksOfCells): readonly Look[] {
  if (!node) return [];
  if (isReference(node)) return cells(node);
  const looksOf = (part: Argument | undefined) => resultLooks(part, cells);
  if (node.kind === "group") return looksOf(node.value);
  if (node.kind === "unary") return node.operator === "%" ? [] : total(looksOf(node.value));
  if (node.kind === "binary")
    return calculated(node.operator, [looksOf(node.left), looksOf(node.right)]);
  if (node.kind !== "call") return [];
  const { name, args } = node;
  if (days[name]) return [{ code: days[name] }];
  if (choices[name]) return choices[name](...args).flatMap(looksOf);
  if (amounts[name]) return total(amounts[name](...args).flatMap(looksOf));
  return calculated(name, args.map(looksOf));
}

/** What was only found or chosen among different cells looks like the one that holds it. */
export function resultCode(looks: readonly Look[], isHeld?: (look: Look) => boolean): string {
  const shared = sharedCode(looks);
  if (shared || !isHeld) return shared ?? general;
  const holding = looks.filter(isHeld);
  return sharedCode(holding.length > 0 ? holding : looks.filter(({ cells }) => !cells)) ?? general;
}

/** Nothing where they differ in more than their decimals. */
function sharedCode(looks: readonly Look[]): string | undefined {
  const code = looks.find(({ code }) => code !== general)?.code ?? general;
  const isShared = (look: Look) => look.code === code || unitOf(look.code) === unitOf(code);
  return looks.every(isShared) ? code : undefined;
}

/** Such as euros, shares or days. Plain numbers have none. */
export function unitOf(code: string): string {
  if (isDateCode(code)) return isDayCode(code) ? "day" : "time";
  // The room of a sign, as in "0.00 _€", shows none.
  const bare = code.replace(/General|"|_.|\[\$([^\]-]*)[^\]]*\]|\[[^\]]*\]/g, "$1");
  return /%|\p{Sc}|\p{L}+/u.exec(bare)?.[0] ?? "";
}

/** Parts without a unit have that of the others. */
function total(parts: readonly Look[]): readonly Look[] {
  const inUnits = parts.filter(({ code }) => unitOf(code));
  return parts.length > 0 ? [{ code: resultCode(inUnits.length > 0 ? inUnits : parts) }] : [];
}

/** Whatever else is made of cells is a plain number. */
function calculated(name: string, parts: readonly (readonly Look[])[]): readonly Look[] {
  if (parts.every((looks) => looks.length === 0)) return [];
  const [operation, codes] = [operations[name], parts.map((looks) => resultCode(looks))];
  if (!operation || codes.every((code) => code === general)) return plain;
  return [{ code: codes.reduce(operation) }];
}

const plain: readonly Look[] = [{ code: general }];

type Operation = (left: string, right: string) => string;

const operations: Partial<Record<string, Operation>> = {
  "+": (left, right) => {
    const day = [left, right].find(isDayCode);
    const isMoment = day && [left, right].some((code) => unitOf(code) === "time");
    return isMoment ? withHours(day) : sum(left, right);
  },
  "-": (left, right) => {
    if (!isDateCode(right)) return sum(left, right);
    // Between two days there are days, between two times of day hours, and between two laps seconds.
    const time = isDateCode(left) ? left : right;
    if (!isDayCode(right))
      return isDayCode(left) ? withHours(left) : showsHours(time) ? hours : time;
    return showsHours(left) && showsHours(right) ? hours : general;
  },
  ...{ "*": product, PRODUCT: product, SUMPRODUCT: product },
  "/": (left, right) =>
    right === general || unitOf(right) === "%" ? product(left, right) : general,
  // Of a shift through the night. What is left of a day is none.
  MOD: (number) => (isDayCode(number) ? general : number),
};

const sum: Operation = (left, right) => resultCode(total([{ code: left }, { code: right }]));

function withHours(day: string): string {
  return showsHours(day) ? day : `${day} h:mm`;
}

/** Prices stay prices, whatever they are multiplied with. Hours times 24 are a plain number. */
function product(left: string, right: string): string {
  if (isDateCode(left) || isDateCode(right)) return general;
  const amounts = [left, right].filter((code) => code !== general && unitOf(code) !== "%");
  if (amounts.length > 0) return amounts.find(unitOf) ?? amounts[0]!;
  return left === right ? left : general;
}

/** Those arguments of which the result consists. */
type Parts = (...args: readonly Argument[]) => readonly (Argument | undefined)[];

const all: Parts = (...args) => args;
const first: Parts = (part) => [part];
const allButFirst: Parts = (_, ...parts) => parts;
const behindConditions: Parts = (...args) =>
  args.filter((_, at) => at % 2 === 1 || at === args.length - 1);
const summed: Parts = (tested, _, cells = tested) => [cells];
const payments: Parts = (_rate, _periods, ...parts) => parts;

/** That row or column of a table, where the formula itself says which. */
function lineOf(table: Argument, row: Argument, column: Argument): Argument {
  if (row.kind !== "number" || column.kind !== "number") return table;
  const cells: Argument = { kind: "call", name: "INDEX", args: [table, row, column] };
  return { kind: "binary", operator: ":", left: cells, right: cells };
}

const whole: Argument = { kind: "number", value: 0 };

/** The result is one of these parts. */
const choices: Partial<Record<string, Parts>> = {
  ...{ IF: allButFirst, CHOOSE: allButFirst, IFERROR: all, IFNA: all, IFS: behindConditions },
  SWITCH: (_, ...cases) => behindConditions(...cases),
  VLOOKUP: (_, table, column) => [lineOf(table, whole, column)],
  HLOOKUP: (_, table, row) => [lineOf(table, row, whole)],
  INDEX: (table, _, column = whole) => [lineOf(table, whole, column)],
  XLOOKUP: (_wanted, _cells, ...found) => found.slice(0, 2),
};

/** The result is an amount like these parts. */
const amounts: Partial<Record<string, Parts>> = {
  ...{ SUM: all, AVERAGE: all, MEDIAN: all, MIN: all, MAX: all, SMALL: first, LARGE: first },
  ...{ SUMIF: summed, AVERAGEIF: summed, SUMIFS: first, AVERAGEIFS: first },
  // An average, the most, the least and a sum. Counts and variances are plain numbers.
  SUBTOTAL: (kind, ...cells) =>
    kind?.kind === "number" && [1, 4, 5, 9].includes(kind.value % 100) ? cells : [],
  ...{ ABS: first, ROUND: first, ROUNDUP: first, ROUNDDOWN: first, TRUNC: first, INT: first },
  ...{ CEILING: first, FLOOR: first },
  // Payments show like the loan.
  ...{ PMT: payments, IPMT: payments, PPMT: payments, CUMIPMT: payments, CUMPRINC: payments },
  ...{ PV: payments, FV: payments },
  ...{ SLN: first, SYD: first, DDB: first, NPV: allButFirst },
};

const days: Partial<Record<string, string>> = {
  ...{ DATE: dateCode, TODAY: dateCode, NOW: withHours(dateCode) },
};
