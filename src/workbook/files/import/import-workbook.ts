// Opens workbooks of other programs. The model shows what the package holds; the
// workbook may be edited only if a save into the same package can carry over all that
// the model leaves out, and if its formulas can be calculated. Otherwise it is read-only, and the
// reason names what stands in the way: `issues/import-issues` lists it all.
//
// What saves may rely on, for a workbook that opened for editing:
// - `parts` finds its worksheets again, each in a part of its own with `sheetData`, and
//   `addressedCells` finds its cells under the addresses that the model has.
// - No cell belongs to a shared or array formula, and none holds rich text.
// - A format names only what differs from the defaults, and less than the style may say.
// - Every `dataValidation` element has its rule, in the same order.
// - Each name has its `sourceNameId`.
// - The gate accepts the model, and the package has room for its state part.
//
// Filters, borders and whatever else the model lacks are for the package to keep.

import { entryNames } from "../../../core/model/entry-names";
import type { ReadAhead } from "../../../core/model/first-look";
import { allAtOnce, type Steps } from "../../../core/model/steps";
import type { OfficePackage } from "../../../core/office/office-files";
import { NS } from "../../../core/office/office-xml";
import { openBook, openSheet, type OpenBook } from "../../../core/office/workbooks/open-workbook";
import { countsFrom1904, sharedStrings } from "../../../core/office/workbooks/sheet-cells";
import { sheetXml, xml } from "../../../core/office/xml/edit-xml";
import { descendants, type XmlDocument } from "../../../core/office/xml/xml-tree";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { withoutResults, withoutSpareResults } from "../../gate/spare-results";
import type { WorkbookReadResult } from "../../model/read-result";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { CheckedCells } from "../../validate-workbook";
import { importNames } from "./import-names";
import { checkFirstSave } from "./issues/check-first-save";
import { checkFormulas } from "./issues/check-formulas";
import { importReason, type ImportIssues } from "./issues/import-issues";
import { findObjectParts } from "./issues/worksheet-objects";
import { hasOldResults, isUncalculated, iterates } from "./missing-results";
import { remarkOnResults } from "./other-results";
import { sharedStringsPart, worksheetPart } from "./package-structure";
import { cellLooks } from "./sheet/cell-look";
import { importCell, ImportedCells, type CellContext } from "./sheet/import-cells";
import { importSheet } from "./sheet/import-sheet";

/** Fails only for a package that can't be read at all. */
export function importWorkbook(bytes: Uint8Array, checked?: CheckedCells): WorkbookReadResult {
  return allAtOnce(importSteps({ bytes, files: validateOfficeArchive(bytes) }, checked));
}

export function* importSteps(
  { bytes, files }: OfficePackage,
  checked = new CheckedCells(),
  ahead?: ReadAhead<WorkbookModel>,
): Steps<WorkbookReadResult> {
  const opened = openBook(files);
  if (opened.nodes.length === 0) throw new Error("This workbook has no worksheets.");
  const { book } = opened;
  const issues: ImportIssues = new Set();
  findObjectParts(files, issues);

  const texts = files.get(sharedStringsPart(opened.relationships));
  const strings = texts && sheetXml(texts).root;
  const styles = files.get("xl/styles.xml");
  const date1904 = countsFrom1904(book.root);
  const { look, defaultFormat } = cellLooks(styles && xml(styles));
  const context: CellContext = {
    strings: sharedStrings(strings),
    date1904,
    look,
    issues,
    hasRichText: !!strings && descendants(strings, NS.sheet, "r").length > 0,
    textLength: 0,
  };
  yield;
  const read: WorkbookModel = {
    kind: "workbook",
    sheets: yield* importSheets(opened, context, ahead),
    date1904,
    ...(Object.keys(defaultFormat).length > 0 && { defaultFormat }),
  };
  const model = importNames(book, read, issues);
  ahead?.model(model);
  yield;
  const calculated = yield* checkFormulas(model, issues, iterates(book));
  if (context.hasRichText) issues.add("rich text within cells");
  if (issues.size > 0) return readOnly(model, book, importReason(issues));

  const fitting = yield* withoutSpareResults(model, checked);
  const refusal = yield* checkFirstSave(files, bytes, fitting, { checked, calculated });
  if (refusal)
    return readOnly(
      model,
      book,
      `This workbook stays read-only, because it could not be saved here. ${refusal}`,
    );
  return {
    model: fitting,
    editable: true,
    preserveArchive: true,
    originalPreserved: true,
    reason: hasOldResults(book) || isUncalculated(model) ? "" : remarkOnResults(model, calculated!),
  };
}

/** Nothing is calculated in it, and the 0 that other programs write beside each formula is no result. */
function readOnly(read: WorkbookModel, book: XmlDocument, reason: string): WorkbookReadResult {
  const model = hasOldResults(book) && isUncalculated(read) ? withoutResults(read) : read;
  return { model, editable: false, preserveArchive: false, originalPreserved: true, reason };
}

/**
 * Cells become part of the model as they are parsed: no tree ever holds them all.
 * What makes a package unreadable, on any of them, goes before all other failures.
 */
function* importSheets(
  opened: OpenBook,
  context: CellContext,
  ahead?: ReadAhead<WorkbookModel>,
): Steps<WorksheetModel[]> {
  const { files, book, relationships, nodes } = opened;
  const parts = new Set<string>();
  const sheets: WorksheetModel[] = [];
  let usual: readonly string[] = []; // addresses of the worksheet before
  let failure: { error: unknown } | undefined;
  function unlessFailed(read: () => void) {
    if (failure) return;
    try {
      read();
    } catch (error) {
      failure = { error };
    }
  }
  for (const [position, node] of nodes.entries()) {
    const found = new ImportedCells(usual);
    const sheet = openSheet(opened, node, position, (address, cell, element) =>
      unlessFailed(() => importCell(found, address, cell, context, element)),
    );
    unlessFailed(() => {
      parts.add(worksheetPart(relationships, node));
      const cells = found.record();
      usual = entryNames(cells);
      const content = { cells, names: found.names };
      sheets.push(importSheet(sheet, content, { files, book, node, position }, context));
    });
    if (!failure) ahead?.cells(sheets.at(-1)!.cells);
    yield;
  }
  if (failure) throw (failure as { error: unknown }).error;
  if (parts.size < nodes.length) context.issues.add("worksheets that share their content");
  return sheets;
}
