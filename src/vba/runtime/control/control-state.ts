// What a running frame keeps about its blocks: loops, With blocks, Select Case values,
// GoSub returns, and where Resume goes back to.

import type { VbaBinding } from "../binding";
import type { VbaArray } from "../objects/vba-array";
import type { VbaCollection } from "../objects/vba-collection";
import type { VbaDictionary } from "../objects/vba-dictionary";
import type { Operand } from "../evaluate/operators";
import type { Evaluated } from "../references";
import type { VbaValue } from "../values/vba-value";

/** Gives the locks back that a block took on arrays. Once is enough. */
export type LockToken = { release(): void };

/** The object of a With block, with the arrays that must stay in place meanwhile. */
export type WithEntry = {
  readonly value: Evaluated; // may be a module, or Err
  readonly arrayLocks: readonly VbaArray[];
  readonly token: LockToken;
};

export type CounterState = {
  readonly type: "counter";
  readonly variable: VbaBinding;
  readonly end: number;
  readonly step: number;
};

export type WalkState = {
  readonly type: "walk";
  readonly variable: VbaBinding;
  readonly values?: readonly VbaValue[]; // walked by position
  readonly array?: VbaArray;
  readonly collection?: VbaCollection | VbaDictionary;
  entry?: unknown; // where a walk through a Collection stands
  complexItems?: boolean;
  version?: number;
  index: number;
  readonly token?: LockToken;
};

export type LoopState = CounterState | WalkState;

/** What GoSub and a trapped error put aside. */
export type SavedBlocks = {
  readonly position: number;
  readonly loops: ReadonlyMap<number, LoopState>;
  readonly withs: ReadonlyMap<number, WithEntry>;
  readonly selects: ReadonlyMap<number, Operand>;
};

export type ControlState = {
  mode: "off" | "next" | "label";
  label?: string | undefined;
  handling: boolean;
  resume?: (SavedBlocks & { resumeNext: number; gosub: readonly SavedBlocks[] }) | undefined;
  loops: Map<number, LoopState>;
  withs: Map<number, WithEntry>;
  selects: Map<number, Operand>;
  gosub: SavedBlocks[];
};
