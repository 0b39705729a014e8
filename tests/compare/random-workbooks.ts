// Random workbooks that LibreOffice calculated open here with the same numbers, or with a sentence
// that names the first other one, or read-only with the reason. No number becomes another one
// without a word. Whatever opens with the same numbers is also saved, and the file still holds
// them. Copies of other formats open, or are refused with a sentence.
//
// SERIES is the first seed and COUNT the number of workbooks.

import { createWorksheetEngine } from "../../src/calculation/worksheet-engine";
import { loadCodePages } from "../../src/conversions/workbooks/grid-library/spreadsheet-library";
import { readSpreadsheetFormat } from "../../src/conversions/workbooks/spreadsheet-formats";
import type { FormulaValue } from "../../src/formula/types";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { allConvertedByLibreOffice } from "./lib/other-programs";
import { randomWorkbook } from "./lib/random-workbook";
import { cellValues } from "./lib/recalculated";
import { amount } from "../lib/trial";

const first = Number(process.env.SERIES ?? 1);
const count = Number(process.env.COUNT ?? amount(100));

await loadCodePages();
const written = new Map<string, Uint8Array>();
for (let seed = first; seed < first + count; seed++)
  written.set(String(seed), randomWorkbook(seed));

const ways = new Map<string, number>();
const calculated = allConvertedByLibreOffice(written, "xlsx", "xlsx");
const values = new Map([...calculated].map(([seed, file]) => [seed, valuesIn(file)]));
for (const [seed, file] of calculated) openXlsx(seed, file);
for (const format of ["ods", "xls"])
  for (const file of allConvertedByLibreOffice(written, "xlsx", format).values())
    openCopy(file, format);
for (const [way, times] of [...ways].sort()) console.log(`${times}\t${way}`);
if (calculated.size < count) fail("all", `LibreOffice made ${calculated.size} of ${count}.`);

function openXlsx(seed: string, file: Uint8Array) {
  const { model, reason } = importWorkbook(file);
  note(`xlsx: ${reason!.replace(/Data!\w+/, "a cell") || "opens for editing"}`);
  if (reason) return;
  const others = otherNumbers(seed, model);
  if (others.length > 0) fail(seed, ...others);
  const [sheet] = model.sheets;
  const cells = { ...sheet!.cells, H9: { value: 1, type: "number" as const } };
  const edited = { ...model, sheets: [{ ...sheet!, cells }] };
  const saved = valuesIn(writeImportedWorkbook(file, model, edited));
  for (const [address, value] of values.get(seed)!) {
    // Some texts and errors are others on purpose: the comparison of formulas tells which.
    if (sheet!.cells[address]?.formula && typeof value !== "number") continue;
    if (!isSame(saved.get(address)!, value))
      fail(seed, `${address} was ${value} and is saved as ${saved.get(address)}`);
  }
}

function openCopy(file: Uint8Array, format: string) {
  try {
    const { reason } = readSpreadsheetFormat(file, format);
    const [kept] = /\d+ unsupported formulas/.exec(reason!) ?? ["all formulas"];
    note(`${format}: opens with ${kept === "all formulas" ? kept : "some values alone"}`);
  } catch (error) {
    note(`${format}: ${(error as Error).message.replace(/Data!\w+/, "A cell")}`);
  }
}

/** The formulas that give here another number than LibreOffice's. */
function otherNumbers(seed: string, model: WorkbookModel): string[] {
  const engine = createWorksheetEngine(model, "Data");
  return Object.entries(model.sheets[0]!.cells).flatMap(([address, { formula }]) => {
    const theirs = values.get(seed)?.get(address);
    if (!formula || typeof theirs !== "number") return [];
    const ours = engine.evaluate(formula, address);
    return isSame(ours, theirs) ? [] : `${address} ${formula}: ${ours}, LibreOffice ${theirs}`;
  });
}

function isError(value: unknown): boolean {
  return typeof value === "string" && /^#[A-Z/0!?]+/.test(value);
}

function isSame(ours: FormulaValue, theirs: FormulaValue): boolean {
  if (isError(ours) && isError(theirs)) return true;
  if (String(ours) === String(theirs)) return true;
  const [one, other] = [Number(ours), Number(theirs)];
  return ours !== "" && theirs !== "" && Math.abs(one - other) <= 1e-6 * Math.max(1, Math.abs(one));
}

function valuesIn(file: Uint8Array) {
  return cellValues(file, { kind: "workbook", sheets: [{ name: "Data", cells: {} }] }).get("Data")!;
}

function note(way: string) {
  ways.set(way, (ways.get(way) ?? 0) + 1);
}

function fail(seed: string, ...lines: string[]) {
  process.exitCode = 1;
  console.log(`Workbook ${seed}: ${lines.join("\n  ")}`);
}
