// A workbook of 90,000 cells and 18,000 formulas on five worksheets in the real window,
// beside a LibreOffice that already runs and shows it in a window, too. All marks hold on a
// machine that does nothing else.

import { spawn } from "node:child_process";
import { appendFileSync, copyFileSync, readFileSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { createInterface } from "node:readline";
import { claimInstance } from "../../src/shell/single-instance";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, scratchFolder, untilItWorks } from "../../src/testing/open-application";
import { enterTime } from "./lib/enter-time";
import { median, printFigure } from "./lib/figures";
import { needProgram } from "./lib/needs";

const runs = 5;

needProgram("LibreOffice", "soffice");
const profile = scratchFolder();
const display = await provideDisplay();
const office = await runningOffice();
const silences = path.join(profile, "silences.txt");
watchMainProcess();
const { page, end } = await openApplication(profile);

await open("small");
const smallEnter = await enterTime(page, "B3");
await page.keyboard.press("Control+s");
await page.getByText("Saved on this computer").waitFor();
await close("small");

// In turns, so that other work on the machine slows both alike.
const theirs: OfficeTimes[] = [];
const opening: OpeningTimes[] = [];
const openingAgain: OpeningTimes[] = []; // the file then holds our exact model, too
const saving: number[] = [];
let lastEntry = 100;
const savingAgain: number[] = [];
let enter = 0;
for (let run = 0; run < runs; run++) {
  theirs.push(await office.measure());
  const name = `book-${run}`;
  copyFileSync(path.join(profile, "book.xlsx"), path.join(profile, `${name}.xlsx`));
  opening.push(await open(name));
  if (run === 0) enter = await enterTime(page, "B3");
  saving.push(await saveTime(name));
  await close(name);
  openingAgain.push(await open(name));
  savingAgain.push(await saveTime(name));
  await close(name);
}
await end();
office.end();
display.end();

for (const [what, times] of [
  ["Opening it", opening],
  ["Opening it again", openingAgain],
] as const) {
  const comparison = median(theirs.map(({ open }) => open));
  const shown = median(times.map(({ shown }) => shown));
  const editable = median(times.map(({ editable }) => editable));
  printFigure(`${what}, until its cells are shown`, { time: shown, comparison, mark: 2.5 });
  printFigure(`${what}, until they can be changed`, { time: editable, comparison, mark: 2.5 });
}
printFigure("Saving a changed cell", {
  time: median(saving),
  comparison: median(theirs.map(({ save }) => save)),
  mark: 1.5,
});
printFigure("The same after it was opened again", {
  time: median(savingAgain),
  comparison: median(theirs.map(({ save }) => save)),
  mark: 1.5,
});
printFigure("Enter until the grid is redrawn, beside 1,000 cells", {
  time: enter,
  comparison: smallEnter,
  mark: 1.3,
});
const silence = Math.max(...readFileSync(silences, "utf8").split("\n").map(Number));
printFigure("Longest silence of the main process", { time: silence, comparison: 400, mark: 1 });
process.exit();

type OfficeTimes = { open: number; save: number };

/** Leaves book.xlsx and small.xlsx in the folder. */
async function runningOffice() {
  const script = path.resolve("tests/bench/lib/large-workbook-times.py");
  const program = spawn("/usr/bin/python3", [script, profile, "soffice"], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const answers = createInterface(program.stdout)[Symbol.asyncIterator]();
  async function answer(): Promise<string> {
    const { value, done } = await answers.next();
    if (done) throw new Error("This needs LibreOffice and python3-uno.");
    return value;
  }
  await answer();
  return {
    async measure() {
      program.stdin.write("\n");
      return JSON.parse(await answer()) as OfficeTimes;
    },
    end: () => program.stdin.end(),
  };
}

/** Notes each time in which the main process answered nothing. */
function watchMainProcess() {
  const watch = path.join(profile, "watch.mjs");
  writeFileSync(
    watch,
    `import { appendFileSync } from "node:fs";
    if (process.argv[1]?.endsWith("main.js")) {
      let last = performance.now();
      const look = () => {
        const now = performance.now();
        if (now - last > 50) appendFileSync(${JSON.stringify(silences)}, now - last + "\\n");
        last = performance.now();
      };
      setTimeout(() => { last = performance.now(); setInterval(look, 5).unref(); }, 3_000).unref();
    }`,
  );
  appendFileSync(silences, "0\n");
  process.env.NODE_OPTIONS = `--import=${watch}`;
}

type OpeningTimes = {
  shown: number; // the cells are drawn: they can be looked at, scrolled and selected
  editable: number; // the checks have ended, too
};

/** Both from the file's way to the running application. */
async function open(name: string): Promise<OpeningTimes> {
  const file = path.join(profile, `${name}.xlsx`);
  const start = performance.now();
  await claimInstance(path.join(profile, "shell"), { file }, () => {});
  await page.waitForFunction(
    (title) =>
      document.querySelector(".file-tab.selected")?.textContent.startsWith(title) &&
      document.querySelector('[role="grid"] [data-cell="J2"]')?.textContent === "3",
    name,
  );
  const shown = performance.now() - start;
  await page.waitForFunction(
    () => document.querySelector(".window-header p")?.textContent !== "Opening…",
  );
  return { shown, editable: performance.now() - start };
}

async function close(name: string) {
  await page.getByRole("button", { name: `Close ${name}.xlsx` }).click();
  await page.locator(`.file-tab:has-text("${name}")`).waitFor({ state: "detached" });
}

/** From the key until the new file stands in its place. */
async function saveTime(name: string): Promise<number> {
  const file = path.join(profile, `${name}.xlsx`);
  await page.keyboard.type(String(++lastEntry)); // the same once more would be no change
  await page.keyboard.press("Enter");
  await page.waitForTimeout(3_000); // until it is checked and drafted
  const before = statSync(file).ino;
  const start = performance.now();
  await page.keyboard.press("Control+s");
  await untilItWorks(async () => {
    if (statSync(file).ino === before) throw new Error("The workbook was not saved.");
  });
  return performance.now() - start;
}
