// Where the rows or the columns of a worksheet lie, in pixels. Only lines of an unusual size
// are kept, so a worksheet of a million rows costs no more than its exceptions.

export type Lines = {
  readonly count: number;
  readonly size: number; // of every line that is not listed
  readonly others: Int32Array; // their indexes, ascending
  readonly ends: Float64Array; // where each of them ends
};

/** `sizes` holds the lines of another size. Hidden ones have the size 0. */
export function linesOf(count: number, size: number, sizes: ReadonlyMap<number, number>): Lines {
  const others = Int32Array.from(sizes.keys()).sort();
  const ends = new Float64Array(others.length);
  let end = 0;
  let next = 0;
  for (let at = 0; at < others.length; at++) {
    const index = others[at]!;
    end += (index - next) * size + sizes.get(index)!;
    ends[at] = end;
    next = index + 1;
  }
  return { count, size, others, ends };
}

/** Where a line begins. The one after the last line begins where that ends. */
export function startOf({ size, others, ends }: Lines, index: number): number {
  const before = countWhile(others, (other) => other < index);
  if (before === 0) return index * size;
  return ends[before - 1]! + (index - others[before - 1]! - 1) * size;
}

export function sizeOf(lines: Lines, index: number): number {
  return startOf(lines, index + 1) - startOf(lines, index);
}

export function totalSize(lines: Lines): number {
  return startOf(lines, lines.count);
}

/** The last line that begins at this offset or before: the one that shows there. */
export function lineAt({ count, size, others, ends }: Lines, offset: number): number {
  const before = countWhile(ends, (end) => end <= offset);
  const [next, start] = before === 0 ? [0, 0] : [others[before - 1]! + 1, ends[before - 1]!];
  let index = next + Math.floor((offset - start) / size);
  // Sizes such as 21⅓ px are not exact, and the line that begins here would be missed.
  if (start + (index + 1 - next) * size <= offset) index++;
  return Math.max(0, Math.min(index, others[before] ?? index, count - 1));
}

/** How many entries of a sorted list fulfil a condition that holds up to some entry. */
function countWhile(list: Int32Array | Float64Array, holds: (entry: number) => boolean): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(list[middle]!)) low = middle + 1;
    else high = middle;
  }
  return low;
}
