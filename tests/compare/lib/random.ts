/** The same numbers for the same seed. */
export function randomFrom(seed: number) {
  let state = seed * 2_654_435_761;
  const next = () => {
    state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x6d2b79f5) | 0;
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32;
  };
  return {
    below: (limit: number) => Math.floor(next() * limit),
    oneIn: (chance: number) => next() * chance < 1,
  };
}

export type Random = ReturnType<typeof randomFrom>;
