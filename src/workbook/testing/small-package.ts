// Makes small XLSX packages by hand, so that a test shows exactly the markup it is
// about. What a test doesn't give is the least that Office programs accept.

import { writeOfficeArchive } from "../../core/office/zip/write-archive";

export type SmallPackage = {
  /** Worksheets by name, each as the markup inside its root element. */
  sheets?: Record<string, string>;
  /** What follows `sheets` in the workbook part, such as `<definedNames>…`. */
  afterSheets?: string;
  /** What stands before `sheets`, such as `<workbookPr date1904="1"/>`. */
  beforeSheets?: string;
  /** The markup inside the root element of the styles part. */
  styles?: string;
  /** One entry each, as the markup inside its `si` element. */
  sharedStrings?: string[];
  /** Whole parts by name. They replace those made here; an empty text leaves one out. */
  parts?: Record<string, string>;
  /** Content types of the parts given, by part name. */
  contentTypes?: Record<string, string>;
};

const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
const spreadsheet = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";
const relationship = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const packageNamespace = "http://schemas.openxmlformats.org/package/2006";
const office = "application/vnd.openxmlformats-officedocument.spreadsheetml";

const oneStyle =
  '<fonts count="1"><font><sz val="11"/><name val="Arial"/></font></fonts>' +
  '<fills count="2"><fill><patternFill patternType="none"/></fill>' +
  '<fill><patternFill patternType="gray125"/></fill></fills>' +
  '<borders count="1"><border/></borders>' +
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
  '<cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs>';

/** The file as a program would hand it over. */
export function smallPackage(content: SmallPackage = {}): Uint8Array {
  return writeOfficeArchive(smallPackageParts(content), { mtime: new Date(2024, 0, 1) });
}

/** Part names with their bytes, in the order of the file. */
export function smallPackageParts(content: SmallPackage = {}): Map<string, Uint8Array> {
  const texts = { ...usualParts(content), ...content.parts };
  const encoder = new TextEncoder();
  return new Map(
    Object.entries(texts)
      .filter(([, text]) => text !== "")
      .map(([name, text]) => [name, encoder.encode(text)]),
  );
}

function usualParts({
  sheets = { Sheet1: "<sheetData/>" },
  beforeSheets = "",
  afterSheets = "",
  styles = oneStyle,
  sharedStrings,
  contentTypes = {},
}: SmallPackage): Record<string, string> {
  const names = Object.keys(sheets);
  const worksheets = Object.values(sheets).map((content, at) => [
    `xl/worksheets/sheet${at + 1}.xml`,
    root("worksheet", content),
  ]);
  const strings = sharedStrings?.map((content) => `<si>${content}</si>`).join("");
  const targets = [
    ...names.map((_, at) => ["worksheet", `worksheets/sheet${at + 1}.xml`]),
    ["styles", "styles.xml"],
    ...(sharedStrings ? [["sharedStrings", "sharedStrings.xml"]] : []),
  ] as [string, string][];
  const types: Record<string, string> = {
    "xl/workbook.xml": `${office}.sheet.main+xml`,
    ...Object.fromEntries(targets.map(([type, at]) => [`xl/${at}`, `${office}.${type}+xml`])),
    ...contentTypes,
  };
  const entries = names.map(
    (name, at) => `<sheet name="${escaped(name)}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`,
  );
  return {
    "[Content_Types].xml": contentTypesPart(types),
    "_rels/.rels": relationships([["officeDocument", "xl/workbook.xml"]]),
    "xl/workbook.xml": root(
      "workbook",
      `${beforeSheets}<sheets>${entries.join("")}</sheets>${afterSheets}`,
    ),
    "xl/_rels/workbook.xml.rels": relationships(targets),
    ...Object.fromEntries(worksheets),
    "xl/styles.xml": root("styleSheet", styles),
    ...(sharedStrings ? { "xl/sharedStrings.xml": root("sst", strings!) } : {}),
  };
}

function root(name: string, content: string): string {
  return `${declaration}<${name} xmlns="${spreadsheet}" xmlns:r="${relationship}">${content}</${name}>`;
}

function contentTypesPart(types: Record<string, string>): string {
  const overrides = Object.entries(types).map(
    ([name, type]) => `<Override PartName="/${name}" ContentType="${type}"/>`,
  );
  return (
    `${declaration}<Types xmlns="${packageNamespace}/content-types">` +
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
    `<Default Extension="xml" ContentType="application/xml"/>${overrides.join("")}</Types>`
  );
}

/** A relationships part. The ids are rId1, rId2 and so on. */
export function relationships(targets: [type: string, target: string][]): string {
  const entries = targets.map(
    ([type, target], at) =>
      `<Relationship Id="rId${at + 1}" Type="${relationship}/${type}" Target="${target}"/>`,
  );
  return `${declaration}<Relationships xmlns="${packageNamespace}/relationships">${entries.join("")}</Relationships>`;
}

function escaped(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}
