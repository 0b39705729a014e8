// How fast the grid answers in the real window: a workbook of 5 × 18,000 cells, 5,000 of
// them formulas.

import { writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { wayOut } from "../../src/shell/browser/page-channel-script";
import { provideDisplay } from "../../src/shell/testing/display";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel, WorksheetModel } from "../../src/workbook/model/workbook-model";
import { largeWorkbook } from "../../src/workbook/testing/sample-workbook";
import {
  openApplication,
  openBareBrowser,
  scratchFolder,
  type Opened,
} from "../../src/testing/open-application";
import { printFigure } from "./lib/figures";
import { workbookWithFormulas } from "./lib/large-workbook";
import { endBenchmark, sharedInTrial } from "./lib/shared-window";
import { amount } from "../lib/trial";

const large = workbookWithFormulas();
const open = sharedInTrial(openWorkbook);
/**
 * Goes into the page with `installHelpers`, where `median` takes the smaller of this and the runs
 * asked for. With 100 it limits nothing, as the highest request is 25.
 */
const mostRuns = amount(100); // of one action: no figure takes so many

/**
 * Has to be there before the first window opens, and ends only after the last measurement.
 */
const display = await provideDisplay();
await edits();
await scrolling();
display.end();
await endBenchmark();

async function edits() {
  // The small workbook is measured and closed before the large one opens, so the two windows don't
  // slow each other.
  const small = await open(largeWorkbook(1, 100));
  const comparison = await enterTime(small.page);
  await small.end();

  const { page, end } = await open(large);
  const time = await enterTime(page);
  printFigure("Enter in a cell until the grid is redrawn", { time, comparison: 150, mark: 1 });
  // The mark is made so that the large workbook may take 100 ms longer than the small one: if that
  // takes 50 ms, the mark is 3 and the limit 150 ms.
  printFigure("The same, and with 100 cells", {
    time,
    comparison,
    mark: (comparison + 100) / comparison,
  });
  const kibibytes = (await sentBy(page, () => typeAndEnter(page))) / 1024;
  console.log(`One commit and its draft send ${kibibytes.toFixed(1)} KiB (mark 16 KiB)`);

  const letter = await letterTime(page);
  // 16 ms is about one frame on a screen with 60 pictures a second.
  printFigure("A letter typed in the cell editor", { time: letter, comparison: 16, mark: 1 });
  console.log(`The same in a bare input: ${(await bareLetterTime()).toFixed(1)} ms`);
  const thousand = await pasteTime(page, amount(1_000, 20));
  const paste = await pasteTime(page, amount(10_000, 20));
  printFigure("Pasting 10,000 fields", { time: paste, comparison: 500, mark: 1 });
  // Ten times the fields may take twelve times as long, so the cost has to grow almost in step
  // with the size.
  printFigure("The same, and 1,000 fields", { time: paste, comparison: thousand, mark: 12 });
  await memory(page);
  const insertion = await insertionTime(page);
  printFigure("Inserting a row at the top", { time: insertion, comparison: 500, mark: 1 });
  await end();
}

/** What 50 commits leave behind, beside deep copies of the model. */
async function memory(page: Page) {
  const tools = await page.context().newCDPSession(page);
  // Garbage is collected first, so only what is still reachable counts. Without that, the result
  // would depend on when the browser last cleaned up.
  const used = async () => {
    await tools.send("HeapProfiler.collectGarbage");
    const { usedSize } = await tools.send("Runtime.getHeapUsage");
    return usedSize / 1024 ** 2;
  };
  const before = await used();
  for (let commit = 0; commit < amount(50); commit++) await typeAndEnter(page);
  await page.waitForTimeout(amount(3_000, 0)); // until all are checked and drafted
  // Read before the copies below are made, so that they aren't part of the growth.
  const grown = (await used()) - before;

  const text = JSON.stringify(large);
  // The text is parsed inside the page, so the copy lies in the heap that is measured. `void`
  // keeps the result from being sent back.
  await page.evaluate((json) => void (window.copies = [JSON.parse(json)]), text);
  const withOne = await used();
  await page.evaluate(() => void window.copies!.push(structuredClone(window.copies![0])));
  // Covers the second copy only, as the first was already there at the reading before. If the heap
  // grew by 30 MiB and a copy takes 10, the commits left 3.0 copies behind.
  const copy = (await used()) - withOne;
  await page.evaluate(() => delete window.copies);
  console.log(
    `Heap after 50 commits: grown by ${grown.toFixed(0)} MiB, ` +
      `a deep copy is ${copy.toFixed(0)} MiB: ${(grown / copy).toFixed(1)} copies (mark 4)`,
  );
}

async function scrolling() {
  const full = await open(filteredWorkbook());
  const frames = await frameTimes(full.page);
  await full.end();
  const empty = await open(largeWorkbook(1, 1));
  const bare = await frameTimes(empty.page);
  await empty.end();
  // The share of intervals that last at most two frames at 60 pictures a second.
  const within = frames.filter((time) => time <= 33).length / frames.length;
  console.log(`Frames within 33 ms while scrolling: ${(100 * within).toFixed(0)} % (mark 95 %)`);
  printFigure("Longest frame", { time: Math.max(...frames), comparison: 100, mark: 1 });
  printFigure("Average frame, and of an empty sheet", {
    time: average(frames),
    comparison: average(bare),
    mark: 2,
  });
}

/** A full sheet under a filter and 20 rules. */
function filteredWorkbook(): WorkbookModel {
  // Only the first sheet is replaced, by a new object. `large` stays as it is for whoever opens it
  // next.
  const [first, ...others] = large.sheets;
  // The rules compare with 0, 100 and so on up to 1900. Their fills run from #ff20ff to #ff58ff:
  // the number in the middle always has two digits, which keeps each colour valid.
  const sheet: WorksheetModel = {
    ...first!,
    autoFilter: {
      ref: "A1:J1800",
      columns: [{ column: 1, operator: "notContains", values: ["7"] }],
    },
    conditionalFormats: Array.from({ length: 20 }, (_, rule) => ({
      ref: "A1:J1800",
      operator: "greaterThan",
      values: [`${rule * 100}`],
      format: { fill: `#ff${(10 + rule) * 2}ff` },
    })),
  };
  return { ...large, sheets: [sheet, ...others] };
}

async function openWorkbook(model: WorkbookModel): Promise<Opened> {
  const profile = scratchFolder();
  const file = path.join(profile, "workbook.xlsx");
  writeFileSync(file, writeWorkbook(model));
  const opened = await openApplication(profile, "--tamwick-open", file);
  await opened.page.getByRole("grid").waitFor();
  // Comes after the grid has appeared, because helpers set on a page are lost when another page
  // loads in its place.
  await opened.page.evaluate(installHelpers, mostRuns);
  return opened;
}

// --- In the page ------------------------------------------------------------------

type Helpers = {
  /** Ends when the next picture has been drawn. */
  drawn(): Promise<void>;
  press(key: string): void;
  median(runs: number, run: () => Promise<number>): Promise<number>;
};

/**
 * Describes the window of the page for the compiler. The functions given to `evaluate` run there
 * and reach the helpers only through this object.
 */
declare const window: { helpers: Helpers; copies?: unknown[] };

/**
 * Playwright sends this function to the page as text, so it can't see the module around it. That
 * is why the limit comes in as a parameter.
 */
function installHelpers(mostRuns: number) {
  const helpers: Helpers = {
    drawn: () =>
      new Promise((drawn) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => drawn();
        // The callback runs shortly before the browser draws. The message sent from it is handled
        // as a task of its own afterwards, so the promise ends after the drawing and not before
        // it.
        requestAnimationFrame(() => port2.postMessage(null));
      }),
    press(key) {
      // A made-up key event doesn't insert text, so a single character goes in through an editing
      // command, which raises input events as typing does. Longer names such as "Enter" are sent
      // as a key event to the focused element.
      if (key.length === 1) return void document.execCommand("insertText", false, key);
      const options = { key, bubbles: true, cancelable: true };
      document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", options));
    },
    async median(runs, run) {
      const times: number[] = [];
      // One run after the other, with the pause outside the measured time.
      for (let index = 0; index < Math.min(runs, mostRuns); index++) {
        times.push(await run());
        await new Promise((resolve) => setTimeout(resolve, 100)); // as people pause
      }
      // The comparison function is needed, since sorting without one would put 100 before 9. Of 15
      // times the one at index 7 is taken; of an even number it is the upper of the middle two.
      return times.sort((a, b) => a - b)[times.length >> 1]!;
    },
  };
  Object.assign(window, { helpers });
}

async function cellAtTop(page: Page, address: string) {
  // Earlier steps may have left the grid scrolled. The locator returned looks for the cell only
  // when it is used, after this.
  await page.getByRole("grid").evaluate((grid) => (grid.scrollTop = 0));
  return page.locator(`[data-cell="${address}"]`);
}

/** Each into the next cell of column A. */
async function enterTime(page: Page): Promise<number> {
  await (await cellAtTop(page, "A2")).click();
  return page.evaluate(() => {
    const { drawn, press, median } = window.helpers;
    return median(15, async () => {
      // Looked up in each run, as Enter moves on to another cell. The reference is kept so that
      // the check below reads the cell that was left.
      const active = document.querySelector(".active-cell")!;
      press("7");
      await drawn();
      // The typed character has been drawn by now, so only Enter is measured.
      const start = performance.now();
      press("Enter");
      await drawn();
      const time = performance.now() - start;
      // Makes sure that the picture waited for already showed the entry. Otherwise a grid that
      // updates later would look fast.
      if (active.textContent !== "7") throw new Error("The cell does not show what was typed.");
      return time;
    });
  });
}

async function typeAndEnter(page: Page): Promise<void> {
  // Types into whichever cell is active, so the caller has to have selected one.
  await page.evaluate(async () => {
    const { drawn, press } = window.helpers;
    press("8");
    await drawn();
    press("Enter");
    await drawn();
  });
}

async function letterTime(page: Page): Promise<number> {
  // The double click opens the editor, which must have the focus before `letters` inserts
  // anything. Escape leaves it again before the next measurement.
  await (await cellAtTop(page, "B2")).dblclick();
  const time = await letters(page);
  await page.keyboard.press("Escape");
  return time;
}

async function bareLetterTime(): Promise<number> {
  const { page, end } = await openBareBrowser(scratchFolder());
  await page.setContent("<input autofocus>");
  await page.evaluate(installHelpers, mostRuns);
  // Gives the input the focus. The same function then measures it as in the cell editor, so the
  // two times can be compared.
  await page.locator("input").click();
  const time = await letters(page);
  await end();
  return time;
}

function letters(page: Page): Promise<number> {
  return page.evaluate(() =>
    window.helpers.median(25, async () => {
      const start = performance.now();
      document.execCommand("insertText", false, "a");
      await window.helpers.drawn();
      return performance.now() - start;
    }),
  );
}

async function pasteTime(page: Page, fields: number): Promise<number> {
  // Each line has ten fields, so 10,000 fields are passed on as 1,000 rows.
  await (await cellAtTop(page, "A1")).click();
  return page.evaluate((rows) => {
    const { drawn, median } = window.helpers;
    // Goes into the first field of every line and so into A1. Each paste thus differs from the one
    // before, and the check can't be met by what that one left.
    let run = 0;
    return median(5, async () => {
      const clipboardData = new DataTransfer();
      run++;
      const line = (row: number) => `${run}\t${row}\ttext\t1.5\tx\ty\tz\t0\tlast\tend`;
      clipboardData.setData(
        "text/plain",
        Array.from({ length: rows }, (_, at) => line(at)).join("\n"),
      );
      // The clipboard is filled before this, so building the text isn't counted.
      const start = performance.now();
      document.activeElement!.dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
      );
      await drawn();
      const time = performance.now() - start;
      const shown = document.querySelector('[data-cell="A1"]')!.textContent;
      if (shown !== `${run}`) throw new Error("The grid does not show what was pasted.");
      return time;
    });
  }, fields / 10);
}

async function insertionTime(page: Page): Promise<number> {
  // Opens the part of the window that holds the button looked up below.
  await page.getByRole("button", { name: "Insert", exact: true }).click();
  return page.evaluate(() => {
    const { drawn, median } = window.helpers;
    const button = document.querySelector<HTMLElement>('[aria-label="Insert rows above"]')!;
    // The button is looked up once and has to stay in the page for all runs. The rows add up, as
    // none is taken out again.
    return median(5, async () => {
      const start = performance.now();
      button.click();
      await drawn();
      return performance.now() - start;
    });
  });
}

/** While the grid scrolls by half its height with every frame, and then by single rows. */
function frameTimes(page: Page): Promise<number[]> {
  return page.evaluate(
    async (count) => {
      const grid = document.querySelector('[role="grid"]')!;
      const times: number[] = [];
      let last = 0;
      for (let frame = 0; frame < count; frame++) {
        const now = await new Promise<number>(requestAnimationFrame);
        // The first frame has none before it, so 300 frames give 299 intervals.
        if (last) times.push(now - last);
        last = now;
        // Set after the time was noted, so the work it causes falls into the next interval. Of 300
        // frames, 150 jump by half the height and 150 move by 30 pixels.
        grid.scrollTop += frame < count / 2 ? grid.clientHeight / 2 : 30;
      }
      return times;
    },
    amount(300, 10),
  );
}

/** Bytes on their way to the main process until its draft is written. */
async function sentBy(page: Page, act: () => Promise<void>): Promise<number> {
  const tools = await page.context().newCDPSession(page);
  let bytes = 0;
  // Listens before the events are turned on, so none is missed. The length is counted in UTF-8
  // bytes, where "é" counts as two.
  tools.on("Runtime.bindingCalled", ({ payload }) => (bytes += Buffer.byteLength(payload)));
  await tools.send("Runtime.enable");
  await tools.send("Runtime.addBinding", { name: wayOut });
  await act();
  // A fixed wait: what is sent later than this isn't counted.
  await page.waitForTimeout(2_000);
  await tools.detach();
  // A commit has to send something, so zero means that the listener heard nothing, and the figure
  // would pass its mark for the wrong reason.
  if (bytes === 0) throw new Error("Nothing was sent.");
  return bytes;
}

function average(times: number[]): number {
  // Needs at least one time: an empty list gives 0 / 0, which is NaN.
  return times.reduce((sum, time) => sum + time, 0) / times.length;
}
