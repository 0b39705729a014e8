// What a search looks for, and how. The options of a Find stay as macros set them.

import { VbaError } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { choice, textOf, wholeNumber } from "../word-values";

const conversions = {
  text: textOf,
  matchcase: choice,
  matchwholeword: choice,
  matchwildcards: choice,
  matchsoundslike: choice,
  matchallwordforms: choice,
  forward: choice,
  wrap: oneOfThree,
  format: choice,
  replacewith: textOf,
  replace: oneOfThree,
};

export type FindOption = keyof typeof conversions;

export type FindOptions = {
  text: string;
  matchcase: boolean;
  matchwholeword: boolean;
  matchwildcards: boolean;
  matchsoundslike: boolean;
  matchallwordforms: boolean;
  forward: boolean;
  /** At the end of the story: 0 stops, 1 goes on at its other end, 2 asks. */
  wrap: number;
  format: boolean;
  replacewith?: string; // not there until a macro sets it
  /** 0 only finds, 1 replaces one hit, 2 all. */
  replace: number;
};

/** In the order in which Execute takes them, its first being the text to find. */
export const findOptionNames = Object.keys(conversions) as FindOption[];

export const usualOptions: FindOptions = {
  text: "",
  matchcase: false,
  matchwholeword: false,
  matchwildcards: false,
  matchsoundslike: false,
  matchallwordforms: false,
  forward: true,
  wrap: 0,
  format: false,
  replace: 0,
};

export function setOption(options: FindOptions, name: FindOption, value: VbaValue): void {
  Object.assign(options, { [name]: conversions[name](value) });
}

function oneOfThree(value: VbaValue): number {
  const number = wholeNumber(value);
  if (number < 0 || number > 2) throw new VbaError(5);
  return number;
}
