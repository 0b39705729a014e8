// TRIM, LEFT, FIND and other functions of texts. Lengths and positions count UTF-16
// code units; only LEFT and RIGHT count characters, so that they cut none in two.

import type { CalculationBudget } from "../../formula/calculation-budget";
import type { Argument, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import {
  longestWorksheetText,
  plainNumber,
  worksheetText,
} from "../../formula/values/worksheet-values";
import { type ArgumentCount, functionFamily } from "../function-family";
import { lower, upper } from "./letter-case";
import { search } from "./text-search";

type TextFunction = {
  takes: ArgumentCount;
  compute: (next: NextArgument) => string | number | boolean;
};

const textFunctions = new Map<string, TextFunction>([
  ["TRIM", { takes: 1, compute: (next) => trimmed(next.text()) }],
  ["CLEAN", { takes: 1, compute: (next) => next.text().replace(/[\0-\x1f\x80-\x9f]/g, "") }],
  ["UPPER", { takes: 1, compute: (next) => upper(next.text()) }],
  ["LOWER", { takes: 1, compute: (next) => lower(next.text()) }],
  ["PROPER", { takes: 1, compute: (next) => next.text().replace(/\p{L}+/gu, capitalized) }],
  ["LEN", { takes: 1, compute: (next) => next.text().length }],
  ["LEFT", { takes: [1, 2], compute: (next) => left(next.text(), next.count(1)) }],
  ["RIGHT", { takes: [1, 2], compute: (next) => right(next.text(), next.count(1)) }],
  ["MID", { takes: 3, compute: (next) => middle(next.text(), next.number(), next.count()) }],
  ["EXACT", { takes: 2, compute: (next) => Object.is(next.text(), next.text()) }],
  ["REPLACE", { takes: 4, compute: replace }],
  ["SUBSTITUTE", { takes: [3, 4], compute: substitute }],
  ["REPT", { takes: 2, compute: repeat }],
  ["FIND", { takes: [2, 3], compute: (next) => find(next.text(), next.text(), next.number(1)) }],
  ["SEARCH", { takes: [2, 3], compute: searchText }],
]);

export const worksheetTextFunction = functionFamily(textFunctions, ({ compute }, engine, args) => {
  const value = compute(new NextArgument(engine, args));
  return typeof value === "string" ? worksheetText(value) : value;
});

/** Evaluates the arguments one by one, from the left, each as what it is needed for. */
class NextArgument {
  readonly budget: CalculationBudget;
  readonly #engine: FunctionEngine;
  readonly #args: readonly Argument[];
  #at = 0;

  constructor(engine: FunctionEngine, args: readonly Argument[]) {
    this.budget = engine.calculationBudget;
    this.#engine = engine;
    this.#args = args;
  }

  text(): string {
    return worksheetText(this.#value());
  }

  /** Without a fallback the argument must be there. An empty one is 0. */
  number(fallback?: number): number {
    if (fallback !== undefined && this.#at >= this.#args.length) return fallback;
    const number = plainNumber(this.#value());
    return Number.isFinite(number) ? number : failWith("#VALUE!");
  }

  count(fallback?: number): number {
    const number = this.number(fallback);
    return number < 0 ? failWith("#VALUE!") : Math.trunc(number);
  }

  #value() {
    return this.#engine.evalArg(this.#args[this.#at++]);
  }
}

/** Only spaces count: tabs and no-break spaces stay. */
function trimmed(text: string): string {
  return text.replace(/ +/g, " ").replace(/^ | $/g, "");
}

function capitalized(word: string): string {
  const first = String.fromCodePoint(word.codePointAt(0)!);
  return upper(first) + lower(word).slice(first.length);
}

function left(text: string, count: number): string {
  return [...text].slice(0, count).join("");
}

function right(text: string, count: number): string {
  const characters = [...text];
  return characters.slice(Math.max(0, characters.length - count)).join("");
}

function middle(text: string, start: number, count: number): string {
  const at = textIndex(start);
  return text.slice(at, at + count);
}

function replace(next: NextArgument): string {
  const [text, start, count, replacement] = [next.text(), next.number(), next.count(), next.text()];
  const at = textIndex(start);
  return text.slice(0, at) + replacement + text.slice(at + count);
}

const everyOne = Infinity;

/** Replaces all occurrences or the one of that number. Letter case matters. */
function substitute(next: NextArgument): string {
  const [text, part, replacement] = [next.text(), next.text(), next.text()];
  const instance = next.number(everyOne);
  if (instance < 1) failWith("#VALUE!");
  if (part === "") return text;
  let pieces = text.split(part);
  if (instance >= pieces.length && instance !== everyOne) return text;
  if (instance !== everyOne) {
    const at = Math.trunc(instance);
    pieces = [pieces.slice(0, at).join(part), pieces.slice(at).join(part)];
  }
  chargeText(next, text.length + (pieces.length - 1) * (replacement.length - part.length));
  return pieces.join(replacement);
}

function repeat(next: NextArgument): string {
  const [text, times] = [next.text(), next.number()];
  if (times < 0) failWith("#VALUE!");
  const count = Math.trunc(times);
  chargeText(next, text.length * count);
  return text.repeat(count);
}

/**
 * A text may grow out of a few letters here. It is paid for like one that is read from a
 * cell, before it is built.
 */
function chargeText({ budget }: NextArgument, length: number): void {
  if (length > longestWorksheetText) failWith("#VALUE!");
  budget.charge(length, "text");
}

/** Positions are counted from 1. */
function textIndex(position: number): number {
  return position < 1 ? failWith("#VALUE!") : Math.trunc(position) - 1;
}

/** An empty text is found wherever the search begins, also behind the last character. */
function find(part: string, text: string, start: number): number {
  const from = textIndex(start);
  const found = from > text.length ? -1 : text.indexOf(part, from);
  return found < 0 ? failWith("#VALUE!") : found + 1;
}

function searchText(next: NextArgument): number {
  const [pattern, text, start] = [next.text(), next.text(), next.number(1)];
  const from = textIndex(start);
  return from < text.length ? search(pattern, text, from + 1, next.budget) : failWith("#VALUE!");
}
