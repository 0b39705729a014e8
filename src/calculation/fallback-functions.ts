// Functions that no workbook may hold, but that people meet where a formula is
// calculated as it is typed and in macros. They are more lenient than worksheet
// functions: texts count by how they begin, dates are moments in milliseconds, and no
// arguments are counted. Their errors are texts.

import type { FormulaValue } from "../formula/types";
import type { FormulaEngine } from "./formula-engine";

type Fallback = (engine: FormulaEngine, args: readonly string[]) => FormulaValue;

const dayLength = 86_400_000; // milliseconds

export const fallbackFunctions: ReadonlyMap<string, Fallback> = new Map<string, Fallback>([
  ["RAND", () => Math.random()],
  ["RANDBETWEEN", randomBetween],
  ["XOR", (engine, args) => args.filter((text) => isTrue(engine.evalArg(text))).length % 2 === 1],
  ["IFBLANK", ifBlank],
  ["WEEKDAY", (engine, [date]) => moment(engine.evalArg(date)).getDay() + 1],
  ["HOUR", (engine, [date]) => moment(engine.evalArg(date)).getHours()],
  ["MINUTE", (engine, [date]) => moment(engine.evalArg(date)).getMinutes()],
  ["SECOND", (engine, [date]) => moment(engine.evalArg(date)).getSeconds()],
  ["DATEDIF", dateDifference],
  ["EDATE", (engine, args) => monthsLater(engine, args, 0)],
  ["EOMONTH", (engine, args) => monthsLater(engine, args, 1)],
  ["MODE", mostFrequent],
  ["PERCENTILE", percentile],
]);

/** The number that a text begins with. */
function leadingNumber(value: FormulaValue): number {
  return Number.parseFloat(String(value));
}

function leadingInteger(value: FormulaValue): number {
  return Number.parseInt(String(value));
}

function isTrue(value: FormulaValue): boolean {
  return Boolean(value);
}

function moment(value: FormulaValue): Date {
  const isMilliseconds = typeof value === "number" || typeof value === "boolean";
  return new Date(isMilliseconds ? Number(value) : String(value));
}

function randomBetween(engine: FormulaEngine, [lowest, highest]: readonly string[]): number {
  const low = leadingInteger(engine.evalArg(lowest)) || 0;
  const high = leadingInteger(engine.evalArg(highest)) || 100;
  return Math.floor(Math.random() * (high - low + 1)) + low;
}

function ifBlank(engine: FormulaEngine, [text, instead]: readonly string[]): FormulaValue {
  const value = engine.evalArg(text);
  return value === "" ? engine.evalArg(instead) : value;
}

function dateDifference(engine: FormulaEngine, [from, to, unit]: readonly string[]): number {
  const start = moment(engine.evalArg(from)).getTime();
  const end = moment(engine.evalArg(to)).getTime();
  const days = Math.floor((end - start) / dayLength);
  switch (String(engine.evalArg(unit)).toUpperCase()) {
    case "M":
      return Math.floor(days / 30);
    case "Y":
      return Math.floor(days / 365);
  }
  return days;
}

/** The date so many months later, or the last day of that month when counted on by another one. */
function monthsLater(
  engine: FormulaEngine,
  [start, count]: readonly string[],
  further: 0 | 1,
): string {
  const date = moment(engine.evalArg(start));
  const month = date.getMonth() + (leadingInteger(engine.evalArg(count)) || 0) + further;
  date.setMonth(month, further ? 0 : date.getDate());
  return date.toISOString().split("T")[0]!;
}

function numbersIn(values: readonly FormulaValue[]): number[] {
  return values.map(leadingNumber).filter((number) => !Number.isNaN(number));
}

const largestIndex = 4_294_967_294;

/** Of numbers that occur equally often, the smallest whole one comes first, then the first of the others. */
function mostFrequent(engine: FormulaEngine, args: readonly string[]): FormulaValue {
  const counts = new Map<number, number>();
  for (const number of numbersIn(engine.flattenArgs(args)))
    counts.set(number, (counts.get(number) ?? 0) + 1);
  if (counts.size === 0) return "#NUM!";
  const most = [...counts.values()].reduce((one, other) => Math.max(one, other));
  const candidates = [...counts.keys()].filter((number) => counts.get(number) === most);
  const whole = candidates.filter(
    (number) => Number.isInteger(number) && number >= 0 && number <= largestIndex,
  );
  return whole.length > 0 ? whole.reduce((one, other) => Math.min(one, other)) : candidates[0]!;
}

function percentile(engine: FormulaEngine, [list, fraction]: readonly string[]): FormulaValue {
  const numbers = numbersIn([engine.evalArg(list)].flat()).sort((one, other) => one - other);
  const share = leadingNumber(engine.evalArg(fraction));
  if (share < 0 || share > 1 || numbers.length === 0) return "#NUM!";
  const position = share * (numbers.length - 1);
  const below = numbers[Math.floor(position)]!;
  return below + (numbers[Math.ceil(position)]! - below) * (position % 1);
}
