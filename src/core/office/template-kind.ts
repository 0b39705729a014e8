// Switches a package between an ordinary file and a template. The two differ in the
// content type of their main part alone.

import { contentTypesPart } from "./content-types";
import type { OfficeFiles, OfficeKind, OfficePackage } from "./office-files";
import { officeKinds, stateParts } from "./office-kinds";
import { parseOfficeXml } from "./office-xml";
import { assertPassiveOfficeArchive } from "./passive-archive";
import { findState, rebindState } from "./state-part";
import { packXml } from "./xml/write-xml";
import { attribute, elements, setAttribute } from "./xml/xml-tree";
import { validateOfficeArchive } from "./zip/read-archive";
import { writeOfficeArchive } from "./zip/write-archive";

/**
 * When `parts` is given it is used in place of `bytes`, which are then not read at all. The result
 * holds the same files twice, packed and as a map.
 */
export function officeTemplateKind(
  bytes: Uint8Array,
  kind: OfficeKind,
  asTemplate: boolean,
  parts?: OfficeFiles,
): OfficePackage {
  // An own-property check also turns away inherited names such as "toString", which a plain lookup
  // would find.
  if (!Object.hasOwn(officeKinds, kind))
    throw new Error("Choose a document or spreadsheet template.");
  const { mainPart, type, templateType } = officeKinds[kind];
  const files = assertPassiveOfficeArchive(parts ?? validateOfficeArchive(bytes));
  const types = parseOfficeXml(files.get(contentTypesPart), "Office content types");
  // Content types name parts with a leading slash, which `mainPart` lacks. Either current type is
  // accepted, so asking for the kind a package already has succeeds.
  const [main, ...others] = elements(types.root).filter(
    (entry) => entry.local === "Override" && attribute(entry, "", "PartName") === `/${mainPart}`,
  );
  if (
    !main ||
    others.length > 0 ||
    ![type, templateType].includes(attribute(main, "", "ContentType"))
  )
    throw new Error("This is not a supported passive Office template.");

  // States are looked up while the content types are still as read, and rebound only once the
  // changed part is in `files`. Keep this order, since a state belongs to particular package
  // contents.
  const states = stateParts.map((part) => findState(files, part));
  setAttribute(main, "", "ContentType", asTemplate ? templateType : type);
  files.set(contentTypesPart, packXml(types));
  for (const state of states) rebindState(files, state);
  return { bytes: writeOfficeArchive(files), files };
}
