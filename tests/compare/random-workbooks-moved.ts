// Cells that are moved in random workbooks, also to another worksheet: in the file into which they
// are saved, every formula refers to the same cells as after the same move in LibreOffice.
//
// SERIES is the first seed and COUNT the number of workbooks.

import { isDeepStrictEqual } from "node:util";
import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import { moveCells } from "../../src/workbook/edits/cells/move-cells";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { allConvertedByLibreOffice, movedByLibreOffice } from "./lib/other-programs";
import { type Chance, chance } from "./lib/random-formulas";
import { randomWorkbook } from "./lib/random-workbook";
import { cellFormulas } from "./lib/recalculated";

const first = Number(process.env.SERIES ?? 1);
const count = Number(process.env.COUNT ?? 100);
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
  moves.map(({ file, from, to }) => ({ file, from: `Data!${from}`, to })),
);
let same = 0;
moves.forEach(({ seed, file, model, from, to }, at) => {
  const [sheet, cell] = to.split("!") as [string, string];
  const place = { sheetIndex: sheetNames.indexOf(sheet), cell };
  const moved = moveCells(model, { sheetIndex: 0, selection: from }, place);
  const expected = references(theirs[at]!, model);
  const files = {
    "in its own file": writeImportedWorkbook(file, model, moved),
    "in a file of ours": writeWorkbook(moved),
  };
  for (const [way, saved] of Object.entries(files)) {
    const ours = references(saved, model);
    if (isDeepStrictEqual(ours, expected)) {
      same += 1;
      continue;
    }
    fail(`Workbook ${seed}, ${from} to ${to}, saved ${way}`);
    for (const [cell, found] of expected)
      if (ours.get(cell) !== found) console.log(`  ${cell}: ${ours.get(cell)}, not ${found}`);
  }
});
console.log(`${same} of ${moves.length * 2} saved workbooks have the same references`);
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
function randomMove(seed: number): { from: string; to: string } {
  const next = chance(seed);
  for (let skipped = 0; skipped < 3; skipped++) next(9);
  return {
    from: randomRange(next),
    to: `${sheetNames[next(2)]}!${"ABCDEFGH"[next(8)]}${1 + next(10)}`,
  };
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
  return Array.from(all, ([, sheet = own, cells]) => `${sheet}!${cells}`).join(" ");
}

function fail(message: string) {
  process.exitCode = 1;
  console.log(message);
}
