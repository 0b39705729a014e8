// Writes new worksheet names into a foreign package: in the workbook part, in the names
// that programs keep for print areas and filters, and in the list of titles among the
// file's properties. That list names added worksheets too, or their next rename would find another
// list than it knows.

import type { OfficeFiles } from "../../../core/office/office-files";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import { readOfficePart } from "../../../core/office/zip/read-archive";
import {
  attribute,
  child,
  copyNode,
  descendants,
  elements,
  insertBefore,
  isElement,
  setAttribute,
  setText,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { renameSheets, type SheetRenames } from "../../../formula/rewriting/rename-sheets";
import type { WorkbookModel } from "../../model/workbook-model";
import { definedNameElements, isBuiltinName } from "../import/name-sources";
import type { PackageStructure } from "../import/package-structure";
import { importedSheetRenames } from "./sheet-renames";

export function patchImportedSheetRenames(
  files: OfficeFiles,
  { book, sheets }: PackageStructure,
  source: WorkbookModel,
  edited: WorkbookModel,
  renames: SheetRenames,
): void {
  if (renames.size > 0) {
    source.sheets.forEach((_, position) =>
      setAttribute(sheets[position]!.node, "", "name", edited.sheets[position]!.name),
    );
    for (const node of definedNameElements(book))
      if (isBuiltinName(attribute(node, "", "name")))
        setText(node, renameSheets(textContent(node), renames));
  }
  if (renames.size > 0 || edited.sheets.length > source.sheets.length)
    patchTitles(files, source, edited, renames.size > 0);
}

/** Refuses a new name at once if every save would. */
export function checkSheetRenames(
  archive: Uint8Array,
  source: WorkbookModel,
  edited: WorkbookModel,
): void {
  if (importedSheetRenames(source, edited).size === 0) return;
  const titles = readOfficePart(archive, propertiesPart);
  if (titles) patchTitles(new Map([[propertiesPart, titles]]), source, edited, true);
}

const propertiesPart = "docProps/app.xml";
const properties = "http://schemas.openxmlformats.org/officeDocument/2006/extended-properties";
const variants = "http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes";

function patchTitles(
  files: OfficeFiles,
  source: WorkbookModel,
  edited: WorkbookModel,
  isRenamed: boolean,
) {
  const bytes = files.get(propertiesPart);
  const document = bytes && parseOfficeXml(bytes, "worksheet title metadata");
  const list = child(document?.root, properties, "TitlesOfParts");
  if (!document || !list) return;
  const vector = child(list, variants, "vector");
  const titles = elements(vector).slice(0, source.sheets.length);
  const isKnown =
    titles.length === source.sheets.length &&
    titles.every(
      (title, at) =>
        isElement(title, variants, "lpstr") && textContent(title) === source.sheets[at]!.name,
    );
  if (!isKnown) {
    if (!isRenamed) return; // the list is already none of the worksheets
    throw new Error(
      "Imported worksheet title metadata is not recognized. The original stays unchanged.",
    );
  }
  titles.forEach((title, at) => setText(title, edited.sheets[at]!.name));
  const added = edited.sheets.slice(source.sheets.length).map(({ name }) => {
    const title = copyNode(titles[0]!);
    setText(title, name);
    return title;
  });
  if (added.length > 0) {
    const next = elements(vector)[titles.length];
    for (const title of added) insertBefore(vector!, title, next);
    setAttribute(vector!, "", "size", elements(vector).length);
    countHeading(document.root, source.sheets.length, added.length);
  }
  files.set(propertiesPart, packXml(document));
}

/** Headings and their counts stand in pairs; the worksheets are the first of them. */
function countHeading(root: XmlElement, before: number, added: number) {
  const pairs = child(root, properties, "HeadingPairs");
  const count = pairs && descendants(pairs, variants, "i4")[0];
  if (count && Number(textContent(count)) === before) setText(count, String(before + added));
}
