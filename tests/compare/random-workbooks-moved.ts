// Cells that are cut and pasted in random workbooks, also on another worksheet: in the file into
// which they are saved, every formula refers to the same cells as after the same move in
// LibreOffice. In half of the workbooks, rows and columns are inserted and deleted in between.
//
// SERIES is the first seed and COUNT the number of workbooks.

import { isDeepStrictEqual } from "node:util";
import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import { editAroundCut, moveCutCells } from "../../src/workbook/edits/cells/cut-cells";
import {
  insertDeleteCells,
  type RowColumnOperation,
} from "../../src/workbook/edits/rows-and-columns/insert-and-delete";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import {
  allConvertedByLibreOffice,
  movedByLibreOffice,
  type MovedCells,
} from "./lib/other-programs";
import { type Chance, chance } from "./lib/random-formulas";
import { randomWorkbook } from "./lib/random-workbook";
import { cellFormulas } from "./lib/recalculated";
import { amount } from "../lib/trial";

const first = Number(process.env.SERIES ?? 1);
const count = Number(process.env.COUNT ?? amount(100));
const sheetNames = ["Data", "More"];
const reference = /(?:'?(Data|More)'?!)?(\$?[A-Z]\$?\d+(?::\$?[A-Z]\$?\d+)?)\b(?!\()/g;

const names =
  '<definedNames><definedName name="Prices">Data!$B$2:$B$5</definedName></definedNames>';

const written = new Map<string, Uint8Array>();
for (let seed = first; seed < first + count; seed++)
  written.set(
    String(seed),
    randomWorkbook(seed, {
      sheets: { More: `<sheetData>${sums(chance(seed + 1))}</sheetData>` },
      afterSheets: names,
    }),
  );

const moves = [...allConvertedByLibreOffice(written, "xlsx", "xlsx")].flatMap(([seed, file]) => {
  const { model, editable } = importWorkbook(file);
  return editable ? [{ seed, file, model, ...randomMove(Number(seed)) }] : [];
});
const theirs = movedByLibreOffice(
  moves.map(({ from, ...move }) => ({ ...move, from: `Data!${from}` })),
);
let same = 0;
let saved = 0;
moves.forEach(({ seed, file, model, from, changes, to }, at) => {
  const [sheet, cell] = to.split("!") as [string, string];
  const place = { sheetIndex: sheetNames.indexOf(sheet), cell };
  const moved = cutAndPasted(model, from, changes, place);
  const expected = references(theirs[at]!, model);
  const files = {
    // Imported workbooks keep their rows and columns.
    ...(changes.length === 0 && { "in its own file": writeImportedWorkbook(file, model, moved) }),
    "in a file of ours": writeWorkbook(moved),
  };
  for (const [way, written] of Object.entries(files)) {
    saved += 1;
    const ours = references(written, model);
    if (isDeepStrictEqual(ours, expected)) {
      same += 1;
      continue;
    }
    fail(`Workbook ${seed}, ${from} to ${to} after ${JSON.stringify(changes)}, saved ${way}`);
    for (const [cell, found] of expected)
      if (ours.get(cell) !== found) console.log(`  ${cell}: ${ours.get(cell)}, not ${found}`);
  }
});
console.log(`${same} of ${saved} saved workbooks have the same references`);
if (moves.length === 0) fail("No workbook opened for editing.");

/** Formulas of another worksheet over any part of the list. */
function sums(next: Chance): string {
  const ranges = Array.from({ length: 12 }, () => `Data!${randomRange(next)}`);
  return ["Prices", ...ranges]
    .map((range, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>SUM(${range})</f></c></row>`)
    .join("");
}

function randomRange(next: Chance): string {
  const [column, row] = [next(5), next(8)];
  return `${"ABCDE"[column]}${1 + row}:${"ABCDE"[column + next(5 - column)]}${1 + row + next(8 - row)}`;
}

/** From the list and its formulas to anywhere near them. */
function randomMove(seed: number): Omit<MovedCells, "file"> {
  const next = chance(seed);
  for (let skipped = 0; skipped < 3; skipped++) next(9);
  return {
    from: randomRange(next),
    to: `${sheetNames[next(2)]}!${"ABCDEFGH"[next(8)]}${1 + next(10)}`,
    changes: Array.from({ length: seed % 2 ? 1 + next(3) : 0 }, () => ({
      axis: next(3) ? "row" : "column",
      kind: next(3) ? "insert" : "delete",
      at: next(8),
      count: 1 + next(2),
    })),
  };
}

/** What was deleted meanwhile isn't pasted. */
function cutAndPasted(
  model: WorkbookModel,
  ref: string,
  changes: readonly RowColumnOperation[],
  place: { sheetIndex: number; cell: string },
): WorkbookModel {
  let latest: ReturnType<typeof editAroundCut> = { model, cut: { sheetIndex: 0, ref } };
  for (const change of changes)
    latest = editAroundCut(latest.model, latest.cut, (before) =>
      insertDeleteCells(before, 0, change),
    );
  if (!latest.cut) return latest.model;
  return editAroundCut(latest.model, latest.cut, (before) => moveCutCells(before, place)).model;
}

/** What the formulas and the name of a file refer to, with the worksheet's name, by place. */
function references(file: Uint8Array, model: WorkbookModel): Map<string, string> {
  const book = Buffer.from(readOfficeArchive(file).get("xl/workbook.xml")!).toString();
  const found = new Map([["Prices", referencesIn(/"Prices"[^>]*>([^<]*)/.exec(book)![1]!, "")]]);
  for (const [own, cells] of cellFormulas(file, model))
    for (const [address, formula] of cells) {
      const all = referencesIn(formula.replace(/"[^"]*"/g, ""), own);
      if (all) found.set(`${own}!${address}`, all);
    }
  return new Map([...found].sort());
}

function referencesIn(formula: string, own: string): string {
  const all = formula.matchAll(reference);
  return Array.from(all, ([, sheet = own, cells]) => `${sheet}!${plainCell(cells!)}`).join(" ");
}

/** LibreOffice exchanges the corners of a range such as E$1:E1. */
function plainCell(cells: string): string {
  const [first, last = ""] = cells.replaceAll("$", "").split(":");
  return first === last ? first : cells;
}

function fail(message: string) {
  process.exitCode = 1;
  console.log(message);
}
