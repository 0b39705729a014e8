// Random workbooks that LibreOffice calculated open here with the same numbers, or read-only
// with the reason, or are refused with a sentence. There is no fourth way: no number becomes
// another one without a word. Whatever opens for editing is also saved, and the file still
// holds what LibreOffice had found.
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
  for (const [seed, file] of allConvertedByLibreOffice(written, "xlsx", format))
    openCopy(seed, file, format);
for (const [way, times] of [...ways].sort()) console.log(`${times}\t${way}`);
if (calculated.size < count) fail("all", `LibreOffice made ${calculated.size} of ${count}.`);

function openXlsx(seed: string, file: Uint8Array) {
  const { model, editable, reason } = importWorkbook(file);
  const others = otherResults(seed, model);
  note(`xlsx: ${editable ? "opens for editing" : reason!.replace(/Data!\w+/, "a cell")}`);
  if (editable && others.length > 0) fail(seed, ...others);
  if (!editable && others.length === 0 && reason!.includes("other results"))
    fail(seed, `has the same results, but: ${reason}`, ...formulasOf(model));
  if (!editable) return;
  const [sheet] = model.sheets;
  const cells = { ...sheet!.cells, H9: { value: 1, type: "number" as const } };
  const edited = { ...model, sheets: [{ ...sheet!, cells }] };
  const saved = valuesIn(writeImportedWorkbook(file, model, edited));
  for (const [address, value] of values.get(seed)!)
    if (!isSame(saved.get(address)!, value))
      fail(seed, `${address} was ${value} and is saved as ${saved.get(address)}`);
}

function openCopy(seed: string, file: Uint8Array, format: string) {
  try {
    const { model, reason } = readSpreadsheetFormat(file, format);
    const [kept] = /\d+ unsupported formulas/.exec(reason!) ?? ["all formulas"];
    note(`${format}: opens with ${kept === "all formulas" ? kept : "some values alone"}`);
    const others = otherResults(seed, model as WorkbookModel);
    if (others.length > 0) fail(seed, format, ...others);
  } catch (error) {
    note(`${format}: ${(error as Error).message.replace(/Data!\w+/, "A cell")}`);
  }
}

/** The formulas that give here what LibreOffice didn't, or left another value behind. */
function otherResults(seed: string, model: WorkbookModel): string[] {
  const engine = createWorksheetEngine(model, "Data");
  return Object.entries(model.sheets[0]!.cells).flatMap(([address, cell]) => {
    const { formula, value = "" } = cell;
    const theirs = values.get(seed)?.get(address) ?? "";
    const ours = formula ? engine.evaluate(formula, address) : value;
    return isSame(ours, theirs)
      ? []
      : `${address} ${formula ?? "without its formula"}: ${ours}, LibreOffice ${theirs}`;
  });
}

function isError(value: unknown): boolean {
  return typeof value === "string" && /^#[A-Z/0!?]+/.test(value);
}

function isSame(ours: FormulaValue, theirs: FormulaValue): boolean {
  if (isError(ours) && isError(theirs)) return true;
  if (String(ours) === String(theirs)) return true;
  const [one, other] = [Number(ours), Number(theirs)];
  return ours !== "" && theirs !== "" && Math.abs(one - other) <= 1e-9 * Math.max(1, Math.abs(one));
}

function valuesIn(file: Uint8Array) {
  return cellValues(file, { kind: "workbook", sheets: [{ name: "Data", cells: {} }] }).get("Data")!;
}

function formulasOf({ sheets }: WorkbookModel): string[] {
  return Object.values(sheets[0]!.cells).flatMap(({ formula }) => formula ?? []);
}

function note(way: string) {
  ways.set(way, (ways.get(way) ?? 0) + 1);
}

function fail(seed: string, ...lines: string[]) {
  process.exitCode = 1;
  console.log(`Workbook ${seed}: ${lines.join("\n  ")}`);
}
