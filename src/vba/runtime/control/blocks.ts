// The blocks around the current instruction, and the arrays that they keep in place.

import { lockVbaArray, type VbaArray } from "../objects/vba-array";
import type { VbaFrame } from "../session-state";
import type { Blocks, ControlState, LockToken, WithEntry } from "./control-state";

/** Shows the frame the objects of its With blocks, innermost last. */
export function openBlocks(
  frame: VbaFrame,
  { withs }: ControlState,
  withIds: readonly number[],
): void {
  if (withIds.length === 0) frame.with = none;
  else frame.with = withIds.map((id) => withs.get(id));
}

const none: readonly WithEntry[] = [];

/** The locks that a frame holds. Each is released once, when no block needs it any more. */
export class ReleaseList {
  private readonly tokens = new Set<LockToken>();

  constructor(private readonly control: ControlState) {}

  /** Locks the arrays. Without any, there is nothing to release later. */
  hold(arrays: readonly VbaArray[]): LockToken | undefined {
    if (arrays.length === 0) return undefined;
    const releases = arrays.map(lockVbaArray);
    const token = { release: () => releases.forEach((release) => release()) };
    this.tokens.add(token);
    return token;
  }

  releaseUnused(): void {
    if (this.tokens.size === 0) return;
    const needed = this.needed();
    for (const token of this.tokens) if (!needed.has(token)) this.release(token);
  }

  releaseAll(): void {
    for (const token of this.tokens) this.release(token);
  }

  private release(token: LockToken): void {
    this.tokens.delete(token);
    token.release();
  }

  /** GoSub and Resume come back to blocks, so these count too. */
  private needed(): Set<LockToken | undefined> {
    const { resume, gosub } = this.control;
    const blocks: Blocks[] = [this.control, ...gosub];
    if (resume) blocks.push(resume, ...resume.gosub);
    return new Set(
      blocks.flatMap(({ loops, withs }) =>
        [...loops.values(), ...withs.values()].map(({ token }) => token),
      ),
    );
  }
}
