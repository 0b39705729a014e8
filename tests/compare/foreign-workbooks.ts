// Opens all workbooks of a folder that are no XLSX, as the application does, and calculates
// them anew: every formula gives the result that its program stored. Prints each cell that
// doesn't, and how many files are refused with which sentence.
//
// The folder is an argument, and a share such as "1/4" may follow: then only every fourth file
// is opened, from the first one. With "anew" behind it, LibreOffice calculates all files, also
// XLSX ones, and each cell shows what it shows there: for programs that don't calculate.

import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { build } from "esbuild";
import { createWorksheetEngine } from "../../src/calculation/worksheet-engine";
import { spreadsheetThread } from "../../src/conversions/workbooks/thread/convert-in-thread";
import { spreadsheetImportFormats } from "../../src/core/store/contract";
import type { FormulaValue } from "../../src/formula/types";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { convertedByLibreOffice } from "./lib/other-programs";
import { cellValues } from "./lib/recalculated";

const [folder, share = "1/1", word] = process.argv.slice(2);
const isAnew = word === "anew";
const program = path.resolve(`build/tests/compare/conversion-program-${share[0]}.mjs`);

if (folder) await openAll(folder);
else console.log("Name a folder to open its workbooks.");

async function openAll(folder: string) {
  await build({
    entryPoints: ["src/conversions/workbooks/thread/conversion-program.ts"],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
    logLevel: "warning",
  });
  const thread = spreadsheetThread(program);
  const answers = new Map<string, string[]>();
  for (const file of workbooks(folder)) {
    const extension = path.extname(file).slice(1).toLowerCase();
    const start = performance.now();
    let answer = "opened";
    try {
      const bytes = readFileSync(file);
      // Whatever its name says, an XLSX file is read as what it is.
      const known = extension === "xlsx" ? "xls" : extension;
      const read = await thread.readSpreadsheetFormat(bytes, known);
      const model = read.model as WorkbookModel;
      if (!read.editable) answer = `read-only: ${read.reason}`;
      if (isAnew) printOtherCells(model, file, read.editable);
      else printOtherResults(model, file);
    } catch (error) {
      answer = (error as Error).message;
    }
    const time = performance.now() - start;
    if (time > 3_000 && !isAnew) console.log(`${file} took ${(time / 1_000).toFixed(1)} s`);
    const key = `${extension}: ${answer}`;
    answers.set(key, [...(answers.get(key) ?? []), file]);
  }
  for (const [answer, files] of [...answers].sort())
    console.log(`${files.length}\t${answer}\t${path.relative(folder, files[0]!)}`);
}

function workbooks(folder: string): string[] {
  const [first, step] = share.split("/").map(Number);
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => {
      const extension = path.extname(name).slice(1).toLowerCase();
      const isConverted = (spreadsheetImportFormats as readonly string[]).includes(extension);
      return isConverted || (isAnew && extension === "xlsx");
    })
    .sort()
    .filter((_, index) => index % step! === first! - 1)
    .map((name) => path.join(folder, name));
}

function printOtherResults(model: WorkbookModel, file: string) {
  const engine = createWorksheetEngine(model, model.sheets[0]!.name);
  for (const { name, cells } of model.sheets) {
    const calculator = engine.forSheet(name);
    for (const [address, { formula, value }] of Object.entries(cells)) {
      if (!formula) continue;
      const ours = calculator.evaluate(formula, address);
      if (!isSame(ours, value))
        console.log(
          `${path.basename(file)} ${name}!${address} ${formula}: ${JSON.stringify(ours)}, stored ${JSON.stringify(value)}`,
        );
    }
  }
}

function printOtherCells(model: WorkbookModel, file: string, editable: boolean) {
  const calculated = convertedByLibreOffice(
    readFileSync(file),
    path.extname(file).slice(1),
    "xlsx",
  );
  const theirs = cellValues(calculated, model);
  const engine = createWorksheetEngine(model, model.sheets[0]!.name);
  for (const { name, cells } of model.sheets)
    for (const [address, value] of theirs.get(name)!) {
      const cell = cells[address];
      const isCalculated = editable && cell?.formula;
      const ours = isCalculated
        ? engine.forSheet(name).evaluate(cell.formula!, address)
        : (cell?.value ?? "");
      if (!isSame(value as FormulaValue, ours))
        console.log(
          `${path.basename(file)} ${name}!${address} ${cell?.formula ?? ""}: ${JSON.stringify(ours)}, LibreOffice ${JSON.stringify(value)}`,
        );
    }
}

function isSame(ours: FormulaValue, stored: unknown): boolean {
  if (typeof ours !== "number") return String(ours) === String(stored ?? "");
  return Math.abs(ours - Number(stored)) <= 1e-9 * Math.max(1, Math.abs(ours));
}
