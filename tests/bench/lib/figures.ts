// Prints what something costs beside what it is compared with.

import { spawnSync } from "node:child_process";
import { amount } from "../../lib/trial";

export function median(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1]!;
}

/** The median time of several runs, in milliseconds. `prepare` isn't counted. */
export function milliseconds<Input>(
  run: (input: Input) => unknown,
  prepare: () => Input,
  runs = 15,
): number {
  const times = Array.from({ length: amount(runs) }, () => {
    const input = prepare();
    const start = performance.now();
    run(input);
    return performance.now() - start;
  });
  return median(times);
}

/** The best of five runs, so that other work on the machine counts little. */
export function bestTime(run: () => void): number {
  const times = Array.from({ length: amount(5) }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return Math.min(...times);
}

/**
 * The median time of work that pauses for others, and the longest stretch, in any run,
 * in which nothing else could happen.
 */
export async function timed(
  run: () => Promise<unknown>,
  runs = 9,
): Promise<{ time: number; longestBlock: number }> {
  const times: number[] = [];
  let longestBlock = 0;
  for (let i = 0; i < amount(runs); i += 1) {
    const start = performance.now();
    let last = start;
    const look = () => {
      const now = performance.now();
      longestBlock = Math.max(longestBlock, now - last);
      last = now;
    };
    const ticks = setInterval(look, 0);
    await run();
    clearInterval(ticks);
    look();
    times.push(last - start);
  }
  return { time: median(times), longestBlock };
}

/** The median time of another program. */
export function commandTime(command: string, args: string[]): number {
  const run = () => {
    const { status } = spawnSync(command, args, { stdio: ["ignore", "ignore", "inherit"] });
    if (status !== 0) throw new Error(`“${command}” has failed.`);
  };
  return milliseconds(run, () => {}, 5);
}

export type Figure = { time: number; comparison: number; mark: number; longestBlock?: number };

/** The mark is how many times the comparison the scenario may cost. */
export function printFigure(
  scenario: string,
  { time, comparison, mark, longestBlock }: Figure,
): void {
  if (!(comparison > 0)) throw new Error(`${scenario}: there is nothing to compare with.`);
  const factor = time / comparison;
  const verdict = factor <= mark ? "" : "  TOO SLOW";
  console.log(
    `${scenario}: ${time.toFixed(2)} ms, compared with ${comparison.toFixed(2)} ms: ` +
      `${factor.toFixed(2)} × (mark ${mark} ×)${verdict}` +
      (longestBlock === undefined ? "" : `, longest block ${longestBlock.toFixed(0)} ms`),
  );
}

/** Prints the best time beside the milliseconds that are allowed, and gives it. */
export function printTime(scenario: string, allowed: number, run: () => void): number {
  const time = bestTime(run);
  printFigure(scenario, { time, comparison: allowed, mark: 1 });
  return time;
}

/** The best times of several works, taken in turns, so that a busy machine slows them alike. */
function bestTimes(...works: readonly (() => void)[]): number[] {
  const best = works.map(() => Infinity);
  for (let turn = 0; turn < amount(10); turn++)
    works.forEach((work, at) => (best[at] = Math.min(best[at]!, bestTime(work))));
  return best;
}

/** Prints the best time of one work beside that of another. */
export function printBeside(
  scenario: string,
  mark: number,
  work: () => void,
  other: () => void,
): void {
  const [time, comparison] = bestTimes(work, other) as [number, number];
  printFigure(scenario, { time, comparison, mark });
}
