// Opens workbooks of other programs. The model shows what the package holds; the
// workbook may be edited only if a save into the same package can carry over all that
// the model leaves out. Otherwise it is read-only, and the reason names why.

import { sheetXml, xml } from "../../../core/office/edit/edit-xml";
import {
  bookPart,
  bookRelationshipsPart,
  openWorkbook,
} from "../../../core/office/edit/open-workbook";
import { countsFrom1904, sharedStrings } from "../../../core/office/edit/sheet-cells";
import { NS } from "../../../core/office/office-xml";
import { validateOfficeArchive } from "../../../core/office/read-archive";
import { attribute, descendants } from "../../../core/office/xml-tree";
import type { WorkbookReadResult } from "../../model/read-result";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { cellLooks } from "./cell-look";
import { importCells } from "./import-cells";
import { importReason, type ImportIssues } from "./import-issues";
import { parts } from "./package-structure";
import { importLayout } from "./sheet-layout";
import { elementNames, findObjectParts, findWorksheetObjects } from "./worksheet-objects";

/** Fails only for a package that can't be read at all. */
export function importWorkbook(bytes: Uint8Array): WorkbookReadResult {
  const files = validateOfficeArchive(bytes);
  const opened = openWorkbook(files);
  const strings = files.get("xl/sharedStrings.xml");
  const stringTable = strings && sheetXml(strings).root;
  const styles = files.get("xl/styles.xml");
  const { book, sheets } = parts(
    files,
    new Map([
      [bookPart, opened.book],
      [bookRelationshipsPart, opened.relationships],
      ...opened.sheets.map(({ part, document }) => [part, document] as const),
    ]),
  );
  if (sheets.length === 0) throw new Error("This workbook has no worksheets.");

  const issues: ImportIssues = new Set();
  findObjectParts(files, issues);
  const date1904 = countsFrom1904(book.root);
  const context = {
    strings: sharedStrings(stringTable),
    date1904,
    look: cellLooks(styles && xml(styles)),
    issues,
  };
  let hasRichText = !!stringTable && descendants(stringTable, NS.sheet, "r").length > 0;
  const worksheets = sheets.map((sheet, at): WorksheetModel => {
    const { name, node, doc } = sheet;
    const cells = importCells(opened.sheets[at]!.cells, context);
    const names = elementNames(doc.root);
    hasRichText ||= names.has("r");
    findWorksheetObjects(files, sheet, names, issues);
    if (!["", "visible"].includes(attribute(node, "", "state"))) issues.add("hidden worksheets");
    return { name, cells, ...importLayout(doc.root, issues) };
  });
  const model: WorkbookModel = { kind: "workbook", sheets: worksheets, date1904 };
  if (hasRichText) issues.add("rich text within cells");

  const editable = issues.size === 0;
  return {
    model,
    editable,
    preserveArchive: editable,
    originalPreserved: true,
    reason: importReason(issues),
  };
}
