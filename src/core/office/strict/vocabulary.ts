// The two vocabularies of Office Open XML: "Strict" and "Transitional", the one that
// everything here reads and writes. They differ in the names of namespaces and in some
// values; the tables are read in both directions.

const strictRoot = "http://purl.oclc.org/ooxml/";
export const transitionalRoot = "http://schemas.openxmlformats.org/";

/** Namespaces after their root, Strict before Transitional. */
const namespaces: [strict: string, transitional: string][] = [
  ["wordprocessingml/main", "wordprocessingml/2006/main"],
  ["spreadsheetml/main", "spreadsheetml/2006/main"],
  ["schemaLibrary/main", "schemaLibrary/2006/main"],
  ["officeDocument/relationships", "officeDocument/2006/relationships"],
  ["officeDocument/extendedProperties", "officeDocument/2006/extended-properties"],
  ["officeDocument/customProperties", "officeDocument/2006/custom-properties"],
  ["officeDocument/docPropsVTypes", "officeDocument/2006/docPropsVTypes"],
  ["officeDocument/math", "officeDocument/2006/math"],
  ["officeDocument/bibliography", "officeDocument/2006/bibliography"],
  ["officeDocument/customXml", "officeDocument/2006/customXml"],
  ["officeDocument/characteristics", "officeDocument/2006/characteristics"],
  ["drawingml/main", "drawingml/2006/main"],
  ["drawingml/chart", "drawingml/2006/chart"],
  ["drawingml/chartDrawing", "drawingml/2006/chartDrawing"],
  ["drawingml/diagram", "drawingml/2006/diagram"],
  ["drawingml/picture", "drawingml/2006/picture"],
  ["drawingml/spreadsheetDrawing", "drawingml/2006/spreadsheetDrawing"],
  ["drawingml/wordprocessingDrawing", "drawingml/2006/wordprocessingDrawing"],
  ["drawingml/lockedCanvas", "drawingml/2006/lockedCanvas"],
];

/** Sides of paragraphs and cells, Transitional before Strict. */
const sides: [string, string][] = [
  ["left", "start"],
  ["right", "end"],
];

/** Text directions, Transitional before Strict. */
const directions: [string, string][] = [
  ["tbRl", "tb"],
  ["rlTb", "rl"],
  ["lrTb", "lr"],
  ["tbRlV", "tbV"],
  ["rlTbV", "rlV"],
  ["lrTbV", "lrV"],
];

function translator(pairs: [string, string][]): (value: string, backwards: boolean) => string {
  const forth = new Map(pairs);
  const back = new Map(pairs.map(([from, to]) => [to, from]));
  return (value, backwards) => (backwards ? back : forth).get(value) ?? value;
}

const toTransitional = translator(
  namespaces.map(([strict, transitional]) => [
    strictRoot + strict,
    transitionalRoot + transitional,
  ]),
);
const toStrictSide = translator(sides);
const toStrictDirection = translator(directions);

/** The other vocabulary's name of a namespace. Namespaces that both share stay. */
export function namespace(uri: string, toStrict = false): string {
  return toTransitional(uri, toStrict);
}

const strictRelationships = `${strictRoot}officeDocument/relationships/`;
const transitionalRelationships = `${transitionalRoot}officeDocument/2006/relationships/`;

/** The other vocabulary's name of a relationship type. */
export function relationship(uri: string, toStrict = false): string {
  const [from, to] = toStrict
    ? [transitionalRelationships, strictRelationships]
    : [strictRelationships, transitionalRelationships];
  return uri.startsWith(from) ? to + uri.slice(from.length) : uri;
}

export function side(name: string, toStrict: boolean): string {
  return toStrictSide(name, !toStrict);
}

export function direction(value: string, toStrict: boolean): string {
  return toStrictDirection(value, !toStrict);
}
