// Ties the names of an imported workbook to the elements they came from, so that a save
// finds each one again after it was renamed.

import { sameValue } from "../../../core/model/same-value";
import { NS } from "../../../core/office/office-xml";
import {
  attribute,
  childrenNamed,
  descendants,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { nameKey } from "../../../formula/identifiers";
import type { WorkbookModel } from "../../model/workbook-model";
import { nameScope } from "../../names/find-name";
import { readNameMetadata } from "../own/defined-names";

/** Print areas, print titles and filters. They are no names of the model. */
export function isBuiltinName(name: string): boolean {
  return /^_xlnm\./i.test(name);
}

/** No name holds a "!", and a worksheet's may: the last one separates them. */
export function nameIdentity(scope: string, name: string): string {
  return nameKey(`${scope}!${name}`);
}

/**
 * Sets `sourceNameId` in every name of a model that was just read, and gives it back.
 * The elements are counted from 0, those that the model left out included. Fails for a
 * model that is none of this package.
 */
export function annotateNameSources(book: XmlDocument, model: WorkbookModel): WorkbookModel {
  const sheets = descendants(book.root, NS.sheet, "sheet").map((node) =>
    attribute(node, "", "name"),
  );
  if (
    !sameValue(
      model.sheets.map(({ name }) => name),
      sheets,
    )
  )
    throw new Error("Imported worksheets differ from their source archive.");
  const sources = new Map<string, number>();
  for (const node of definedNameElements(book)) {
    readNameMetadata(node);
    const name = attribute(node, "", "name");
    if (isBuiltinName(name)) continue;
    const identity = nameIdentity(ownerSheet(node, sheets) ?? "", name);
    if (sources.has(identity)) throw new Error("Duplicate imported workbook name identity.");
    sources.set(identity, sources.size);
  }
  for (const entry of model.namedRanges ?? []) {
    const source = sources.get(nameIdentity(nameScope(entry), entry.name));
    if (source === undefined)
      throw new Error("Imported name metadata differs from its source archive.");
    entry.sourceNameId = source;
  }
  return model;
}

/** The worksheet that alone sees the name. */
export function ownerSheet(node: XmlElement, sheets: readonly string[]): string | undefined {
  const position = attribute(node, "", "localSheetId");
  return position === "" ? undefined : sheets[Number(position)];
}

export function definedNameElements({ root }: XmlDocument): XmlElement[] {
  return childrenNamed(root, NS.sheet, "definedNames").flatMap((group) =>
    childrenNamed(group, NS.sheet, "definedName"),
  );
}
