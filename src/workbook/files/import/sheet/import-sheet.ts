// One worksheet of a foreign workbook as the model holds it.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { NS } from "../../../../core/office/office-xml";
import type { OpenSheet } from "../../../../core/office/workbooks/open-workbook";
import {
  attribute,
  child,
  type XmlDocument,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { WorksheetModel } from "../../../model/workbook-model";
import type { ImportIssue, ImportIssues } from "../issues/import-issues";
import { elementNames, findWorksheetObjects } from "../issues/worksheet-objects";
import { readNativeIconRules } from "./icon-rules";
import type { CellContext } from "./import-cells";
import { readNativeListValidation } from "./list-validation";
import { importLayout } from "./sheet-layout";
import { readNativeWorksheetPrint } from "./worksheet-print";

type SheetContent = {
  cells: WorksheetModel["cells"];
  names: Set<string>; // of the elements in them
};

type SheetPlace = {
  files: OfficeFiles;
  book: XmlDocument;
  node: XmlElement; // the worksheet's entry in the workbook part
  position: number; // from 0
};

/** `sheet` has no cells any more: they were taken from it while it was parsed. */
export function importSheet(
  sheet: OpenSheet,
  { cells, names: namesInCells }: SheetContent,
  { files, book, node, position }: SheetPlace,
  context: CellContext,
): WorksheetModel {
  const { issues } = context;
  const { name, document } = sheet;
  const names = elementNames(document.root, namesInCells);
  if (names.has("r")) context.hasRichText = true; // only runs of text are called so
  findWorksheetObjects(files, sheet, names, issues);
  const conditionalFormats = rules(
    () => readNativeIconRules(document),
    "unsupported imported conditional formatting rules",
    issues,
  );
  const validations = rules(
    () => readNativeListValidation(document),
    "unsupported imported validation rules",
    issues,
  );
  if (!["", "visible"].includes(attribute(node, "", "state"))) issues.add("hidden worksheets");
  const layout = importLayout(document.root, issues);
  if (!child(document.root, NS.sheet, "sheetData"))
    issues.add("worksheets without a place for cells");
  return {
    ...readNativeWorksheetPrint(document, book, name, position),
    name,
    cells,
    ...(conditionalFormats.length > 0 ? { conditionalFormats } : {}),
    ...(validations.length > 0 ? { validations } : {}),
    ...layout,
  };
}

/** A worksheet shows all of its rules of one kind, or none. */
function rules<Rule>(read: () => Rule[], issue: ImportIssue, issues: ImportIssues): Rule[] {
  try {
    return read();
  } catch {
    issues.add(issue);
    return [];
  }
}
