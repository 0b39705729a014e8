// Takes the time from a real key or click until its frame is drawn.

import type { Page } from "playwright-core";
import { amount } from "../../lib/trial";

declare const window: Window & { drawnAfter?: number[] };

/** The times of some keys in milliseconds, in their order. `pause` lies between two keys. */
export async function typeKeys(page: Page, count: number, pause = 60): Promise<number[]> {
  const times: number[] = [];
  for (let i = 0; i < amount(count); i += 1) {
    times.push(await drawnAfter(page, () => page.keyboard.press("abcdefgh "[i % 9]!)));
    await page.waitForTimeout(pause);
  }
  return times;
}

/** The action is one key that writes a letter, or one click. */
export async function drawnAfter(page: Page, action: () => Promise<unknown>): Promise<number> {
  await page.evaluate(watchInput);
  await action();
  const drawn = await page.waitForFunction(() => window.drawnAfter![0], null, {
    polling: 10,
    timeout: 300_000,
  });
  return (await drawn.jsonValue())!;
}

/** Runs in the page. */
function watchInput() {
  const isWatched = window.drawnAfter !== undefined;
  window.drawnAfter = [];
  if (isWatched) return;
  let pressed = 0;
  window.addEventListener("keydown", ({ timeStamp }) => void (pressed = timeStamp), true);
  // It comes right before the letter goes into the text.
  window.addEventListener("keypress", () => untilDrawn(pressed), true);
  window.addEventListener("click", ({ timeStamp }) => untilDrawn(timeStamp), true);

  function untilDrawn(start: number) {
    const note = () => void window.drawnAfter!.push(performance.now() - start);
    // Tasks of other kinds may wait after an input, though nothing is left to do.
    requestAnimationFrame(() => void scheduler.postTask(note, { priority: "user-blocking" }));
  }
}

/** The time that 19 of 20 stay under. */
export function nineteenOfTwenty(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.ceil(times.length * 0.95) - 1]!;
}
