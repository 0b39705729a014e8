/**
 * Gives moves in an order in which each finds its new place free: what stands there leaves first.
 * Where files change places in a circle, one of them goes `aside` meanwhile. `moves` tells the new
 * places by the ones before.
 */
export function* inTurn(
  moves: ReadonlyMap<string, string>,
  aside: (place: string) => string,
): Generator<[source: string, destination: string]> {
  const left = new Map(moves);
  for (let [first] = left.keys(); first !== undefined; [first] = left.keys()) {
    // Each of them has to go where the next one stands.
    const line = new Set([first]);
    let last = first;
    let place = left.get(last)!;
    for (; left.has(place) && !line.has(place); place = left.get(last)!) {
      last = place;
      line.add(last);
    }
    if (line.has(place) && place !== last) {
      const meanwhile = aside(last);
      yield [last, meanwhile];
      left.delete(last);
      left.set(meanwhile, place);
      continue;
    }
    for (const source of [...line].reverse()) {
      yield [source, left.get(source)!];
      left.delete(source);
    }
  }
}
