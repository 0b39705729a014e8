// Edits the workbooks of a folder at random, as users do: a few times each, saved and opened
// again after every edit. The workbook must come back, and the file alone, without our exact
// model in it, must show the same cells.
//
// The folder is an argument; a number may follow with which another series begins.

import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { sameValue } from "../../src/core/model/same-value";
import { workbookStatePart } from "../../src/core/office/state-part";
import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import { writeOfficeArchive } from "../../src/core/office/zip/write-archive";
import { getColName } from "../../src/formula/cell-address";
import { enterCellText } from "../../src/workbook/edits/cells/cell-input";
import { clearCells } from "../../src/workbook/edits/cells/clear-cells";
import { formatRange } from "../../src/workbook/edits/cells/format-range";
import { mergeCells, unmergeCells } from "../../src/workbook/edits/cells/merged-cells";
import { pasteCells } from "../../src/workbook/edits/cells/paste-cells";
import { sortRange } from "../../src/workbook/edits/cells/sort-range";
import {
  defineWorkbookName,
  deleteWorkbookName,
} from "../../src/workbook/edits/names/defined-names";
import { renameWorkbookName } from "../../src/workbook/edits/names/rename-name";
import { resizeCells } from "../../src/workbook/edits/rows-and-columns/resize-cells";
import { addWorksheet } from "../../src/workbook/edits/worksheets/add-and-delete";
import { freezeTopRow } from "../../src/workbook/edits/worksheets/freeze-top-row";
import { setWorksheetPrintSetup } from "../../src/workbook/edits/worksheets/print-settings";
import { renameWorksheet } from "../../src/workbook/edits/worksheets/rename-worksheet";
import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { workbookFiles } from "../../src/workbook/files/workbook-files";
import type { CellFormat, WorkbookModel } from "../../src/workbook/model/workbook-model";
import { worksheetPrintSetup } from "../../src/workbook/print/print-setup";

const saves = 2_000;
const editsOfOne = 5;

let seed = Number(process.argv[3] ?? 1);
function random(below: number): number {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed % below;
}
const oneOf = <Value>(list: readonly Value[]): Value => list[random(list.length)]!;

// ── What people do ───────────────────────────────────────────────────────────

type Place = { sheet: number; cell: string; range: string };

const texts = [
  "5",
  "",
  "two words",
  "'007",
  "TRUE",
  "=SUM(B1:B9)",
  '=CONCAT("a",1)',
  "12%",
  "-1e9",
];
const formats: CellFormat[] = [
  { bold: true },
  { bold: false, italic: true },
  { fill: "#FFCC00", color: "#112233" },
  { font: "Times", size: 20 },
  { align: "right", wrap: true },
  { numberFormat: "custom", formatCode: '0.0" kg"' },
  { numberFormat: "date" },
];

const edits: ((model: WorkbookModel, place: Place) => WorkbookModel)[] = [
  ...Array.from(
    { length: 4 },
    () =>
      (model: WorkbookModel, { sheet, cell }: Place) =>
        enterCellText(model, sheet, cell, oneOf(texts)),
  ),
  (model, { sheet, cell }) =>
    pasteCells(model, sheet, cell, { text: "a\t1\r\n\t=1/0\r\n_x000D_\té", read: () => "" }),
  (model, { sheet, range }) => clearCells(model, sheet, range, () => ""),
  (model, { sheet, range }) => formatRange(model, sheet, range, oneOf(formats)),
  (model, { sheet, range }) => sortRange(model, sheet, range, { descending: random(2) > 0 }),
  (model, { sheet, range }) => mergeCells(model, sheet, range),
  (model, { sheet, range }) => unmergeCells(model, sheet, range),
  (model, { sheet, range }) =>
    resizeCells(model, sheet, range, {
      axis: oneOf(["row", "column"]),
      value: 30,
      automatic: random(3) === 0,
    }),
  (model, { sheet }) => freezeTopRow(model, sheet, random(2) > 0),
  (model, { sheet, range }) =>
    setWorksheetPrintSetup(model, sheet, { ...model.sheets[sheet]!.printSetup, area: range }),
  (model, { sheet }) => renameWorksheet(model, sheet, `Bob's ${random(99)}`),
  (model) => addWorksheet(model, `Added ${random(999)}`),
  (model, { sheet, range }) =>
    defineWorkbookName(model, {
      name: `Name_${random(99)}`,
      sheet: model.sheets[sheet]!.name,
      ref: range,
    }),
  (model) => deleteWorkbookName(model, oneOf(model.namedRanges ?? []).name),
  (model) =>
    renameWorkbookName(model, {
      name: oneOf(model.namedRanges ?? []).name,
      newName: `Other_${random(99)}`,
    }),
];

/** Mostly a cell that is there already. */
function anyPlace({ sheets }: WorkbookModel): Place {
  const sheet = random(sheets.length);
  const known = Object.keys(sheets[sheet]!.cells);
  const isKnown = known.length > 0 && random(3) > 0;
  const cell = isKnown ? oneOf(known) : getColName(random(30)) + (1 + random(60));
  const [, column, row] = /([A-Z]+)(\d+)/.exec(cell)!;
  return { sheet, cell, range: `${cell}:${oneOf([column, "AZ"])}${Number(row) + random(5)}` };
}

/** Nothing where the application refuses the edit. */
function randomEdit(source: WorkbookModel, model: WorkbookModel): WorkbookModel | undefined {
  try {
    const edited = oneOf(edits)(model, anyPlace(model));
    workbookFiles.checkEdit!(source, workbookFiles.check(edited));
    return edited;
  } catch {
    return undefined;
  }
}

// ── What the files hold ──────────────────────────────────────────────────────

async function editAll(folder: string): Promise<void> {
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => name.endsWith(".xlsx"))
    .map((name) => path.join(folder, name))
    .filter(isEditable);
  let count = 0;
  while (files.length > 0 && count < saves) {
    const file = oneOf(files);
    const archive = readFileSync(file);
    const source = { archive, model: workbookFiles.read(archive).model };
    let { model } = source;
    for (let edit = 0; edit < editsOfOne; edit += 1) {
      const first = seed;
      const edited = randomEdit(source.model, model);
      if (!edited || sameValue(edited, model)) continue;
      model = edited;
      count += 1;
      const fault = await faultOf(edited, source);
      if (!fault) continue;
      console.log(`NO   ${path.basename(file)} ${fault}, from ${first}`);
      process.exitCode = 1;
      break;
    }
  }
  console.log(`${count} edits of ${files.length} files were saved and opened again.`);
}

function isEditable(file: string): boolean {
  try {
    return workbookFiles.read(readFileSync(file)).editable;
  } catch {
    return false; // it is refused, which is another comparison's business
  }
}

/** Files with a list of titles that are none of their worksheets' keep the names of these. */
const keepsNames = /^Imported worksheet title metadata/;

async function faultOf(
  edited: WorkbookModel,
  source: { archive: Uint8Array; model: WorkbookModel },
): Promise<string | undefined> {
  let saved: Uint8Array;
  try {
    saved = await workbookFiles.write(edited, source);
  } catch (error) {
    const { message } = error as Error;
    return keepsNames.test(message) ? undefined : `can't be saved: ${message}`;
  }
  const back = workbookFiles.read(saved);
  if (!back.editable || !sameValue(content(back.model), content(edited)))
    return "comes back as another workbook";
  const files = readOfficeArchive(saved);
  files.delete(workbookStatePart);
  const alone = importWorkbook(writeOfficeArchive(files));
  if (alone.reason) return `is read-only in other programs: ${alone.reason}`;
  const [theirs, ours] = [shown(alone.model), shown(edited)];
  const at = ours.findIndex((text, index) => text !== theirs[index]);
  if (at < 0 && theirs.length === ours.length) return undefined;
  return `shows ${theirs.at(at)} in the place of ${ours.at(at)}`;
}

/** Names are numbered anew with each opening. */
function content({ namedRanges = [], ...model }: WorkbookModel) {
  return { ...model, namedRanges: namedRanges.map(({ sourceNameId: _, ...name }) => name) };
}

/**
 * Texts that are the same, however a model spells what people see. Fonts, colours and wrapping
 * are left out: cells without a format have those of the file.
 */
function shown(model: WorkbookModel): string[] {
  const sorted = (record: object = {}) => Object.entries(record).sort();
  return [
    JSON.stringify(content(model).namedRanges),
    ...model.sheets.flatMap((sheet) => {
      const {
        name,
        cells,
        merges = [],
        columnWidths,
        rowHeights,
        freezeTopRow,
        printSetup,
      } = sheet;
      const layout = [merges.toSorted(), sorted(columnWidths), sorted(rowHeights), !!freezeTopRow];
      const texts = Object.entries(cells).flatMap(
        ([address, { value = "", formula, format = {} }]) => {
          const { bold, italic, numberFormat = "general", formatCode } = format;
          const look = [bold, italic].map(Boolean);
          const isPlain =
            !formula && value === "" && !look.includes(true) && numberFormat === "general";
          const text = [formula ?? String(value), look, numberFormat, formatCode];
          return isPlain ? [] : `${name}!${address} ${JSON.stringify(text)}`;
        },
      );
      return [
        `${name} ${JSON.stringify([layout, sorted(worksheetPrintSetup(printSetup))])}`,
        ...texts.sort(),
      ];
    }),
  ];
}

const [folder] = process.argv.slice(2);
if (folder) await editAll(folder);
else console.log("Name a folder to edit its workbooks.");
