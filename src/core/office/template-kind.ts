// Switches a package between an ordinary file and a template. The two differ in the
// content type of their main part alone.

import { contentTypesPart } from "./content-types";
import type { OfficeKind } from "./office-files";
import { parseOfficeXml } from "./office-xml";
import { assertPassiveOfficeArchive } from "./passive-archive";
import { handOver, validateOfficeArchive } from "./read-archive";
import { documentStatePart, findState, rebindState, workbookStatePart } from "./state-part";
import { writeOfficeArchive } from "./write-archive";
import { packXml } from "./write-xml";
import { attribute, elements, setAttribute } from "./xml-tree";

const prefix = "application/vnd.openxmlformats-officedocument.";

const kinds = {
  document: {
    mainPart: "/word/document.xml",
    normal: `${prefix}wordprocessingml.document.main+xml`,
    template: `${prefix}wordprocessingml.template.main+xml`,
  },
  workbook: {
    mainPart: "/xl/workbook.xml",
    normal: `${prefix}spreadsheetml.sheet.main+xml`,
    template: `${prefix}spreadsheetml.template.main+xml`,
  },
};

export function officeTemplateKind(
  bytes: Uint8Array,
  kind: OfficeKind,
  asTemplate: boolean,
): Uint8Array {
  if (!Object.hasOwn(kinds, kind)) throw new Error("Choose a document or spreadsheet template.");
  const { mainPart, normal, template } = kinds[kind];
  const files = assertPassiveOfficeArchive(validateOfficeArchive(bytes));
  const types = parseOfficeXml(files.get(contentTypesPart), "Office content types");
  const [main, ...others] = elements(types.root).filter(
    (entry) => entry.local === "Override" && attribute(entry, "", "PartName") === mainPart,
  );
  if (
    !main ||
    others.length > 0 ||
    ![normal, template].includes(attribute(main, "", "ContentType"))
  )
    throw new Error("This is not a supported passive Office template.");

  const states = [documentStatePart, workbookStatePart].map((part) => findState(files, part));
  setAttribute(main, "", "ContentType", asTemplate ? template : normal);
  files.set(contentTypesPart, packXml(types));
  for (const state of states) rebindState(files, state);
  const switched = writeOfficeArchive(files);
  handOver(switched, files);
  return switched;
}
