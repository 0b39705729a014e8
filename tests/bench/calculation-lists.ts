// Ordinary lists of 5,000 rows with a formula beside each row: what calculating them takes and
// costs, beside LibreOffice, and what they add to an entry in the real window. All marks hold
// on a machine that does nothing else.

import { spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import path from "node:path";
import { createInterface } from "node:readline";
import { assertWorkbookCalculation } from "../../src/calculation/assert-calculation";
import { smallWorkbook, type TypedCells } from "../../src/calculation/testing/small-workbook";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { enterTime } from "./lib/enter-time";
import { bestTime, printFigure } from "./lib/figures";
import { needProgram } from "./lib/needs";

const rows = 5_000;
const mostOfLimit = 0.5;
const longestUnit = 2; // microseconds that a unit of work may stand for

/** "#" stands for the row. A holds names, B numbers, C ten groups and D the days of a year. */
const quick = [
  "=COUNTIF($A$1:$A$5000,A#)",
  "=COUNTIF(C$1:C#,C#)",
  "=COUNTIFS($A$1:$A$5000,A#,$C$1:$C$5000,C#)",
  "=SUMIF($A$1:$A$5000,A#,$B$1:$B$5000)",
  '=SUMIF($B$1:$B$5000,"<="&B#,$B$1:$B$5000)',
  "=SUMIFS($B$1:$B$5000,$A$1:$A$5000,A#,$C$1:$C$5000,C#)",
  "=SUM(B$1:B#)",
  "=MATCH(A#,$A$1:$A$5000,0)",
  "=VLOOKUP(A#,$A$1:$B$5000,2,FALSE)",
  "=XLOOKUP(A#,$A$1:$A$5000,$B$1:$B$5000)",
  "=INDEX($B$1:$B$5000,MATCH(A#,$A$1:$A$5000,0))",
  "=RANK.EQ(B#,$B$1:$B$5000)",
];

/** Lists that are searched for something else in each row. */
const searching = [
  '=COUNTIF($A$1:$A$5000,"*"&A#&"*")',
  '=MATCH("*"&A#&"*",$A$1:$A$5000,0)',
  "=XLOOKUP(B#-0.5,$B$1:$B$5000,$A$1:$A$5000,0,-1)",
  '=SUMIFS($B$1:$B$5000,$D$1:$D$5000,">"&D#-30,$D$1:$D$5000,"<="&D#)',
  '=COUNTIFS($D$1:$D$5000,">"&D#-30,$D$1:$D$5000,"<="&D#)',
  '=COUNTIFS($C$1:$C$5000,C#,$B$1:$B$5000,">"&B#)+1',
  "=SUMIFS(B$1:B#,C$1:C#,C#,D$1:D#,D#)",
  '=COUNTIF($A$1:$A$5000,"<"&A#)+1',
  "=SUM(B#:B$5000)",
  "=COUNTIF(C#:C$5000,C#)",
  "=SUMIF(C#:C$5000,C#,B#:B$5000)",
];

/** With the milliseconds that a whole column may take. */
const kinds = new Map([
  ...quick.map((kind) => [kind, 150] as const),
  ...searching.map((kind) => [kind, 1_000] as const),
]);

const values = Array.from({ length: rows }, (_, at) => {
  const shuffled = (at * 7_919) % rows;
  const day = 45_292 + Math.floor((at * 365) / rows);
  return [`item ${shuffled}`, shuffled, `group ${at % 10}`, day] as const;
});

function formulasOf(kind: string): string[] {
  return values.map((_, at) => kind.replaceAll("#", String(at + 1)));
}

function list(kind?: string): WorkbookModel {
  const cells: TypedCells = {};
  for (const [at, rowValues] of values.entries()) {
    const row = at + 1;
    for (const [at, column] of ["A", "B", "C", ...(kind?.includes("D#") ? ["D"] : [])].entries())
      cells[`${column}${row}`] = rowValues[at]!;
    if (kind) cells[`E${row}`] = kind.replaceAll("#", String(row));
  }
  return smallWorkbook({ Sheet1: cells });
}

needProgram("LibreOffice", "soffice");
const office = await runningOffice();
for (const [kind, allowed] of kinds) {
  const model = list(kind);
  const { work, limits } = assertWorkbookCalculation(model).calculationBudget;
  const share = work / limits.work;
  const time = bestTime(() => assertWorkbookCalculation(model));
  printFigure(kind, { time, comparison: allowed, mark: 1 });
  const unit = (1_000 * time) / work;
  const theirs = await office.measure(kind);
  console.log(
    `  ${(100 * share).toFixed(0)} % of the limit${share > mostOfLimit ? "  TOO MUCH" : ""}, ` +
      `${unit.toFixed(2)} µs a unit${unit > longestUnit ? "  TOO LONG" : ""}, ` +
      (theirs === null ? "unknown to LibreOffice" : `LibreOffice ${theirs.toFixed(0)} ms`),
  );
}
office.end();

const display = await provideDisplay();
const comparison = await entry(list());
for (const kind of quick.filter((kind) => /^=(COUNTIF|SUM|VLOOKUP|RANK\.EQ)\(/.test(kind)))
  printFigure(`Enter beside ${kind}, and without formulas`, {
    time: await entry(list(kind)),
    comparison,
    mark: 2,
  });
display.end();
process.exit();

async function entry(model: WorkbookModel): Promise<number> {
  const profile = scratchFolder();
  const file = path.join(profile, "list.xlsx");
  writeFileSync(file, writeWorkbook(model));
  const { page, end } = await openApplication(profile, "--tamwick-open", file);
  await page.getByRole("grid").waitFor();
  const time = await enterTime(page, "B3");
  await end();
  return time;
}

async function runningOffice() {
  const script = path.resolve("tests/bench/lib/recalculation-times.py");
  const program = spawn("/usr/bin/python3", [script, scratchFolder(), "soffice"], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const answers = createInterface(program.stdout)[Symbol.asyncIterator]();
  async function answer(): Promise<string> {
    const { value, done } = await answers.next();
    if (done) throw new Error("This needs LibreOffice and python3-uno.");
    return value as string;
  }
  await answer();
  return {
    /** Nothing where it doesn't know the function. */
    async measure(kind: string) {
      program.stdin.write(`${JSON.stringify({ values, formulas: formulasOf(kind) })}\n`);
      return JSON.parse(await answer()) as number | null;
    },
    end: () => program.stdin.end(),
  };
}
