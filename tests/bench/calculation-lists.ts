// Ordinary lists of 5,000 rows with a formula beside each row: what calculating them takes and
// costs, beside LibreOffice, and what they add to an entry in the real window. All marks hold
// on a machine that does nothing else.

import { spawn, spawnSync } from "node:child_process";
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

const rows = 5_000;
const longest = 150; // milliseconds for a whole column
const mostOfLimit = 0.25;

/** "#" stands for the row. A holds names, B numbers and C ten groups. */
const kinds = [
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

const values = Array.from({ length: rows }, (_, at): [string, number, string] => {
  const shuffled = (at * 7_919) % rows;
  return [`item ${shuffled}`, shuffled, `group ${at % 10}`];
});

function formulasOf(kind: string): string[] {
  return values.map((_, at) => kind.replaceAll("#", String(at + 1)));
}

function list(kind?: string): WorkbookModel {
  const cells: TypedCells = {};
  for (const [at, [name, number, group]] of values.entries()) {
    const row = at + 1;
    Object.assign(cells, { [`A${row}`]: name, [`B${row}`]: number, [`C${row}`]: group });
    if (kind) cells[`D${row}`] = kind.replaceAll("#", String(row));
  }
  return smallWorkbook({ Sheet1: cells });
}

const office = await runningOffice();
for (const kind of kinds) {
  const model = list(kind);
  const { work, limits } = assertWorkbookCalculation(model).calculationBudget;
  const share = work / limits.work;
  const time = bestTime(() => assertWorkbookCalculation(model));
  printFigure(kind, { time, comparison: longest, mark: 1 });
  const theirs = await office.measure(kind);
  console.log(
    `  ${(100 * share).toFixed(0)} % of the limit${share > mostOfLimit ? "  TOO MUCH" : ""}, ` +
      (theirs === null ? "unknown to LibreOffice" : `LibreOffice ${theirs.toFixed(0)} ms`),
  );
}
office.end();

spawnSync(process.execPath, ["scripts/build.js"], { stdio: "inherit" });
const display = await provideDisplay();
const comparison = await entry(list());
for (const kind of kinds.filter((kind) => /^=(COUNTIF|SUM|VLOOKUP|RANK\.EQ)\(/.test(kind)))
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
