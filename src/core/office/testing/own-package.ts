// Small packages as our own writers make them: with a state part that fits.

import { archiveDigest } from "../archive-digest";
import type { OfficeFiles } from "../office-files";
import { NS } from "../office-xml";
import { documentStatePart, stateText, workbookStatePart } from "../state-part";
import { writeOfficeArchive } from "../zip/write-archive";
import { contentTypes, packageOf, relationships } from "./package-of";

const prefix = "application/vnd.openxmlformats-officedocument.";
/**
 * Exported so that tests can look for it in a written package or build content types around it.
 */
export const documentType = `${prefix}wordprocessingml.document.main+xml`;
const workbookType = `${prefix}spreadsheetml.sheet.main+xml`;

/**
 * `body` goes in as raw XML with the prefix `w`. `parts` is spread last, so a part of the same
 * name replaces the default; that is how a test supplies its own content types.
 */
export function wordFiles(body = "<w:p/>", parts: Record<string, string> = {}): OfficeFiles {
  return packageOf({
    "[Content_Types].xml": contentTypes({ "word/document.xml": documentType }),
    "_rels/.rels": relationships({ rId1: ["officeDocument", "word/document.xml"] }),
    "word/document.xml": `<w:document xmlns:w="${NS.word}"><w:body>${body}</w:body></w:document>`,
    ...parts,
  });
}

/** Sheets are the content of their `worksheet` elements, named "Sheet1" and so on. */
export function workbookFiles(sheets: string[], parts: Record<string, string> = {}): OfficeFiles {
  // One number, counted from 1, ties a sheet together: the second is "Sheet2" with `sheetId` 2,
  // relationship `rId2` and part `sheet2.xml`. An empty list gives a workbook without sheets.
  const numbered = sheets.map((content, index) => ({ content, n: index + 1 }));
  const list = numbered.map(({ n }) => `<sheet name="Sheet${n}" sheetId="${n}" r:id="rId${n}"/>`);
  // The empty `workbookProtection` carries no lock, so such a workbook must still open; a test
  // adds the lock to it. The worksheets have no override of their own and fall under the default
  // for "xml".
  return packageOf({
    "[Content_Types].xml": contentTypes({ "xl/workbook.xml": workbookType }),
    "xl/workbook.xml":
      `<workbook xmlns="${NS.sheet}" xmlns:r="${NS.relationship}"><workbookProtection/>` +
      `<sheets>${list.join("")}</sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relationships(
      Object.fromEntries(
        numbered.map(({ n }) => [`rId${n}`, ["worksheet", `worksheets/sheet${n}.xml`]]),
      ),
    ),
    ...Object.fromEntries(
      numbered.map(({ n, content }) => [
        `xl/worksheets/sheet${n}.xml`,
        `<worksheet xmlns="${NS.sheet}">${content}</worksheet>`,
      ]),
    ),
    ...parts,
  });
}

/** Adds the exact model, and packs everything. */
export function ownPackage(
  files: OfficeFiles,
  kind: "document" | "workbook",
  record: object = {},
): Uint8Array {
  const part = kind === "document" ? documentStatePart : workbookStatePart;
  // The digest is taken before the state part exists, since a state cannot contain a digest of
  // itself.
  const digest = archiveDigest(files, part);
  // `record` comes last and may replace the version, the digest or the model, for a state that
  // does not fit.
  const text = stateText({ version: 1, digest, model: { kind }, ...record });
  // Packs a copy of the map, so the caller's files do not gain the state part.
  return writeOfficeArchive(new Map(files).set(part, Buffer.from(`<zezavav>${text}</zezavav>`)));
}
