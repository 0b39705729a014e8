// Prints what something costs beside what it is compared with.

/** The median time of several runs, in milliseconds. `prepare` isn't counted. */
export function milliseconds<Input>(
  run: (input: Input) => unknown,
  prepare: () => Input,
  runs = 15,
): number {
  const times = Array.from({ length: runs }, () => {
    const input = prepare();
    const start = performance.now();
    run(input);
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)];
}

export type Figure = { time: number; comparison: number; mark: number };

/** The mark is how many times the comparison the scenario may cost. */
export function printFigure(scenario: string, { time, comparison, mark }: Figure): void {
  const factor = time / comparison;
  const verdict = factor <= mark ? "" : "  TOO SLOW";
  console.log(
    `${scenario}: ${time.toFixed(2)} ms, compared with ${comparison.toFixed(2)} ms: ` +
      `${factor.toFixed(2)} × (mark ${mark} ×)${verdict}`,
  );
}
