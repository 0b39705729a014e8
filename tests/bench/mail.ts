// What mail costs the person who searches or reads: the rows of years beside an empty folder,
// and a large letter beside its HTML in a bare frame. Needs a display and an installed browser.

import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { median, printFigure } from "./lib/figures";
import { needWindow } from "./lib/needs";
import { amount } from "../lib/trial";

const frame = 1000 / 60; // ms

needWindow();
const { page, end } = await openApplication(profileWithMail());
await page.getByRole("button", { name: "Mail", exact: true }).click();
await page.locator(".message-row").first().waitFor();
await page.waitForTimeout(amount(2_000, 0)); // the rows are prepared while nothing else is to be done

const searching = await searchTimes(page);
await page.getByLabel("Mail folder").selectOption("archive");
await page.getByText("This folder is empty.").waitFor();
const comparison = median(await searchTimes(page));
printFigure("a key typed into the search over 10,000 rows, beside an empty folder and a frame", {
  time: median(searching),
  comparison: comparison + frame,
  mark: 1,
  longestBlock: Math.max(...searching),
});

await page.getByLabel("Mail folder").selectOption("inbox");
await page.locator(".message-row").first().waitFor();
const times: [number[], number[]] = [[], []];
for (let turn = 0; turn < amount(5); turn += 1) {
  times[0].push(await bareTime(page, largeLetter()));
  times[1].push(await openingTime(page));
}
const [bare, ours] = times.map(median);
printFigure("a cached letter of 1 MiB, beside its HTML in a bare frame", {
  time: ours!,
  comparison: bare!,
  mark: 2,
});
await end();
process.exit();

/** The newest letter is the large one. */
function profileWithMail(): string {
  const profile = scratchFolder();
  const inbox = Array.from({ length: amount(10_000, 10) }, (_, number) => ({
    id: `${number}`,
    subject: `Letter ${number} about the harbour`,
    from_address: `Ada Winter <ada${number % 50}@example.com>`,
    body: `The ferry sails at ${number % 24} o'clock. `.repeat(25),
    created_at: new Date(Date.now() - number * 3_600_000).toISOString(),
  }));
  const messages = { 0: { ...inbox[0], html_body: largeLetter() } };
  const folder = path.join(profile, "Tamwick", "Organizer");
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    path.join(folder, "Local.json"),
    JSON.stringify({
      version: 1,
      ...{ calendar: [], contacts: [], tasks: [], pending: [], conflicts: [] },
      mail: { folders: { inbox }, messages },
    }),
  );
  return profile;
}

function largeLetter(): string {
  const row = `<tr><td style="padding: 4px; font: 14px Arial"><p class="text">The <b>harbour</b> has
    <a href="https://harbour.example/">news</a>, and some more words for a long day.</p></td></tr>`;
  const rows = row.repeat(amount(Math.ceil((1024 * 1024) / row.length)));
  return `<style>.text { margin: 0 }</style><table>${rows}</table>`;
}

/** From each key to the drawn rows, in milliseconds. */
async function searchTimes(page: Page): Promise<number[]> {
  return page.evaluate(async () => {
    const input = document.querySelector<HTMLInputElement>("input[type=search]")!;
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!;
    const times: number[] = [];
    const words = "ferry at 7 o'clock";
    for (let length = 1; length <= words.length; length += 1) {
      await new Promise((pause) => setTimeout(pause, 100));
      const start = performance.now();
      set!.call(input, words.slice(0, length));
      input.dispatchEvent(new Event("input", { bubbles: true }));
      await new Promise<void>((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
      times.push(performance.now() - start);
    }
    set!.call(input, "");
    input.dispatchEvent(new Event("input", { bubbles: true }));
    return times;
  });
}

async function bareTime(page: Page, html: string): Promise<number> {
  return page.evaluate(async (html) => {
    const frame = Object.assign(document.createElement("iframe"), { srcdoc: html });
    frame.sandbox.value = "";
    frame.style.cssText = "position: fixed; inset: 0; width: 600px; height: 500px";
    const start = performance.now();
    const loaded = new Promise((resolve) => (frame.onload = resolve));
    document.body.append(frame);
    await loaded;
    const time = performance.now() - start;
    frame.remove();
    return time;
  }, html);
}

/** From the click on its row. */
async function openingTime(page: Page): Promise<number> {
  const time = await page.evaluate(async () => {
    const start = performance.now();
    document.querySelector<HTMLElement>(".message-row")!.click();
    let frame: HTMLIFrameElement | null;
    while (!(frame = document.querySelector('iframe[title="HTML message"]')))
      await new Promise((turn) => setTimeout(turn));
    await new Promise((resolve) => (frame!.onload = resolve));
    return performance.now() - start;
  });
  await page.getByRole("button", { name: "Close message" }).click();
  return time;
}
