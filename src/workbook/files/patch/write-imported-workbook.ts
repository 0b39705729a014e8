// Saves an imported workbook into the package from which it was opened. Only the parts
// that an edit reaches are written again; all others keep their bytes. The exact model
// goes along, so that the saved file opens as it was left.
//
// Source and model are always those of the opening, also for later saves: whatever can
// be undone can then be saved.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { sameValue } from "../../../core/model/same-value";
import { allAtOnce, type Steps } from "../../../core/model/steps";
import { contentTypeLookup, contentTypesPart } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { workbookStatePart } from "../../../core/office/state-part";
import { bookPart, bookRelationshipsPart } from "../../../core/office/workbooks/open-workbook";
import { workbookChild } from "../../../core/office/workbooks/workbook-child";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  append,
  attribute,
  createElement,
  elements,
  removeNode,
  type XmlDocument,
} from "../../../core/office/xml/xml-tree";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import type { WorksheetEngine } from "../../../formula/types";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { mostResultText } from "../formula-result";
import { parts, type PackageStructure } from "../import/package-structure";
import { addWorkbookState, packWorkbook } from "../workbook-state";
import { addWorksheets } from "./added-sheets";
import { affectedCells } from "./affected-cells";
import { ChangedStyles } from "./changed-styles";
import { enterStyles, newStyles, stylesPart } from "./new-styles";
import { patchImportedNames } from "./patch-names";
import { patchImportedSheetRenames } from "./patch-sheet-names";
import { withPatchedRows } from "./patch-rows";
import { patchResults, patchSomeCells, patchWorksheet, type Saving } from "./patch-worksheet";
import { importedSheetRenames } from "./sheet-renames";
import { validateImportedWorkbook } from "./validate-imported-workbook";
import { emptyUnusedTexts } from "./unused-texts";
import { patchNativeWorksheetPrint } from "./worksheet-print";

/**
 * Changes neither the bytes nor a model. At most 10 MiB. `after` may be a calculator that has
 * been through the edited model.
 */
export function writeImportedWorkbook(
  archive: Uint8Array,
  source: WorkbookModel,
  edited: WorkbookModel,
  after?: WorksheetEngine,
): Uint8Array {
  const files = validateOfficeArchive(archive);
  allAtOnce(patchingSteps(files, source, edited, after));
  addWorkbookState(files, edited, { preserveArchive: true });
  return packWorkbook(files);
}

/** Brings the parts of the package up to date, all but the one with the exact model, which goes. */
export function* patchingSteps(
  files: OfficeFiles,
  source: WorkbookModel,
  edited: WorkbookModel,
  after?: WorksheetEngine,
): Steps<void> {
  validateImportedWorkbook(source, edited);
  // Once saved here, a package has later results than the model it was imported as.
  const isAsImported = !files.delete(workbookStatePart);
  const structure = parts(files);
  const { book, rels, sheets } = structure;
  const types = parseOfficeXml(files.get(contentTypesPart));
  const small = { [bookPart]: book, [bookRelationshipsPart]: rels, [contentTypesPart]: types };
  const untouched = Object.entries(small).map(([part, document]) => ({
    part,
    document,
    bytes: packXml(document),
  }));

  const renames = importedSheetRenames(source, edited);
  patchImportedSheetRenames(files, structure, source, edited, renames);
  const added = edited.sheets.slice(sheets.length).map(({ name }) => name);
  addWorksheets(files, structure, types, added);
  const hasStyles = files.has(stylesPart);
  const styles = hasStyles ? parseOfficeXml(files.get(stylesPart)) : newStyles(rels);
  const saving: Saving = {
    isAsImported,
    styles: new ChangedStyles(styles, edited.defaultFormat),
    calculation: {
      sheets: edited.sheets,
      engine: createWorksheetEngine(edited, edited.sheets[0]!.name, { after }),
      roomForResults: mostResultText,
    },
  };
  for (const [position, after] of edited.sheets.entries()) {
    yield;
    const before = source.sheets[position];
    const { part } = sheets[position]!;
    const patched =
      (before && partWithCells(files.get(part)!, before, after, saving)) ??
      (yield* wholePart(before, after, position, structure, saving));
    if (patched) files.set(part, patched);
  }
  if (!sameValue(source.namedRanges ?? [], edited.namedRanges ?? []))
    patchImportedNames(book, source, edited, renames);
  yield;
  yield* emptyUnusedTexts(files, structure);
  askForCalculation(files, structure, types);
  declareState(types);
  if (styles && saving.styles.isChanged) {
    if (!hasStyles) enterStyles(rels, types);
    files.set(stylesPart, packXml(styles));
  }

  for (const { part, document, bytes } of untouched) {
    const written = packXml(document);
    if (!written.equals(bytes)) files.set(part, written);
  }
}

const newWorksheet: WorksheetModel = { name: "", cells: {} };

/** The part with its edits, or nothing where more than a few cells has to change. */
function partWithCells(
  part: Uint8Array,
  before: WorksheetModel,
  after: WorksheetModel,
  saving: Saving,
): Uint8Array | undefined {
  const { calculation } = saving;
  const { roomForResults } = calculation;
  const addresses = affectedCells(part, before, after, saving);
  if (addresses?.length === 0) return part;
  const patched =
    addresses &&
    withPatchedRows(part, addresses, (worksheet) =>
      patchSomeCells(worksheet, { before, after, addresses }, saving),
    );
  if (!patched) calculation.roomForResults = roomForResults; // all results are asked for again
  return patched;
}

/** The same by way of a tree of all cells, or nothing where there are no edits. */
function* wholePart(
  before: WorksheetModel | undefined,
  after: WorksheetModel,
  position: number,
  { book, sheets }: PackageStructure,
  saving: Saving,
): Steps<Uint8Array | undefined> {
  const document = sheets[position]!.doc();
  yield;
  if (before && sameValue({ ...before, name: after.name }, after))
    return patchResults(document, after, saving) ? packXml(document) : undefined;
  patchWorksheet(document, before ?? newWorksheet, after, saving);
  if (!before || !sameValue(before.printSetup, after.printSetup))
    patchNativeWorksheetPrint(document, book, position, after.name, after.printSetup);
  yield;
  return packXml(document);
}

/** The values in the file are only ours: the next program shall calculate its own. */
function askForCalculation(
  files: OfficeFiles,
  { book, calculationChains }: PackageStructure,
  types: XmlDocument,
) {
  const settings = { calcMode: "auto", fullCalcOnLoad: "1", forceFullCalc: "1" };
  workbookChild(book.root, "calcPr", settings);
  // The cells with formulas may be others now.
  for (const { relationship, part } of calculationChains) {
    files.delete(part);
    removeNode(relationship);
    for (const type of elements(types.root))
      if (attribute(type, "", "PartName") === `/${part}`) removeNode(type);
  }
}

/**
 * Most packages say what XML parts are in general. In others ours would have no type, or
 * that of the workbook itself, and programs take such a file for damaged.
 */
function declareState(types: XmlDocument) {
  const type = "application/xml";
  if (contentTypeLookup(types)(workbookStatePart) === type) return;
  const entry = { PartName: `/${workbookStatePart}`, ContentType: type };
  append(types.root, createElement(types.root.namespace, "Override", entry));
}
