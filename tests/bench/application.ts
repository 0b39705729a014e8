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
import { printFigure } from "./lib/figures";
import { needWindow } from "./lib/needs";

declare const window: { tamwick: Tamwick };

const mebibyte = 1024 * 1024;

needWindow();
spawnSync(process.execPath, ["scripts/build.js"], { stdio: "inherit" });

await launch();
await secondStart();
await typing();
await stateWithLargeDrafts();
await closing();
process.exit();

async function launch() {
  const profile = scratchFolder();
  writeDrafts(profile, 50, mebibyte);
  const files = path.join(profile, "Tamwick", "Documents");
  mkdirSync(files, { recursive: true });
  for (let index = 0; index < 5_000; index++) writeFileSync(path.join(files, `${index}.txt`), "");
  const bare = scratchFolder();
  printFigure("Launch to shown window, 50 drafts, 5,000 files", {
    time: await shownAfter(() => openApplication(profile)),
    comparison: await shownAfter(() => openBareBrowser(bare)),
    mark: 1.5,
  });
}

async function secondStart() {
  const profile = scratchFolder();
  const first = await openApplication(profile);
  const file = path.join(profile, "note.txt");
  writeFileSync(file, "");
  const empty = path.join(profile, "empty.mjs");
  writeFileSync(empty, "");
  const run = (...args: string[]) =>
    median(9, async () => void spawnSync(process.execPath, args, { stdio: "inherit" }));
  const comparison = await run(empty);
  printFigure("Second start that hands over a file", {
    time: await run(program, `--tamwick-profile=${profile}`, "--tamwick-open", file),
    comparison,
    mark: (comparison + 100) / comparison,
  });
  await first.end();
}

async function typing() {
  const profile = scratchFolder();
  const [file] = writeTexts(profile, 1);
  const { page, end } = await openApplication(profile, "--tamwick-open", file);
  await page.waitForSelector("textarea");
  const time = await keyTime(page);
  await page.waitForTimeout(2_000); // its own draft is written by then
  const pause = await longestPause(page);
  await end();

  const bare = await openBareBrowser(scratchFolder());
  await bare.page.setContent("<textarea style='width: 100%; height: 90vh'></textarea>");
  await bare.page.evaluate((text) => {
    document.querySelector("textarea")!.value = text;
  }, longText());
  printFigure("A key typed in a 4 MiB text", {
    time,
    comparison: await keyTime(bare.page),
    mark: 1.5,
  });
  printFigure("Longest pause when its draft leaves", { time: pause, comparison: 50, mark: 1 });
  await bare.end();
}

async function stateWithLargeDrafts() {
  const profile = scratchFolder();
  writeDrafts(profile, 50, 5 * mebibyte);
  const { page, end } = await openApplication(profile);
  const ask = (command: "state" | "pdfCancel") =>
    median(15, () => page.evaluate((name) => window.tamwick.request(name).then(() => {}), command));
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
  const profile = scratchFolder();
  const asked = path.join(profile, "asked");
  const dialogs = path.join(profile, "tools", "zenity");
  mkdirSync(path.dirname(dialogs), { recursive: true });
  writeFileSync(dialogs, `#!/bin/sh\n[ "$1" = --version ] && exit 0\ntouch "${asked}"\nexit 1\n`);
  chmodSync(dialogs, 0o755);
  const { page, end } = await openApplication(profile);
  page.on("dialog", () => {}); // or the question before closing would be answered here
  for (const file of writeTexts(profile, 10)) {
    spawnSync(process.execPath, [program, `--tamwick-profile=${profile}`, "--tamwick-open", file]);
    await page.getByTitle(path.basename(file)).first().waitFor({ timeout: 0 });
  }
  await page.getByRole("button", { name: "Photos", exact: true }).click({ timeout: 0 });
  await page.evaluate(async () => {
    const areas = document.querySelectorAll("textarea");
    for (const area of areas) area.setRangeText("a", 5, 5, "end");
    // The browser draws each text while somebody types in it, and not at closing.
    await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
    for (const area of areas) area.dispatchEvent(new InputEvent("input", { bubbles: true }));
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
  for (let run = 0; run < 6; run++) {
    const { shownAfter, end } = await open();
    await end();
    // The first one reads everything from the disk.
    if (run > 0) times.push(shownAfter);
  }
  return middle(times);
}

async function median(runs: number, run: () => Promise<void>): Promise<number> {
  const times: number[] = [];
  for (let index = 0; index < runs; index++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  return middle(times);
}

function middle(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1];
}

/** From a typed letter until the next picture is drawn. */
async function keyTime(page: Page): Promise<number> {
  await page.locator("textarea").click();
  return page.evaluate(async () => {
    const area = document.querySelector("textarea")!;
    area.setSelectionRange(1_000, 1_000);
    const times: number[] = [];
    for (let index = 0; index < 25; index++) {
      const start = performance.now();
      document.execCommand("insertText", false, "a");
      await new Promise<void>((drawn) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => drawn();
        requestAnimationFrame(() => port2.postMessage(null));
      });
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[times.length >> 1];
  });
}

/** While a draft of the text leaves. Typing itself isn't counted: it is the browser's work. */
async function longestPause(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const status = await window.tamwick.request("state");
    const text = `${document.querySelector("textarea")!.value}.`;
    const left = window.tamwick.request("draft", {
      id: status.recovery[0].id,
      model: { kind: "text", text },
    });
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
  });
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
