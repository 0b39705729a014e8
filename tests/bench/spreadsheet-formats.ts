// Opening and writing workbooks in other formats: 3 worksheets of 4,000 rows with two numbers,
// a text and two formulas. Before that, the worst files of 10 MiB that somebody could think of,
// and the largest exports, each in a process of its own, whose memory is measured with the
// thread that reads or writes the file.
//
// A format that can't be used yet says so. Add a worst file as a row of `worstFiles`.

import { spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { Worker } from "node:worker_threads";
import { build } from "esbuild";
import { readDelimited } from "../../src/conversions/workbooks/delimited/read-delimited";
import { writeDelimited } from "../../src/conversions/workbooks/delimited/write-delimited";
import { spreadsheetThread } from "../../src/conversions/workbooks/thread/convert-in-thread";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel, WorksheetCell } from "../../src/workbook/model/workbook-model";
import { validateWorkbook } from "../../src/workbook/validate-workbook";
import { milliseconds, printFigure, timed } from "./lib/figures";
import { worstFiles } from "./lib/worst-workbooks";
import { amount } from "../lib/trial";

const programs = path.resolve("build/tests/bench");
const program = path.join(programs, "conversion-program.mjs");
const bareProgram = path.join(programs, "bare-library.mjs");
/**
 * Takes only the path here. In the first process `buildPrograms` has yet to write that file, so
 * nothing may be converted before it has finished.
 */
const thread = spreadsheetThread(program);
const bookFormats = ["xls", "xlsb", "ods", "xml"];
/**
 * Tells the processes apart: nothing for the one that was started by hand, the name of a format
 * for a largest export, or an index into `worstFiles`. The index arrives as text, so even "0"
 * counts as given.
 */
const measured = process.argv[2];
const mostMemory = 512; // MB
const longestAnswer = 10_000; // ms

if (measured && bookFormats.includes(measured)) {
  await writeLargest(measured);
} else if (measured) {
  await readWorst(Number(measured));
} else {
  // Has to be finished before the other processes start, since they use the same built files and
  // don't build anything themselves.
  await buildPrograms();
  // First, since a process begins with the peak memory of the one that starts it.
  for (const what of [...worstFiles.keys(), ...bookFormats].slice(0, amount(Infinity)))
    spawnSync(process.execPath, [process.argv[1]!, String(what)], { stdio: "inherit" });
  await formats();
  await longTexts();
  delimitedText();
  process.exit(); // a refused export leaves the clock of its figure running
}

/** As the application's own: the code pages are only loaded for files that need them. */
async function buildPrograms() {
  mkdirSync(programs, { recursive: true });
  const contents = `import { workerData } from "node:worker_threads";
    import { readGrid } from "./src/conversions/workbooks/grid-library/spreadsheet-library";
    readGrid(workerData);`;
  // The source is written into the build folder, from where "./src" would lead nowhere. Its
  // imports are therefore turned into absolute paths, and the folder has to exist before this.
  const bareSource = path.join(programs, "bare-library-source.ts");
  writeFileSync(bareSource, contents.replaceAll("./src", path.resolve("src")));
  // The names of the entries must match the paths in `program` and `bareProgram`. Splitting puts
  // code that is imported dynamically into files of its own, and esbuild does that only for ES
  // modules. The extension makes Node treat the output as such.
  await build({
    entryPoints: {
      "conversion-program": "src/conversions/workbooks/thread/conversion-program.ts",
      "bare-library": bareSource,
    },
    outdir: programs,
    outExtension: { ".js": ".mjs" },
    bundle: true,
    splitting: true,
    platform: "node",
    format: "esm",
    logLevel: "warning",
  });
}

/** Taken in turns, so that a busy machine slows them alike. */
async function bestTimes(...works: (() => unknown)[]): Promise<number[]> {
  // One best time per work, in the order of the arguments. Two works run as A, B, A, B and so on,
  // and a work that throws ends all of them.
  const best = works.map(() => Infinity);
  for (let turn = 0; turn < amount(7); turn++)
    for (const [at, work] of works.entries()) {
      const start = performance.now();
      await work();
      best[at] = Math.min(best[at]!, performance.now() - start);
    }
  return best;
}

/** In a thread as new as the one that opens the file: there, all code is still slow. */
function readBarely(workerData: Uint8Array): Promise<void> {
  // The end of the thread is the signal, so starting it, loading the library and reading the file
  // are all counted. After an error the thread ends too, but the promise is already rejected and
  // the later `resolve` changes nothing.
  return new Promise((resolve, reject) => {
    const worker = new Worker(bareProgram, { workerData });
    worker.on("error", reject);
    worker.on("exit", () => resolve());
  });
}

async function formats() {
  const model = workbook();
  // Measured once, as the time for XLSX is the same yardstick for every format.
  const comparison = milliseconds(writeWorkbook, () => model, 3);
  for (const format of bookFormats) {
    const write = async () => {
      written = await thread.writeSpreadsheetFormat(model, format, {});
    };
    // Declared anew for each format: if writing fails, it stays undefined and the opening of that
    // format is skipped, instead of reading the file of the one before. The function above may
    // name it earlier because it runs only later.
    let written: Uint8Array | undefined;
    await orSay(async () => {
      const figures = await timed(write, 3);
      printFigure(`writing ${format}, compared with XLSX`, { ...figures, comparison, mark: 4 });
    });
    if (!written) continue;
    // A constant, because TypeScript doesn't carry the check for undefined over to a variable used
    // inside the functions below.
    const file = written;
    await orSay(async () => {
      const [time, comparison] = await bestTimes(
        () => thread.readSpreadsheetFormat(file, format),
        () => readBarely(file),
      );
      printFigure(`opening ${format}, compared with the bare library`, {
        time: time!,
        comparison: comparison!,
        mark: 4,
      });
    });
  }
}

async function longTexts() {
  // 20,000 rows on each of three sheets make 60,000 cells with a text.
  const texts = (text: (at: number) => string) =>
    sheets(amount(20_000), (row) => [{ value: text(row) }]);
  const write = (model: WorkbookModel) =>
    timed(async () => thread.writeSpreadsheetFormat(model, "xls", {}), 3);
  await orSay(async () => {
    // The equal text has ten characters, as many as "text 10000" and all after it, so the two
    // workbooks differ mainly in how often a text recurs.
    const { time: comparison } = await write(texts(() => "text 12345"));
    const figures = await write(texts((at) => `text ${at}`));
    printFigure("60,000 different texts to XLS, compared with equal ones", {
      ...figures,
      comparison,
      mark: 2,
    });
  });
}

function delimitedText() {
  // Texts and numbers alternate: "text 0,1.5,text 2,4.5" and so on up to 13.5. Ten fields in 2,000
  // lines are the 20,000 of the title.
  const row = `${Array.from({ length: 10 }, (_, at) => (at % 2 ? at * 1.5 : `text ${at}`)).join(",")}\n`;
  const file = Buffer.from(row.repeat(2_000));
  const { model } = readDelimited(file);
  const comparison = milliseconds(validateWorkbook, () => model);
  const open = milliseconds(readDelimited, () => file);
  printFigure("opening a CSV of 20,000 fields", { time: open, comparison, mark: 3 });
  const write = milliseconds(writeDelimited, () => model);
  printFigure("writing it", { time: write, comparison, mark: 3 });
}

async function readWorst(index: number) {
  const { name, extension, file } = worstFiles[index]!;
  // Made before the clock starts, so its time isn't counted. Its memory is, since the peak belongs
  // to the whole process.
  const bytes = file();
  const start = performance.now();
  let answer = "opened";
  try {
    if (extension === "csv") readDelimited(bytes);
    else await thread.readSpreadsheetFormat(bytes, extension);
  } catch (error) {
    // A refusal is an answer like any other: its message is printed, and it is held to the same
    // limits of time and memory as a file that opens.
    answer = (error as Error).message;
  }
  printCost(`${name}, ${(bytes.length / 1024 / 1024).toFixed(1)} MiB`, start, answer);
}

async function writeLargest(format: string) {
  // Sevenths rarely come out even, so most values have many digits: row 1 begins with 0.142857…,
  // and only rows divisible by 7 hold whole numbers. 4,000 rows with 5 numbers on 3 sheets are
  // 60,000.
  const numbers = [1, 2, 3, 4, 5].map((part) => part / 7);
  const model = sheets(4_000, (row) => numbers.map((part) => ({ value: row * part })));
  const start = performance.now();
  await thread.writeSpreadsheetFormat(model, format, {});
  printCost(`60,000 numbers to ${format}`, start, "written");
  process.exit();
}

function printCost(name: string, start: number, answer: string) {
  // Taken first, so that nothing below is counted.
  const time = performance.now() - start;
  // Node gives the peak in KiB for the whole process, with all its threads.
  const memory = process.resourceUsage().maxRSS / 1024;
  const verdict = time > longestAnswer || memory > mostMemory ? "  TOO MUCH" : "";
  console.log(
    `${name}: ${time.toFixed(0)} ms (${longestAnswer} allowed), ` +
      `${memory.toFixed(0)} MB (${mostMemory} allowed)${verdict}: ${answer}`,
  );
}

/**
 * Prints the message of an error and lets the benchmark go on, so that one format that is refused
 * doesn't keep the others from being measured. Awaiting the work is what lets it catch a rejected
 * promise as well.
 */
async function orSay(run: () => unknown) {
  try {
    await run();
  } catch (error) {
    console.log((error as Error).message);
  }
}

function workbook(): WorkbookModel {
  // The texts repeat after 500 rows. The second formula gives a sum up to row 2000 and "many" from
  // row 2001 on, so both of its branches occur.
  return sheets(amount(4_000), (row) => [
    { value: row, type: "number" },
    { value: row / 7, type: "number" },
    { value: `Article ${row % 500}`, type: "text" },
    { formula: `=A${row}*B${row}` },
    { formula: `=IF(A${row}>2000,"many",SUM(A${row}:B${row}))` },
  ]);
}

function sheets(rows: number, cellsOf: (row: number) => WorksheetCell[]): WorkbookModel {
  const cells: Record<string, WorksheetCell> = {};
  // Rows count from 1, as in the addresses. A row may have at most five cells, because a sixth
  // would find no letter for its column.
  for (let row = 1; row <= rows; row++)
    cellsOf(row).forEach((cell, column) => (cells["ABCDE"[column]! + row] = cell));
  const names = ["One", "Two", "Three"];
  // Each sheet has its own record of cells, but the cell objects in it are shared by all three.
  // Changing one in place would change it on every sheet.
  return { kind: "workbook", sheets: names.map((name) => ({ name, cells: { ...cells } })) };
}
