// Where two texts differ: an edit changes one range, and all around it stays.

type ChangedRange = {
  /** In the text before. */
  start: number;
  end: number;
  /** What stands there afterwards. */
  inserted: string;
};

export function changedRange(before: string, after: string): ChangedRange {
  const start = sameLength(before, after, 0, startsAlike);
  const behind = sameLength(before, after, start, endsAlike);
  return {
    start,
    end: before.length - behind,
    inserted: after.slice(start, after.length - behind),
  };
}

type Alike = (a: string, b: string, from: number, to: number) => boolean;

const startsAlike: Alike = (a, b, from, to) => a.slice(from, to) === b.slice(from, to);

const endsAlike: Alike = (a, b, from, to) =>
  a.slice(a.length - to, a.length - from) === b.slice(b.length - to, b.length - from);

/**
 * How much two texts have in common from one side, leaving `taken` characters for
 * the other. Halving lets the engine compare long pieces at once.
 */
function sameLength(a: string, b: string, taken: number, alike: Alike) {
  let same = 0;
  let most = Math.min(a.length, b.length) - taken;
  while (same < most) {
    const middle = Math.ceil((same + most) / 2);
    if (alike(a, b, same, middle)) same = middle;
    else most = middle - 1;
  }
  return same;
}
