// How an intrinsic function is written down: a row with its arguments and what it
// computes. The files beside this one are tables of such rows.

import type { OrderedArguments } from "../evaluate/ordered-arguments";
import type { BuiltinReference } from "../references";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { numericNumber } from "../values/conversions";
import { vbaFailure } from "../values/failures";
import { roundEven } from "../values/ratios";
import { text } from "../values/text";
import type { VbaValue } from "../values/vba-value";

type Row = {
  /** The arguments in order; those behind a question mark may be left out. */
  readonly takes: string;
  /** They can't be given by name. */
  readonly positional?: true;
  /** The last argument may be given many times. */
  readonly repeats?: true;
  /** It can be written with a dollar sign. Its arguments are counted before they are evaluated. */
  readonly dollar?: true;
  /** A call without any argument has a sentence of its own. */
  readonly needsArgument?: true;
  /** The kind of a plain number that it gives; Double when nothing is said. */
  readonly gives?: "integer" | "long";
};

/** Gets the plain values of its arguments. */
export type ValueFunction = Row & { readonly compute: (call: BuiltinCall) => VbaValue };

/** Evaluates its arguments itself. */
export type OwnFunction = Row & { readonly evaluate: (call: OwnCall) => VbaValue };

export type BuiltinFunction = ValueFunction | OwnFunction;
export type BuiltinTable = Readonly<Record<string, BuiltinFunction>>;

/** The names of the arguments, and how many must and may be given. */
export type Signature = {
  readonly names: readonly string[];
  readonly least: number;
  readonly most: number;
};

export function signatureOf({ takes, repeats }: Row): Signature {
  const [required = "", optional = ""] = takes.split("?");
  const least = words(required).length;
  const names = [...words(required), ...words(optional)];
  return { names, least, most: repeats ? Infinity : names.length };
}

function words(list: string): string[] {
  return list.split(" ").filter(Boolean);
}

export type OwnCall = {
  readonly session: SessionState;
  readonly frame: VbaFrame;
  readonly callee: BuiltinReference;
  /** What was left out is empty. */
  readonly nodes: OrderedArguments;
};

const largestWhole = Number.MAX_SAFE_INTEGER;

/** A call with its values. Arguments count from 0. */
export class BuiltinCall {
  constructor(
    private readonly own: OwnCall,
    readonly values: readonly VbaValue[],
  ) {}

  get session(): SessionState {
    return this.own.session;
  }

  /** How many places were given, also empty ones. */
  get count(): number {
    return this.own.nodes.length;
  }

  get locale(): string | undefined {
    return this.session.context.locale;
  }

  readonly charge = (): void => tick(this.session);

  isGiven(place: number): boolean {
    return this.own.nodes[place] !== undefined;
  }

  text(place: number): string {
    return text(this.values[place]);
  }

  /** Rounded, a half to the even number. */
  whole(place: number, otherwise?: number): number {
    if (otherwise !== undefined && !this.isGiven(place)) return otherwise;
    const number = roundEven(numericNumber(this.values[place]));
    if (Math.abs(number) > largestWhole) throw vbaFailure("Integer overflow.");
    return number;
  }

  /** Whether texts compare without case. Without an answer, the module's option holds. */
  compareMode(place: number, otherwise = -1): number {
    const mode = this.whole(place, otherwise);
    return mode === -1 ? Number(this.own.frame.module.definition.compareText) : mode;
  }
}
