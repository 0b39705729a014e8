// Writes changed defined names into the workbook part of a foreign package. A name that
// didn't change keeps its element as it is, with all that the model doesn't know.

import { sameValue } from "../../../core/model/same-value";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { workbookChild } from "../../../core/office/workbooks/workbook-child";
import {
  attribute,
  child,
  childrenNamed,
  copyNode,
  givenAttribute,
  removeAttribute,
  removeNode,
  setAttribute,
  setChildren,
  setText,
  textContent,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { SheetRenames } from "../../../formula/rewriting/rename-sheets";
import type { WorkbookModel } from "../../model/workbook-model";
import { nameScope } from "../../names/find-name";
import { isBuiltinName, nameIdentity, ownerSheet } from "../import/name-sources";
import { namedRangesXml } from "../own/defined-names";
import { sourceNames, validateImportedNames } from "./name-changes";

export function patchImportedNames(
  workbook: XmlDocument,
  source: WorkbookModel,
  edited: WorkbookModel,
  renames?: SheetRenames,
): void {
  validateImportedNames(source, edited, renames);
  const names = edited.namedRanges ?? [];
  const fresh = freshNames(edited);
  if (fresh.length !== names.length)
    throw new Error("Workbook name serialization changed its count.");

  const list = workbookChild(workbook.root, "definedNames");
  const present = childrenNamed(list, NS.sheet, "definedName");
  const isBuiltin = (node: XmlElement) => isBuiltinName(attribute(node, "", "name"));
  const sheets = source.sheets.map(({ name }) => name);
  const elements = new Map(
    present.filter((node) => !isBuiltin(node)).map((node) => [identity(node, sheets), node]),
  );
  const sources = sourceNames(source);
  const written = names.map((entry, at) => {
    const original = sources.get(entry.sourceNameId!);
    if (!original) return fresh[at]!;
    const element = elements.get(nameIdentity(nameScope(original), original.name));
    if (!element) throw new Error("Imported name source is missing.");
    const copy = copyNode(element);
    if (!sameValue(entry, original)) update(copy, fresh[at]!);
    return copy;
  });
  setChildren(list, [...written, ...present.filter(isBuiltin)]);
  if (list.children.length === 0) removeNode(list);
}

function identity(node: XmlElement, sheets: readonly string[]): string {
  return nameIdentity(ownerSheet(node, sheets) ?? "", attribute(node, "", "name"));
}

/** The elements that our own writer would make. */
function freshNames(model: WorkbookModel): XmlElement[] {
  const markup = `<workbook xmlns="${NS.sheet}">${namedRangesXml(model)}</workbook>`;
  const list = child(parseOfficeXml(markup).root, NS.sheet, "definedNames");
  return childrenNamed(list, NS.sheet, "definedName").filter(
    (node) => !isBuiltinName(attribute(node, "", "name")),
  );
}

function update(element: XmlElement, fresh: XmlElement) {
  for (const name of ["name", "localSheetId", "hidden", "comment"]) {
    const value = givenAttribute(fresh, "", name);
    if (value === undefined) removeAttribute(element, "", name);
    else setAttribute(element, "", name, value);
  }
  setText(element, textContent(fresh));
}
