// What one Flash Fill may cost altogether: reading cells, learning and filling count
// against the same budget.

export type FlashFillBudget = {
  step(count?: number): void;
  text(characters: number): void; // UTF-16 code units that were read or built
};

const mostWork = 4_000_000;
const mostText = 16_000_000;

/** `onWork` hears of every step, the one that breaks the limit included. */
export function flashFillBudget(onWork: () => void = () => {}): FlashFillBudget {
  let work = 0;
  let characters = 0;
  return {
    step(count = 1) {
      work += count;
      onWork();
      if (work > mostWork)
        throw new Error(
          "Flash Fill pattern search exceeds the local work limit. Add simpler examples or select fewer rows.",
        );
    },
    text(count) {
      characters += count;
      if (characters > mostText)
        throw new Error("Flash Fill exceeds the local text limit. Select fewer rows.");
    },
  };
}
