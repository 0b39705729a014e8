// Finds everything in a macro-bearing package that belongs to its macros, by name, by
// type and by relationship. Packages with anything else that runs or proves are refused.

import { fail } from "../../model/fail";
import { contentTypeLookup, contentTypesPart } from "../content-types";
import type { OfficeFiles } from "../office-files";
import { parseOfficeXml } from "../office-xml";
import { relationshipsPart, relationshipTarget } from "../relationships";
import { attribute, elements, type XmlDocument, type XmlElement } from "../xml/xml-tree";
import { readOfficeArchive } from "../zip/read-archive";
import { macroFormats, type MacroFormat } from "./macro-formats";

/**
 * Counts packed bytes and is lower than the general `limits.input` of 32 MiB.
 */
export const largestMacroFile = 10 * 1024 * 1024;

/**
 * The nodes in `relations` come from trees parsed during the inspection, so changing one leaves
 * the bytes in `original` as they were.
 */
export type MacroInspection = {
  original: OfficeFiles;
  format: MacroFormat;
  types: XmlDocument;
  parts: Set<string>; // what belongs to the macros, in order
  relations: { part: string; node: XmlElement }[]; // relationships that point there
  contentType(name: string): string | undefined;
};

/**
 * Serves content types and relationship types alike, so it looks for the words anywhere and in any
 * letter case.
 */
export function isMacroType(type: string): boolean {
  return /vbaProject|vbaData/i.test(type);
}

/** `extension` without its dot. */
export function inspect(bytes: Uint8Array, extension: string): MacroInspection {
  // Stands before the archive is read, so that nothing too large is unpacked.
  if (!(bytes instanceof Uint8Array) || bytes.length > largestMacroFile)
    fail(400, "Choose an Office file up to 10 MiB.");
  const original = readOfficeArchive(bytes, { allowMacros: true });
  // `hasOwn` keeps out inherited names such as "constructor", which a plain lookup would find.
  if (!Object.hasOwn(macroFormats, extension))
    throw new Error("Choose a DOCM, DOTM, XLSM or XLTM file.");
  const format = macroFormats[extension as keyof typeof macroFormats];
  const typesXml = original.get(contentTypesPart);
  if (!typesXml || !original.has(format.mainPart)) throw new Error("Office content is missing.");

  const types = parseOfficeXml(typesXml, "Office content types");
  const entries = elements(types.root);
  // Part names begin with a slash in the content types but not in the archive. The main part needs
  // an entry of its own here; a default for its extension doesn't count.
  const isMain = (entry: XmlElement) =>
    attribute(entry, "", "PartName") === `/${format.mainPart}` &&
    attribute(entry, "", "ContentType") === format.macroType;
  if (!entries.some(isMain)) throw new Error("This file does not match its macro-enabled format.");
  if (
    entries.some((entry) =>
      /activeX|oleObject|digital-signature/i.test(attribute(entry, "", "ContentType")),
    )
  )
    throw new Error(
      "Office packages containing embedded controls, OLE objects or document signatures remain protected.",
    );

  const contentType = contentTypeLookup(types);
  const parts = new Set<string>();
  // Either sign is enough: a macro type under any name, or a file name that begins with vbaProject
  // or vbaData, whatever its type.
  for (const name of original.keys())
    if (isMacroType(contentType(name) ?? "") || /(^|\/)vba(Project|Data)[^/]*$/i.test(name))
      parts.add(name);
  // Also adds to `parts`, so it must run before the relationships of those parts are collected.
  const relations = findMacroRelations(original, parts);
  // Goes through a copy, because a set that grows during its own loop would hand out the added
  // names too.
  for (const part of [...parts])
    if (original.has(relationshipsPart(part))) parts.add(relationshipsPart(part));
  return { original, format, types, parts, relations, contentType };
}

/** Adds the parts that only relationships tell to be macros. */
function findMacroRelations(files: OfficeFiles, parts: Set<string>): MacroInspection["relations"] {
  const relations: MacroInspection["relations"] = [];
  for (const [part, bytes] of files) {
    if (!part.endsWith(".rels")) continue;
    for (const node of elements(parseOfficeXml(bytes, "Office relationships").root)) {
      const type = attribute(node, "", "Type");
      // Tested before other types are skipped, so one such relationship in any .rels part refuses
      // the whole package, even when it has nothing to do with macros.
      if (/(^|\/)(activeXControl|oleObject|attachedTemplate|digital-signature[^/]*)$/i.test(type))
        throw new Error("Embedded controls and attached templates remain protected.");
      if (!isMacroType(type)) continue;
      if (attribute(node, "", "TargetMode") === "External")
        throw new Error("Macro parts must remain within their original archive.");
      // Targets are resolved from the part that owns the relationships, not from the .rels part
      // itself.
      const target = relationshipTarget(ownerOf(part), attribute(node, "", "Target"));
      if (!files.has(target)) throw new Error("A macro part is missing.");
      parts.add(target);
      // Several relationships may point to one part: `parts` holds it once, but each node is kept.
      relations.push({ part, node });
    }
  }
  return relations;
}

/** The part whose relationships these are; "" is the package itself. */
function ownerOf(relationships: string): string {
  // "word/_rels/document.xml.rels" gives "word/document.xml", and "_rels/.rels" gives "".
  return relationships.replace(/(^|\/)_rels\/([^/]*)\.rels$/, "$1$2");
}
