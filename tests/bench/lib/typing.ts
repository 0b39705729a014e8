// Types with real keys and takes the time from each key until its frame is drawn.

import type { Page } from "playwright-core";

declare const window: Window & { drawnAfter: number[] };

/** The times of some keys in milliseconds, in their order. `pause` lies between two keys. */
export async function typeKeys(page: Page, count: number, pause = 60): Promise<number[]> {
  await page.evaluate(watchKeys);
  for (let i = 0; i < count; i += 1) {
    await page.keyboard.press("abcdefgh "[i % 9]!);
    await page.waitForFunction((drawn) => window.drawnAfter.length > drawn, i, { polling: 10 });
    await page.waitForTimeout(pause);
  }
  return page.evaluate(() => window.drawnAfter);
}

/** Runs in the page. */
function watchKeys() {
  const isWatched = "drawnAfter" in window;
  window.drawnAfter = [];
  if (isWatched) return;
  let pressed = 0;
  window.addEventListener("keydown", ({ timeStamp }) => void (pressed = timeStamp), true);
  // It comes right before the letter goes into the text.
  window.addEventListener(
    "keypress",
    () => {
      const start = pressed;
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => window.drawnAfter.push(performance.now() - start);
      requestAnimationFrame(() => port2.postMessage(null));
    },
    true,
  );
}

export function median(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1]!;
}

/** The time that 19 of 20 keys stay under. */
export function nineteenOfTwenty(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.ceil(times.length * 0.95) - 1]!;
}
