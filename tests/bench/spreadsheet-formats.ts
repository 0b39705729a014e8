// Opening and writing workbooks in other formats: 3 worksheets of 4,000 rows with two numbers,
// a text and two formulas. Before that, the worst files of 10 MiB that somebody could think of,
// each in a process of its own, whose memory is measured with the thread that reads the file.
//
// A format that can't be used yet says so. Add a worst file as a row of `worstFiles`.

import { spawnSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { build } from "esbuild";
import { readDelimited } from "../../src/conversions/workbooks/delimited/read-delimited";
import { writeDelimited } from "../../src/conversions/workbooks/delimited/write-delimited";
import { readGrid } from "../../src/conversions/workbooks/grid-library/spreadsheet-library";
import { spreadsheetThread } from "../../src/conversions/workbooks/thread/convert-in-thread";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel, WorksheetCell } from "../../src/workbook/model/workbook-model";
import { validateWorkbook } from "../../src/workbook/validate-workbook";
import { milliseconds, printFigure, timed } from "./lib/figures";
import { worstFiles } from "./lib/worst-workbooks";

const program = path.resolve("build/tests/bench/conversion-program.mjs");
const thread = spreadsheetThread(program);
const measured = process.argv[2];
const mostMemory = 512; // MB
const longestAnswer = 10_000; // ms

if (measured) {
  readWorst(Number(measured));
} else {
  mkdirSync(path.dirname(program), { recursive: true });
  await build({
    entryPoints: ["src/conversions/workbooks/thread/conversion-program.ts"],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
    logLevel: "warning",
  });
  // First, since a process begins with the peak memory of the one that starts it.
  worstFiles.forEach((_, index) => {
    spawnSync(process.execPath, [process.argv[1]!, String(index)], { stdio: "inherit" });
  });
  await formats();
  await longTexts();
  delimitedText();
  process.exit(); // a refused export leaves the clock of its figure running
}

async function formats() {
  const model = workbook();
  const comparison = milliseconds(writeWorkbook, () => model, 3);
  for (const format of ["xls", "xlsb", "ods", "xml"]) {
    const write = async () => {
      written = await thread.writeSpreadsheetFormat(model, format, {});
    };
    let written: Uint8Array | undefined;
    await orSay(async () => {
      const figures = await timed(write, 3);
      printFigure(`writing ${format}, compared with XLSX`, { ...figures, comparison, mark: 4 });
    });
    if (!written) continue;
    const file = written;
    await orSay(() =>
      printFigure(`opening ${format}, compared with the bare library`, {
        time: milliseconds(
          () => thread.readSpreadsheetFormat(file, format),
          () => undefined,
          3,
        ),
        comparison: milliseconds(readGrid, () => file, 3),
        mark: 4,
      }),
    );
  }
}

async function longTexts() {
  const texts = (text: (at: number) => string) => sheets(20_000, (row) => [{ value: text(row) }]);
  const write = (model: WorkbookModel) =>
    timed(async () => thread.writeSpreadsheetFormat(model, "xls", {}), 3);
  await orSay(async () => {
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
  const row = `${Array.from({ length: 10 }, (_, at) => (at % 2 ? at * 1.5 : `text ${at}`)).join(",")}\n`;
  const file = Buffer.from(row.repeat(2_000));
  const { model } = readDelimited(file);
  const comparison = milliseconds(validateWorkbook, () => model);
  const open = milliseconds(readDelimited, () => file);
  printFigure("opening a CSV of 20,000 fields", { time: open, comparison, mark: 3 });
  const write = milliseconds(writeDelimited, () => model);
  printFigure("writing it", { time: write, comparison, mark: 3 });
}

function readWorst(index: number) {
  const { name, extension, file } = worstFiles[index]!;
  const bytes = file();
  const start = performance.now();
  let answer = "opened";
  try {
    if (extension === "csv") readDelimited(bytes);
    else thread.readSpreadsheetFormat(bytes, extension);
  } catch (error) {
    answer = (error as Error).message;
  }
  const time = performance.now() - start;
  const memory = process.resourceUsage().maxRSS / 1024;
  const verdict = time > longestAnswer || memory > mostMemory ? "  TOO MUCH" : "";
  console.log(
    `${name}, ${(bytes.length / 1024 / 1024).toFixed(1)} MiB: ${time.toFixed(0)} ms ` +
      `(${longestAnswer} allowed), ${memory.toFixed(0)} MB (${mostMemory} allowed)${verdict}: ${answer}`,
  );
}

async function orSay(run: () => unknown) {
  try {
    await run();
  } catch (error) {
    console.log((error as Error).message);
  }
}

function workbook(): WorkbookModel {
  return sheets(4_000, (row) => [
    { value: row, type: "number" },
    { value: row / 7, type: "number" },
    { value: `Article ${row % 500}`, type: "text" },
    { formula: `=A${row}*B${row}` },
    { formula: `=IF(A${row}>2000,"many",SUM(A${row}:B${row}))` },
  ]);
}

function sheets(rows: number, cellsOf: (row: number) => WorksheetCell[]): WorkbookModel {
  const cells: Record<string, WorksheetCell> = {};
  for (let row = 1; row <= rows; row++)
    cellsOf(row).forEach((cell, column) => (cells["ABCDE"[column]! + row] = cell));
  const names = ["One", "Two", "Three"];
  return { kind: "workbook", sheets: names.map((name) => ({ name, cells: { ...cells } })) };
}
