// Finds the blocks that an edit left as they were, so that their elements can stay.

import { canonicalNode, sameNode } from "../../model/canonical";
import { isTextBlock, type Leaf } from "./file-blocks";

/** For each new block the number of the old one that it still is, or nothing. In order. */
export function matchLeaves(
  before: readonly Leaf[],
  after: readonly Leaf[],
): (number | undefined)[] {
  const matches = after.map((): number | undefined => undefined);

  /** Matches what is alike at both ends of a stretch, and gives what is between. */
  function matchEnds(stretch: Stretch, isSame: (old: number, now: number) => boolean): Stretch {
    let { oldStart, oldEnd, newStart, newEnd } = stretch;
    while (oldStart < oldEnd && newStart < newEnd && isSame(oldStart, newStart))
      matches[newStart++] = oldStart++;
    while (oldStart < oldEnd && newStart < newEnd && isSame(oldEnd - 1, newEnd - 1))
      matches[--newEnd] = --oldEnd;
    return { oldStart, oldEnd, newStart, newEnd };
  }

  const whole = { oldStart: 0, oldEnd: before.length, newStart: 0, newEnd: after.length };
  const middle = matchEnds(whole, (old, now) => isSameLeaf(before[old], after[now]));
  const { oldStart, oldEnd, newStart, newEnd } = middle;
  if (oldStart === oldEnd || newStart === newEnd) return matches;

  // Several places were edited. Blocks that occur once on each side tell where they are.
  const oldKeys = before.map((leaf, at) => (at >= oldStart && at < oldEnd ? keyOf(leaf) : ""));
  const newKeys = after.map((leaf, at) => (at >= newStart && at < newEnd ? keyOf(leaf) : ""));
  const isSame = (old: number, now: number) => oldKeys[old] === newKeys[now];
  const oldPlaces = placesOfSingles(oldKeys);
  const newPlaces = placesOfSingles(newKeys);
  const pairs = [...newPlaces].flatMap(([key, now]): Pair[] => {
    const old = oldPlaces.get(key);
    return old === undefined ? [] : [[old, now]];
  });
  let rest = middle;
  for (const [old, now] of longestRising(pairs)) {
    matchEnds({ ...rest, oldEnd: old, newEnd: now }, isSame);
    matches[now] = old;
    rest = { ...rest, oldStart: old + 1, newStart: now + 1 };
  }
  matchEnds(rest, isSame);
  return matches;
}

type Stretch = { oldStart: number; oldEnd: number; newStart: number; newEnd: number };
type Pair = [old: number, now: number];

/** What stands around a block. */
function placeOf({ block, lists }: Leaf): string {
  const own = isTextBlock(block) ? [block.line, block.contents] : [];
  return JSON.stringify([...lists.map(({ type }) => type), ...own]);
}

function isSameLeaf(one: Leaf, other: Leaf): boolean {
  return placeOf(one) === placeOf(other) && sameNode(one.block, other.block);
}

const keyOf = (leaf: Leaf) => placeOf(leaf) + JSON.stringify(canonicalNode(leaf.block));

function placesOfSingles(keys: readonly string[]): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set([""]);
  keys.forEach((key, at) => {
    if (places.has(key)) repeated.add(key);
    places.set(key, at);
  });
  for (const key of repeated) places.delete(key);
  return places;
}

/** As many of the pairs as keep their order on both sides. They come in the new order. */
function longestRising(pairs: readonly Pair[]): Pair[] {
  type Link = { pair: Pair; before: Link | undefined };
  const ends: Link[] = []; // the lowest end of a series of each length
  for (const pair of pairs) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const half = (low + high) >> 1;
      if (ends[half].pair[0] < pair[0]) low = half + 1;
      else high = half;
    }
    ends[low] = { pair, before: ends[low - 1] };
  }
  const series: Pair[] = [];
  for (let link = ends.at(-1); link; link = link.before) series.unshift(link.pair);
  return series;
}
