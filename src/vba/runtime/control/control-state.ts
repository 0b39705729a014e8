// What a running frame keeps about its blocks: loops, With blocks, Select Case values,
// GoSub returns, and where Resume goes back to.

import type { VbaBinding } from "../binding";
import type { Operand } from "../evaluate/operators";
import type { VbaArray } from "../objects/vba-array";
import type { VbaCollection } from "../objects/vba-collection";
import type { VbaDictionary } from "../objects/vba-dictionary";
import type { Evaluated } from "../references";
import type { VbaValue } from "../values/vba-value";

/** Arrays that a block keeps in place, and how they become free again. */
export type LockToken = { readonly release: () => void };

/** The object of a With block, with the arrays that must stay in place meanwhile. */
export type WithEntry = {
  readonly value: Evaluated; // may be a module, or Err
  readonly arrayLocks: readonly VbaArray[];
  readonly token?: LockToken | undefined;
};

/** For i = a To b */
export type CounterState = {
  readonly type: "counter";
  readonly variable: VbaBinding;
  readonly end: number;
  readonly step: number;
  /** A Variant would lose that it counts days. */
  readonly countsDates: boolean;
  readonly token?: undefined;
};

/** For Each over a list of values, or over the elements of an array. */
export type ListState = {
  readonly type: "list";
  readonly variable: VbaBinding;
  readonly values: readonly VbaValue[] | VbaArray;
  /** Whose keys these are. It must not change. */
  readonly dictionary?: VbaDictionary | undefined;
  readonly version: number;
  index: number;
  readonly token?: LockToken | undefined;
};

/** For Each over a Collection, which may change as long as it holds plain items. */
export type CollectionState = {
  readonly type: "collection";
  readonly variable: VbaBinding;
  readonly collection: VbaCollection;
  entry: ReturnType<VbaCollection["enumerationStart"]>;
  hadObjects: boolean;
  version: number;
  readonly token?: undefined;
};

export type LoopState = CounterState | ListState | CollectionState;

/** The blocks that a position in the program is in. */
export type Blocks = {
  loops: Map<number, LoopState>;
  withs: Map<number, WithEntry>;
  selects: Map<number, Operand>;
};

/** Where GoSub comes back to. */
type GoSubReturn = Blocks & { readonly position: number };

/** Where Resume goes back to. */
type ResumePoint = Blocks & {
  readonly position: number;
  readonly next: number;
  readonly gosub: readonly GoSubReturn[];
};

export type ControlState = Blocks & {
  mode: "off" | "next" | "label";
  label: string | undefined;
  /** A handler runs, until Resume. */
  handling: boolean;
  resume: ResumePoint | undefined;
  gosub: GoSubReturn[];
};
