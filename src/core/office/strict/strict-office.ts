// Translates whole packages, so that nothing else ever meets Strict Open XML. Parts
// under "customXml" belong to others and stay byte for byte; our own state part there
// is made to fit again, and so the exact model survives both ways.

import { assertWithinLimits } from "../limits";
import type { OfficeFiles, OfficeKind, OfficePackage } from "../office-files";
import { officeKinds } from "../office-kinds";
import { assertPassiveOfficeArchive } from "../passive-archive";
import { findState, rebindState, type StatePart } from "../state-part";
import { withUsualNames } from "../usual-names";
import { parseLargeXml } from "../xml/bounded-xml";
import { rootName } from "../xml/root-name";
import { packXml } from "../xml/write-xml";
import { setAttribute } from "../xml/xml-tree";
import { validateOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { normalizeDateCells } from "./date-cells";
import { translate } from "./translate";
import { namespace } from "./vocabulary";

const largestOutput = 10 * 1024 * 1024;

/** The exact model of an own package that nobody has changed. */
export function zezavavState(files: OfficeFiles, kind: OfficeKind): StatePart | undefined {
  return findState(files, kindOf(kind).statePart);
}

/**
 * Gives an ordinary package for a Strict one, and for one whose parts have unusual names.
 * Any other comes back as it was.
 */
export function normalizeStrictOffice(
  bytes: Uint8Array,
  kind: OfficeKind,
  parts?: OfficeFiles,
): OfficePackage & { strict: boolean } {
  const { mainPart, namespace: main } = kindOf(kind);
  const original = assertPassiveOfficeArchive(parts ?? validateOfficeArchive(bytes));
  const files = kind === "document" ? withUsualNames(original) : original;
  const content = files.get(mainPart);
  if (!content) throw new Error("Required Office main part is missing.");
  if (rootName(content)?.namespace !== namespace(main, true)) {
    const ordinary = files === original ? bytes : writeOfficeArchive(files);
    return { bytes: ordinary, files, strict: false };
  }
  const state = zezavavState(files, kind);
  translateParts(files, false);
  if (kind === "workbook") normalizeDateCells(files);
  rebindState(files, state);
  assertWithinLimits(files);
  return { bytes: writeOfficeArchive(files), files, strict: true };
}

/** Makes a Strict copy of a package that our own writers have just made. */
export function createStrictOffice(bytes: Uint8Array, kind: OfficeKind): Uint8Array {
  const { mainPart, namespace: main } = kindOf(kind);
  const files = assertPassiveOfficeArchive(validateOfficeArchive(bytes));
  const state = zezavavState(files, kind);
  const model = state?.value.model as { kind?: unknown } | null | undefined;
  if (!state || state.value.preserveArchive === true || model?.kind !== kind)
    throw new Error("Strict export requires a freshly generated Tamwick copy.");
  const content = files.get(mainPart);
  if (!content || rootName(content)?.namespace !== main)
    throw new Error("Strict export requires standard Open XML.");

  translateParts(files, true);
  markAsStrict(files, kind);
  rebindState(files, state);
  assertWithinLimits(files);
  const translated = writeOfficeArchive(files);
  if (translated.length > largestOutput) throw new Error("Strict output exceeds 10 MiB.");
  return translated;
}

function kindOf(kind: OfficeKind) {
  if (kind !== "document" && kind !== "workbook")
    throw new Error("Unsupported Strict Office kind.");
  return officeKinds[kind];
}

function translateParts(files: OfficeFiles, toStrict: boolean) {
  for (const [name, bytes] of files) {
    if (name.startsWith("customXml/") || !/\.(xml|rels)$/i.test(name)) continue;
    const document = parseLargeXml(bytes, "Office XML");
    files.set(name, packXml(translate(document, /\.rels$/i.test(name), toStrict)));
  }
}

function markAsStrict(files: OfficeFiles, kind: OfficeKind) {
  const { mainPart, namespace: main } = officeKinds[kind];
  const document = parseLargeXml(files.get(mainPart), "Office XML");
  if (kind === "document")
    setAttribute(document.root, namespace(main, true), "w:conformance", "strict");
  else setAttribute(document.root, "", "conformance", "strict");
  files.set(mainPart, packXml(document));
}
