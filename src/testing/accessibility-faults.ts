import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "playwright-core";

const checker = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/**
 * Half faded in, a button has colours that nobody reads. What turns forever, or moves with the
 * scroll bar, never ends.
 */
const restOfFading = () =>
  Promise.allSettled(
    document
      .getAnimations()
      .filter(({ timeline }) => timeline === document.timeline)
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
      .map(({ finished }) => finished),
  );

/** What keeps people from using the page as it stands, with the places. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.evaluate(restOfFading);
  return (await page.evaluate(`${checker}; axe.run().then(({ violations }) =>
    violations.map(({ id, nodes }) => id + ": " + nodes.map(({ target }) => target).join(", ")))`)) as string[];
}
