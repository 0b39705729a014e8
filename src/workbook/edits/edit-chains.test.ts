// Edits in any order: each gives a valid workbook or refuses with a sentence, and none
// changes what it was given.

import fc from "fast-check";
import { expect, test } from "vitest";
import { smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import type { WorkbookModel } from "../model/workbook-model";
import { frozen } from "../testing/frozen";
import { sampleWorkbook } from "../testing/sample-workbook";
import { validateWorkbook } from "../validate-workbook";
import { enterCellText } from "./cells/cell-input";
import { clearCells } from "./cells/clear-cells";
import { formatRange } from "./cells/format-range";
import { mergeCells, unmergeCells } from "./cells/merged-cells";
import { moveCells } from "./cells/move-cells";
import { pasteCells } from "./cells/paste-cells";
import { setCellNote } from "./cells/set-cell-note";
import { sortRange } from "./cells/sort-range";
import { sumBelow } from "./cells/sum-below";
import { defineWorkbookName } from "./names/defined-names";
import { renameWorkbookName } from "./names/rename-name";
import {
  deleteShownRows,
  insertDeleteCells,
  type RowColumnOperation,
} from "./rows-and-columns/insert-and-delete";
import { resizeCells } from "./rows-and-columns/resize-cells";
import { addWorksheet, deleteWorksheet } from "./worksheets/add-and-delete";
import { refreshPivotSummary } from "./worksheets/analysis-objects";
import { renameWorksheet } from "./worksheets/rename-worksheet";

type Edit = (model: WorkbookModel, sheet: number) => WorkbookModel;

const address = fc
  .tuple(fc.constantFrom("A", "B", "C", "D", "F", "XFD"), fc.integer({ min: 1, max: 9 }))
  .map(([letters, row]) => letters + row);
const range = fc.tuple(address, address).map((corners) => corners.join(":").replaceAll("XFD", "G"));
const sheetName = fc.constantFrom("Sales", "A1", "Bob's rules", "Été 2", "R1C1", "SUM", "'", "x!y");
const name = fc.constantFrom("Rate", "Prices", "Größter_Preis", "Cell_above", "Neu", "A1");
const text = fc.constantFrom(
  ...["", "7", "-1.5", "'7", "North", "two\tfields", "one\ntwo\r\n", "=SUM(A1:B9)", '=A1&"A1"'],
  ...[
    "=Rate*Sales!$B$2",
    "='Bob''s rules'!A2+A1!B2",
    "=SUM(Orders[Amount])",
    "=MAX(Prices)",
    "=1+",
  ],
);
const operation: fc.Arbitrary<RowColumnOperation> = fc.record({
  axis: fc.constantFrom("row", "column"),
  kind: fc.constantFrom("insert", "delete"),
  at: fc.integer({ min: 0, max: 9 }),
  count: fc.integer({ min: 1, max: 3 }),
});
const note = fc.option(fc.constant({ author: "Ann", text: "Why?" }), { nil: undefined });
const read = () => "";

const edit: fc.Arbitrary<Edit> = fc.oneof(
  operation.map(
    (operation): Edit =>
      (model, sheet) =>
        insertDeleteCells(model, sheet, operation),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        deleteShownRows(model, sheet, range, read),
  ),
  fc.tuple(address, text).map(
    ([id, text]): Edit =>
      (model, sheet) =>
        enterCellText(model, sheet, id, text),
  ),
  fc.tuple(address, text).map(
    ([id, text]): Edit =>
      (model, sheet) =>
        pasteCells(model, sheet, id, { text, read: () => "" }),
  ),
  fc.tuple(range, address, fc.nat(4)).map(
    ([selection, cell, to]): Edit =>
      (model, sheetIndex) =>
        moveCells(model, { sheetIndex, selection }, { sheetIndex: to, cell }),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        clearCells(model, sheet, range, read),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        sortRange(model, sheet, range),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        mergeCells(model, sheet, range),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        unmergeCells(model, sheet, range),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        sumBelow(model, sheet, range),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        formatRange(model, sheet, range, { bold: true }),
  ),
  range.map(
    (range): Edit =>
      (model, sheet) =>
        resizeCells(model, sheet, range, { axis: "row", value: 9 }),
  ),
  fc.tuple(address, note).map(
    ([id, note]): Edit =>
      (model, sheet) =>
        setCellNote(model, sheet, id, note),
  ),
  sheetName.map(
    (name): Edit =>
      (model, sheet) =>
        renameWorksheet(model, sheet, name),
  ),
  sheetName.map(
    (name): Edit =>
      (model) =>
        addWorksheet(model, name),
  ),
  fc.constant<Edit>(deleteWorksheet),
  fc.constant<Edit>(refreshPivotSummary),
  fc.tuple(name, name).map(
    ([name, newName]): Edit =>
      (model) =>
        renameWorkbookName(model, { name, newName }),
  ),
  fc.tuple(name, range).map(
    ([name, ref]): Edit =>
      (model, sheet) =>
        defineWorkbookName(model, { name, ref, sheet: model.sheets[sheet].name }),
  ),
);

/** What only the whole workbook shows: its limits, and tables or charts that lost something. */
const refusals =
  /^(?:Use unique worksheet names|Use up to|Each table|A table|Table|Chart|A pie chart|Pie charts)/;

test("every edit gives a valid workbook or says why not, and changes nothing it was given", () => {
  const chain = fc.array(fc.tuple(edit, fc.nat(9)), { minLength: 10, maxLength: 30 });
  fc.assert(
    fc.property(chain, (edits) => {
      let model = frozen(sampleWorkbook());
      for (const [edit, sheet] of edits) {
        let edited: WorkbookModel;
        try {
          edited = frozen(edit(model, sheet % model.sheets.length));
        } catch (failure) {
          expect((failure as Error).message).toMatch(/^[A-Z].*\.$/);
          continue;
        }
        try {
          model = validateWorkbook(edited);
        } catch (failure) {
          expect((failure as Error).message).toMatch(refusals);
        }
      }
    }),
    { numRuns: 100 },
  );
});

test("deleting what was inserted brings everything back", () => {
  const model = frozen(sampleWorkbook());
  fc.assert(
    fc.property(operation, fc.integer({ min: 1, max: 3 }), (operation, sheet) => {
      const wider = insertDeleteCells(model, sheet, { ...operation, kind: "insert" });
      const back = insertDeleteCells(frozen(wider), sheet, { ...operation, kind: "delete" });
      expect(back).toEqual({ ...model, structureEditVersion: 3 });
    }),
  );
});

const texts = [
  ...["=A2+$B$3*a1!b4", "=SUM(A1:B4,'Bob''s rules'!$A2:B$3)", '=SUM(A1!A1:A1!B4)&"A1!A1"'],
  ...["=Rate*LOG10(A2)", "=SUM(Prices)-SUM((A2):(A4))", '=COUNTIF(Neu,">5")'],
  ...["=SUM(Orders[A1])", "=IF('Bob''s rules'!B2>A3,SUM(Orders[[A1]:[B]]),A1!B1)"],
];

function results({ sheets, namedRanges }: WorkbookModel): unknown[] {
  const engine = createWorksheetEngine({ sheets, namedRanges }, sheets[0].name);
  return sheets.flatMap(({ name, cells }) =>
    Object.entries(cells)
      .filter(([, { formula }]) => formula)
      .map(([id, { formula }]) => engine.forSheet(name).evaluate(formula!, id)),
  );
}

test("moved cells, inserted rows and columns and new names change no result", () => {
  const formulas = Object.fromEntries(texts.map((text, at) => [`E${at + 1}`, text]));
  const cells = { A1: 1, B1: 2, A2: 4, B2: 8, A3: 16, B3: 32, A4: 64, B4: 128, ...formulas };
  const namedRanges = [
    { name: "Rate", sheet: "A1", formula: "='Bob''s rules'!$B$2/A1!$A$2" },
    { name: "Prices", sheet: "A1", ref: "A2:B4" },
    { name: "Neu", sheet: "A1", formula: "=IF(A1!$A$1>0,A1!$A$2:$B$4)" },
  ];
  const orders = { D1: "A1", E1: "B", D2: 3, E2: 4, D3: 5, E3: 6 };
  const model = smallWorkbook({ A1: cells, "Bob's rules": cells, T: orders }, { namedRanges });
  model.sheets[2].tables = [{ name: "Orders", ref: "D1:E3" }];
  const change: fc.Arbitrary<Edit> = fc.oneof(
    operation.map(
      (operation): Edit =>
        (model, sheet) =>
          insertDeleteCells(model, sheet, { ...operation, kind: "insert" }),
    ),
    fc.constantFrom("A2", "C1", "B3").map(
      (cell): Edit =>
        (model, sheetIndex) =>
          moveCells(model, { sheetIndex, selection: "A1:AZ99" }, { sheetIndex, cell }),
    ),
    sheetName.map(
      (name): Edit =>
        (model, sheet) =>
          renameWorksheet(model, sheet, name),
    ),
    fc.tuple(name, name).map(
      ([name, newName]): Edit =>
        (model) =>
          renameWorkbookName(model, { name, newName }),
    ),
  );
  const expected = results(model);
  fc.assert(
    fc.property(fc.array(fc.tuple(change, fc.nat(2)), { maxLength: 6 }), (changes) => {
      let edited = model;
      for (const [change, sheet] of changes)
        try {
          edited = change(edited, sheet);
        } catch {
          // refused, as a name that is taken
        }
      expect(results(edited)).toEqual(expected);
    }),
  );
});
