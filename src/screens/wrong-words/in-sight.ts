// Finds what of a long text is in sight without looking at all of it.

type Area = { top: number; bottom: number };

/**
 * `parts` follow one another down the window. Columns begin above the end of those before them,
 * but on the same page, so the search begins and ends further away.
 */
export function partsInSight<Part>(parts: ArrayLike<Part>, areaOf: (part: Part) => Area): Part[] {
  const height = window.innerHeight;
  const start = firstPart(parts, (part) => areaOf(part).bottom > -2 * height);
  const end = firstPart(parts, (part) => areaOf(part).top > 3 * height);
  return Array.from({ length: end - start }, (_, i) => parts[start + i]!).filter((part) => {
    const { top, bottom } = areaOf(part);
    return bottom > -height / 2 && top < 1.5 * height; // also what a turn of the wheel brings
  });
}

/** The index of the first for which it holds, as it does for all behind it. */
function firstPart<Part>(parts: ArrayLike<Part>, holds: (part: Part) => boolean): number {
  let [from, to] = [0, parts.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (holds(parts[middle]!)) to = middle;
    else from = middle + 1;
  }
  return from;
}
