// How fast the application starts, types, drafts, saves and closes. Needs a display
// and an installed browser.

import { spawnSync } from "node:child_process";
import { chmodSync, mkdirSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import type { Tamwick } from "../../src/core/bridge/tamwick";
import {
  openApplication,
  openBareBrowser,
  program,
  scratchFolder,
  untilItWorks,
  type Opened,
} from "../../src/testing/open-application";
import { median, printFigure } from "./lib/figures";
import { needWindow } from "./lib/needs";
import { amount, isTrial } from "../lib/trial";
import { endBenchmark, sharedInTrial } from "./lib/shared-window";
import { typeKeys } from "./lib/typing";

declare const window: { tamwick: Tamwick };

const mebibyte = amount(1024 * 1024, 1024); // one KiB in a trial

needWindow();
const first = scratchFolder();
const newProfile = () => (isTrial ? first : scratchFolder());
const open = sharedInTrial(openApplication);
const openBare = isTrial ? open : openBareBrowser;

await launch();
await secondStart();
await texts();
await stateWithLargeDrafts();
await closing();
await endBenchmark();

async function launch() {
  const profile = newProfile();
  writeDrafts(profile, amount(50), mebibyte);
  const files = path.join(profile, "Tamwick", "Documents");
  mkdirSync(files, { recursive: true });
  for (let index = 0; index < amount(5_000); index++)
    writeFileSync(path.join(files, `${index}.txt`), "");
  const bare = scratchFolder();
  printFigure("Launch to shown window, 50 drafts, 5,000 files", {
    time: await shownAfter(() => open(profile)),
    comparison: await shownAfter(() => openBare(bare)),
    mark: 1.5,
  });
}

async function secondStart() {
  const profile = newProfile();
  const first = await open(profile);
  const file = path.join(profile, "note.txt");
  writeFileSync(file, "");
  const empty = path.join(profile, "empty.mjs");
  writeFileSync(empty, "");
  const run = (...args: string[]) =>
    medianTime(amount(9), async () => void spawnSync(process.execPath, args, { stdio: "inherit" }));
  const comparison = await run(empty);
  printFigure("Second start that hands over a file", {
    time: await run(program, `--tamwick-profile=${profile}`, "--tamwick-open", file),
    comparison,
    mark: (comparison + 100) / comparison,
  });
  await first.end();
}

/** Each beside a text of one line, which takes the start of a second process and a frame, too. */
async function texts() {
  const profile = newProfile();
  const { page, end } = await open(profile);
  const measure = async (name: string, text: string) => {
    const file = path.join(profile, `${name}.txt`);
    writeFileSync(file, text);
    const opening = await handedOver(page, profile, file);
    return { opening, key: median(await typeKeys(page, 25)) };
  };
  await measure("the first text", "");
  const short = await measure("one line", "A line");
  const long = {
    "4 MiB": longText(),
    "100,000 lines": "A line\n".repeat(amount(100_000)),
    "1,000,000 lines": "\n".repeat(amount(1_000_000)),
  };
  for (const [name, text] of Object.entries(long)) {
    const { opening, key } = await measure(name, text);
    printFigure(`Opening a text of ${name}`, { time: opening, comparison: short.opening, mark: 3 });
    printFigure("A key typed in it", { time: key, comparison: short.key, mark: 2 });
  }
  await page.waitForTimeout(2_000); // their own drafts are written by then
  const pause = await longestPause(page, "4 MiB.txt");
  printFigure("Longest pause when a draft of 4 MiB leaves", {
    time: pause,
    comparison: 50,
    mark: 1,
  });
  await end();
}

/** Until the text is drawn and has the keyboard. */
async function handedOver(page: Page, profile: string, file: string): Promise<number> {
  const started = performance.now();
  spawnSync(process.execPath, [program, `--tamwick-profile=${profile}`, "--tamwick-open", file]);
  const name = path.basename(file);
  await page.locator(`[aria-label="${name}"] .cm-content:focus`).waitFor({ timeout: 0 });
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))));
  return performance.now() - started;
}

async function stateWithLargeDrafts() {
  const profile = newProfile();
  writeDrafts(profile, amount(50), 5 * mebibyte);
  const { page, end } = await open(profile);
  const ask = (command: "state" | "pdfCancel") =>
    medianTime(amount(15), () =>
      page.evaluate((name) => window.tamwick.request(name).then(() => {}), command),
    );
  await ask("state");
  const comparison = await ask("pdfCancel");
  printFigure("Status with 50 drafts of 5 MiB", {
    time: await ask("state"),
    comparison,
    mark: (comparison + 5) / comparison,
  });
  await end();
}

/** From the wish to close until the first question, with ten large texts just changed. */
async function closing() {
  const profile = newProfile();
  const asked = path.join(profile, "asked");
  const dialogs = path.join(profile, "tools", "zenity");
  mkdirSync(path.dirname(dialogs), { recursive: true });
  writeFileSync(dialogs, `#!/bin/sh\n[ "$1" = --version ] && exit 0\ntouch "${asked}"\nexit 1\n`);
  chmodSync(dialogs, 0o755);
  const { page, end } = await open(profile);
  page.on("dialog", () => {}); // or the question before closing would be answered here
  for (const file of writeTexts(profile, amount(10))) {
    spawnSync(process.execPath, [program, `--tamwick-profile=${profile}`, "--tamwick-open", file]);
    await page.getByTitle(path.basename(file)).first().waitFor({ timeout: 0 });
  }
  await page.getByRole("button", { name: "Photos", exact: true }).click({ timeout: 0 });
  await page.evaluate(async () => {
    for (const line of document.querySelectorAll(".cm-line:first-child")) line.append("a");
    await new Promise((taken) => setTimeout(taken));
  });
  const started = Date.now();
  await page.close({ runBeforeUnload: true });
  const { mtimeMs } = await untilItWorks(async () => statSync(asked));
  const time = mtimeMs - started;
  printFigure("Drafts of ten changed 4 MiB texts at closing", { time, comparison: 2_000, mark: 1 });
  await end();
}

async function shownAfter(open: () => Promise<Opened>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < amount(6); run++) {
    const { shownAfter, end } = await open();
    await end();
    times.push(shownAfter);
  }
  // The first one reads everything from the disk.
  return median(times.slice(amount(1, 0)));
}

async function medianTime(runs: number, run: () => Promise<void>): Promise<number> {
  const times: number[] = [];
  for (let index = 0; index < runs; index++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  return median(times);
}

/** While a draft of the text leaves. Typing itself isn't counted: it is the browser's work. */
async function longestPause(page: Page, file: string): Promise<number> {
  const draft = { name: file, text: longText() };
  return page.evaluate(async ({ name, text }) => {
    const status = await window.tamwick.request("state");
    const { id } = status.recovery.find((known) => known.name === name)!;
    const left = window.tamwick.request("draft", { id, model: { kind: "text", text } });
    let hasLeft = false;
    void left.then(() => (hasLeft = true));
    let longest = 0;
    for (let last = performance.now(); !hasLeft;) {
      await new Promise((resolve) => setTimeout(resolve));
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }, draft);
}

function longText(): string {
  const line = "The quick brown fox jumps over the lazy dog, and nobody loses a word.\n";
  return line.repeat(Math.floor((4 * mebibyte - 1_000) / line.length));
}

function writeTexts(folder: string, count: number): string[] {
  return Array.from({ length: count }, (_, index) => {
    const file = path.join(folder, `long-${index}.txt`);
    writeFileSync(file, longText());
    return file;
  });
}

function writeDrafts(profile: string, count: number, size: number) {
  const folder = path.join(profile, "recovery");
  mkdirSync(folder, { recursive: true });
  for (let index = 0; index < count; index++) {
    const id = crypto.randomUUID();
    const model = { kind: "text", text: "a".repeat(size) };
    const draft = { version: 1, id, name: `Draft ${index}.txt`, model, updated: index };
    writeFileSync(path.join(folder, `${id}.json`), JSON.stringify(draft));
  }
}
