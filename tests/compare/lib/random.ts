/** The same numbers for the same seed. */
export function randomFrom(seed: number) {
  let state = seed * 2_654_435_761;
  const next = () => {
    state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x6d2b79f5) | 0;
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  return {
    below,
    oneIn: (chance: number) => next() * chance < 1,
    oneOf: <Item>(...items: readonly Item[]) => items[below(items.length)]!,
  };
}

export type Random = ReturnType<typeof randomFrom>;
