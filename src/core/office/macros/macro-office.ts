// Files with macros are edited like any other: their macro parts are taken out when
// they open and put back, byte for byte, when they are saved. Nothing here runs them.

import { contentTypesPart } from "../content-types";
import { assertWithinLimits } from "../limits";
import type { OfficeFiles, OfficeKind, OfficePackage } from "../office-files";
import { stateParts } from "../office-kinds";
import { NS, parseOfficeXml } from "../office-xml";
import { assertPassiveOfficeArchive } from "../passive-archive";
import { addRelationships } from "../relationships";
import { readState, rebindState } from "../state-part";
import { packXml } from "../xml/write-xml";
import {
  append,
  attribute,
  copyNode,
  createElement,
  elements,
  removeNode,
  setAttribute,
  type XmlDocument,
  type XmlElement,
} from "../xml/xml-tree";
import { validateOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { inspect, isMacroType, largestMacroFile, type MacroInspection } from "./inspect";
import { macroFormats, type MacroFormat } from "./macro-formats";
import { addStamp, findStamp, stamp } from "./preservation-stamp";

export { macroOfficeExtensions } from "./macro-formats";

export type PassiveOfficeCopy = OfficePackage & {
  kind: OfficeKind;
  template: boolean; // whether the source was one; the copy never is
  extension: ".docm" | ".xlsm"; // under which it will be saved
  macrosRetained: true;
  macrosExecuted: false;
};

/** Takes the macros out. `extension` without its dot. */
export function normalizeMacroOffice(bytes: Uint8Array, extension: string): PassiveOfficeCopy {
  const inspection = inspect(bytes, extension);
  const { original, format, parts } = inspection;
  const files = new Map(original);
  for (const part of [...parts, stamp]) files.delete(part);
  files.set(contentTypesPart, packXml(passiveTypes(inspection)));
  for (const part of relationshipsParts(inspection))
    if (files.has(part)) files.set(part, packXml(withoutMacroRelations(files.get(part)!)));

  // The models' own digests are about the passive package, so they never fit the one
  // with macros. The stamp tells whether they may be made to fit again.
  if (findStamp(original))
    for (const part of stateParts) {
      const value = readState(files, part);
      if (value) rebindState(files, { part, value });
    }

  const passive = writeOfficeArchive(files);
  return {
    bytes: passive,
    files: assertPassiveOfficeArchive(validateOfficeArchive(passive)),
    kind: format.kind,
    template: format.template,
    extension: format.kind === "document" ? ".docm" : ".xlsm",
    macrosRetained: true,
    macrosExecuted: false,
  };
}

function passiveTypes({ types, format, parts }: MacroInspection): XmlDocument {
  for (const entry of elements(types.root)) {
    const part = attribute(entry, "", "PartName").replace(/^\//, "");
    if (part === format.mainPart) setAttribute(entry, "", "ContentType", format.passiveType);
    else if (
      isMacroType(attribute(entry, "", "ContentType")) ||
      (part !== "" && parts.has(part)) ||
      part === stamp
    )
      removeNode(entry);
  }
  return types;
}

/** The relationships parts that point to macros, each once. */
function relationshipsParts({ relations }: MacroInspection): string[] {
  return [...new Set(relations.map(({ part }) => part))];
}

function withoutMacroRelations(bytes: Uint8Array): XmlDocument {
  const document = parseOfficeXml(bytes, "Office relationships");
  for (const node of elements(document.root))
    if (isMacroType(attribute(node, "", "Type"))) removeNode(node);
  return document;
}

/**
 * Puts the macros of `originalBytes` into a package that our writers made from the
 * edited model. `extension`, without its dot, is that of the original.
 */
export function restoreMacroOffice(
  passiveBytes: Uint8Array,
  originalBytes: Uint8Array,
  extension: string,
  { asTemplate = false }: { asTemplate?: boolean } = {},
): Uint8Array {
  const source = inspect(originalBytes, extension);
  const files = assertPassiveOfficeArchive(validateOfficeArchive(passiveBytes));
  const types = parseOfficeXml(files.get(contentTypesPart), "Office content types");
  const format = outputFormat(source.format.kind, asTemplate);
  for (const entry of elements(types.root))
    if (attribute(entry, "", "PartName") === `/${format.mainPart}`)
      setAttribute(entry, "", "ContentType", format.macroType);

  for (const part of source.parts) {
    if (files.has(part))
      throw new Error("A preserved macro part conflicts with generated content.");
    files.set(part, source.original.get(part)!);
    if (!part.endsWith(".rels")) append(types.root, overrideFor(part, source, types.root));
  }
  for (const part of relationshipsParts(source))
    if (!source.parts.has(part)) files.set(part, packXml(withMacroRelations(files, part, source)));
  files.set(contentTypesPart, packXml(types));
  addStamp(files);

  assertWithinLimits(files);
  const bytes = writeOfficeArchive(files);
  if (bytes.length > largestMacroFile) throw new Error("Saved Office file exceeds 10 MiB.");
  return bytes;
}

function outputFormat(kind: OfficeKind, asTemplate: boolean): MacroFormat {
  if (kind === "document") return asTemplate ? macroFormats.dotm : macroFormats.docm;
  return asTemplate ? macroFormats.xltm : macroFormats.xlsm;
}

function overrideFor(part: string, source: MacroInspection, types: XmlElement): XmlElement {
  const type = source.contentType(part);
  if (!type) throw new Error("Macro content type is missing.");
  return createElement(types.namespace, "Override", { PartName: `/${part}`, ContentType: type });
}

function withMacroRelations(
  files: OfficeFiles,
  part: string,
  { relations }: MacroInspection,
): XmlDocument {
  const bytes = files.get(part);
  const document = bytes
    ? parseOfficeXml(bytes, "Office relationships")
    : parseOfficeXml(`<Relationships xmlns="${NS.package}"/>`);
  const own = relations.filter((relation) => relation.part === part);
  addRelationships(
    document.root,
    own.map(({ node }) => copyNode(node)),
  );
  return document;
}
