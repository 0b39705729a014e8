// Finds out which object of an Office file each document module belongs to. Workbooks and
// their worksheets name their modules; a document has just one.

import type { OfficeFiles } from "../../core/office/office-files";
import { NS, parseOfficeXml } from "../../core/office/office-xml";
import { relationshipsPart, relationshipTarget } from "../../core/office/relationships";
import { namespace as inUsualVocabulary } from "../../core/office/strict/vocabulary";
import { findStartTag } from "../../core/office/xml/start-tags";
import {
  attribute,
  childrenNamed,
  elements,
  givenAttribute,
  type XmlElement,
} from "../../core/office/xml/xml-tree";
import type { VbaHostBinding, VbaSourceModule } from "../host";
import { isStoredName } from "../project-rules";

type Modules = readonly Pick<VbaSourceModule, "name" | "type">[];

const workbookPart = "xl/workbook.xml";
const strictRelationships = "http://purl.oclc.org/ooxml/officeDocument/relationships";

/** By module name in lower case. `extension` is that of the file, without its dot. */
export function readVbaHostBindings(
  files: OfficeFiles,
  extension: string,
  modules: Modules,
): Record<string, VbaHostBinding> {
  // Other extensions, and files whose rules match no module, end with an empty record. Only a
  // contradiction in the file throws.
  const bindings = new HostBindings(modules);
  if (extension === "docm" || extension === "dotm") {
    // With no document module, or with several, nothing is bound and nothing fails, because a
    // module's type alone can't tell which of them the document owns.
    const own = modules.filter(({ type }) => type === "document");
    if (own.length === 1) bindings.add(own[0]!.name, { kind: "document" });
  }
  if (extension === "xlsm" || extension === "xltm") bindWorkbook(bindings, files);
  return bindings.record();
}

/**
 * Collects bindings and guards them. Names are compared in lower case throughout, so "SHEET1" in a
 * worksheet finds a module called "sheet1", and the record that comes out has lower-case keys.
 */
class HostBindings {
  readonly #types: ReadonlyMap<string, VbaSourceModule["type"]>;
  /**
   * Holds the code names of objects without a module too, so that two objects sharing a name are
   * noticed even when no module answers to it.
   */
  readonly #codeNames = new Set<string>();
  readonly #bindings = new Map<string, VbaHostBinding>();

  constructor(modules: Modules) {
    this.#types = new Map(modules.map(({ name, type }) => [name.toLowerCase(), type]));
  }

  /** Objects without a module are left out. */
  add(codeName: string | undefined, binding: VbaHostBinding): void {
    // A workbook or worksheet may lack a code name. It then takes no part in the uniqueness check
    // and gets no binding.
    if (!codeName) return;
    const key = codeName.toLowerCase();
    // This must come before the module lookup: the early return below would otherwise let a
    // repeated name pass when it has no module.
    if (!isStoredName(codeName) || this.#codeNames.has(key))
      throw new Error("Invalid or ambiguous Office host code name.");
    this.#codeNames.add(key);
    const type = this.#types.get(key);
    if (type === undefined) return;
    if (type !== "document")
      throw new Error("Office host code name does not identify a document module.");
    this.#bindings.set(key, binding);
  }

  record(): Record<string, VbaHostBinding> {
    return Object.fromEntries(this.#bindings);
  }
}

function bindWorkbook(bindings: HostBindings, files: OfficeFiles): void {
  const { root } = parseOfficeXml(files.get(workbookPart), "VBA workbook host");
  // The root may be in either vocabulary, so it is translated for this comparison. The lookups
  // below use the root's own namespace, untranslated, because its children are written in that
  // one.
  if (root.local !== "workbook" || inUsualVocabulary(root.namespace) !== NS.sheet)
    throw new Error("Invalid VBA workbook host.");
  const properties = childrenNamed(root, root.namespace, "workbookPr");
  if (properties.length > 1) throw new Error("Ambiguous VBA workbook properties.");
  // The workbook goes first, so a worksheet that repeats its code name is the one that fails.
  bindings.add(attribute(properties[0], "", "codeName"), { kind: "workbook" });

  const relationships = relationshipsById(files);
  const names = new Set<string>();
  for (const sheet of sheetsOf(root)) {
    const sheetName = attribute(sheet, "", "name");
    // Names of all sheets are checked, charts included, since this runs before the kind of a sheet
    // is known. "Data" and "DATA" count as the same name.
    if (!isStoredName(sheetName) || names.has(sheetName.toLowerCase()))
      throw new Error("Ambiguous VBA worksheet name.");
    names.add(sheetName.toLowerCase());
    const part = worksheetPart(files, relationships.get(relationshipId(sheet)));
    if (part) bindings.add(codeNameOf(part, root.namespace), { kind: "sheet", sheetName });
  }
}

function sheetsOf(workbook: XmlElement): XmlElement[] {
  const { namespace } = workbook;
  return childrenNamed(workbook, namespace, "sheets").flatMap((list) =>
    childrenNamed(list, namespace, "sheet"),
  );
}

/** The names under which a workbook was last saved, in the order of its sheets. */
export function storedSheetNames(files: OfficeFiles): string[] {
  // A file without a workbook part, such as a document, has no sheets, and that is no error here.
  // bindWorkbook, in contrast, needs the part.
  const workbook = files.get(workbookPart);
  if (!workbook) return [];
  const { root } = parseOfficeXml(workbook, "VBA workbook host");
  return sheetsOf(root).map((sheet) => attribute(sheet, "", "name"));
}

function relationshipsById(files: OfficeFiles): ReadonlyMap<string, XmlElement> {
  // Without a relationships part the map is empty, and the first sheet then fails in worksheetPart
  // for want of its relationship.
  const part = files.get(relationshipsPart(workbookPart));
  const byId = new Map<string, XmlElement>();
  for (const node of part
    ? elements(parseOfficeXml(part, "VBA worksheet relationships").root)
    : []) {
    const id = attribute(node, "", "Id");
    if (!id || byId.has(id)) throw new Error("Ambiguous VBA worksheet relationship.");
    byId.set(id, node);
  }
  return byId;
}

function relationshipId(sheet: XmlElement): string {
  // The sheet's id attribute is looked up in the usual relationships namespace first, and in the
  // strict one only if it is absent there.
  return (
    givenAttribute(sheet, NS.relationship, "id") ?? attribute(sheet, strictRelationships, "id")
  );
}

/** Nothing for sheets of other kinds, such as charts. */
function worksheetPart(
  files: OfficeFiles,
  relationship: XmlElement | undefined,
): Uint8Array | undefined {
  if (!relationship) throw new Error("VBA worksheet relationship is missing.");
  // Comparing only the end accepts the type under different namespace prefixes. A type ending in
  // "/chartsheet" doesn't match, because the slash is part of the comparison.
  if (!attribute(relationship, "", "Type").endsWith("/worksheet")) return undefined;
  if (attribute(relationship, "", "TargetMode") === "External")
    throw new Error("VBA worksheet host must stay inside its Office archive.");
  const part = files.get(relationshipTarget(workbookPart, attribute(relationship, "", "Target")));
  if (!part) throw new Error("VBA worksheet host is missing.");
  return part;
}

/** It stands before the cells, which may be too many to parse them just for this. */
function codeNameOf(part: Uint8Array, namespace: string): string | undefined {
  // Has one entry for each sheetPr, even one without a code name, so that two bare ones still
  // count as ambiguous.
  const properties: (string | undefined)[] = [];
  let isWorksheet = false;
  // Returning true ends the scan. For a worksheet holding sheetPr and then sheetData, depth 0
  // confirms the root, depth 1 stores the code name, and sheetData stops it before the first cell.
  // A wrong root stops it at once.
  findStartTag(part, (tag) => {
    const isOwn = tag.namespace === namespace;
    if (tag.depth === 0) isWorksheet = isOwn && tag.local === "worksheet";
    if (tag.depth === 1 && isOwn && tag.local === "sheetPr")
      properties.push(tag.attribute("codeName"));
    return !isWorksheet || tag.local === "sheetData";
  });
  if (!isWorksheet) throw new Error("Invalid VBA worksheet host.");
  if (properties.length > 1) throw new Error("Ambiguous VBA worksheet properties.");
  return properties[0];
}
