// Takes the time from Enter in a cell until the grid is redrawn.

import type { Page } from "playwright-core";
import { amount } from "../../lib/trial";
import { median } from "./figures";

/** The median time of some entries, each into the next cell below this one. */
export async function enterTime(page: Page, first: string): Promise<number> {
  await page.locator(`[data-cell="${first}"]:visible`).click();
  const times: number[] = [];
  for (let run = 0; run < amount(15); run++) {
    times.push(await pressEnter(page));
    await page.waitForTimeout(300); // as people pause
  }
  return median(times);
}

async function pressEnter(page: Page): Promise<number> {
  await page.keyboard.type("7");
  return page.evaluate(async () => {
    const drawn = () =>
      new Promise<void>((resolve) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve();
        requestAnimationFrame(() => port2.postMessage(null));
      });
    await drawn();
    const active = document.querySelector<HTMLElement>(".active-cell")!;
    const options = { key: "Enter", bubbles: true, cancelable: true };
    const start = performance.now();
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", options));
    await drawn();
    const time = performance.now() - start;
    if (active.textContent !== "7") throw new Error("The cell does not show what was typed.");
    return time;
  });
}
