/**
 * Gives moves in an order in which each finds its new place free, in any letter case: what stands
 * there leaves first. Where files change places in a circle, one of them goes `aside` meanwhile.
 * `moves` tells the new places by the ones before.
 */
export function* inTurn(
  moves: ReadonlyMap<string, string>,
  aside: (place: string) => string,
): Generator<[source: string, destination: string]> {
  const left = new Map(moves);
  const standing = new Map([...moves.keys()].map((source) => [source.toLowerCase(), source]));
  /** What has to leave before a file can move. It isn't in its own way. */
  const inTheWayOf = (source: string) => {
    const other = standing.get(left.get(source)!.toLowerCase());
    return other !== source && other !== undefined && left.has(other) ? other : undefined;
  };
  for (let [first] = left.keys(); first !== undefined; [first] = left.keys()) {
    // Each of them has to go where the next one stands.
    const line = new Set([first]);
    let last = first;
    let next = inTheWayOf(last);
    for (; next !== undefined && !line.has(next); next = inTheWayOf(last)) {
      last = next;
      line.add(last);
    }
    if (next !== undefined) {
      const meanwhile = aside(last);
      yield [last, meanwhile];
      left.set(meanwhile, left.get(last)!);
      left.delete(last);
      continue;
    }
    for (const source of [...line].reverse()) {
      yield [source, left.get(source)!];
      left.delete(source);
    }
  }
}
