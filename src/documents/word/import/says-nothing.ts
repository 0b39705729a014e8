// Properties that are there and say the same as their absence. Some programs write out
// all that is switched off, for every page, paragraph and table. Without such an entry the
// file would look and work the same, so a save can do without it.

import { NS } from "../../../core/office/office-xml";
import { attribute, elements, type XmlElement } from "../../../core/office/xml/xml-tree";
import { enabled, wordValue } from "./word-values";

export function saysNothing(property: XmlElement): boolean {
  return property.namespace === NS.word && (tests.get(property.local)?.(property) ?? false);
}

type Test = (property: XmlElement) => boolean;

const given = (name: string) => (property: XmlElement) => attribute(property, NS.word, name);
const isOneOf =
  (...values: string[]): Test =>
  (property) =>
    values.includes(wordValue(property));
const isZero: Test = (property) => Number(wordValue(property) || given("w")(property)) === 0;

const widestHalfLine = 5; // twips; a line is half a point wide

const families: [names: string, Test][] = [
  // of pages, paragraphs, tables and text, in this order
  ["bidi formProt titlePg noEndnote rtlGutter", (property) => !enabled(property)],
  ["mirrorIndents topLinePunct suppressOverlap", (property) => !enabled(property)],
  ["bidiVisual cantSplit hidden noWrap tcFitText hideMark", (property) => !enabled(property)],
  [
    "caps smallCaps dstrike outline shadow emboss imprint vanish webHidden rtl cs specVanish",
    (property) => !enabled(property),
  ],
  // These are on unless somebody switches them off.
  ["kinsoku wordWrap overflowPunct autoSpaceDE autoSpaceDN adjustRightInd snapToGrid", enabled],
  // Only numbered lines and styled tables would ask for them, and neither gets this far.
  ["suppressLineNumbers cnfStyle", () => true],
  ["tblCellSpacing spacing position", isZero],
  // LibreOffice moves a table by half the width of its line.
  ["tblInd", (indent) => Math.abs(Number(given("w")(indent))) <= widestHalfLine],
  ["w", isOneOf("100", "100%")],
  ["effect em bdr", isOneOf("none", "nil")],
  ["pBdr", (borders) => elements(borders).every(isOneOf("none", "nil"))],
  ["shd", (shading) => isOneOf("clear", "nil")(shading) && !hasColor(shading)],
  ["textDirection", isOneOf("lrTb")],
  ["textAlignment", isOneOf("auto")],
  ["vAlign", isOneOf("top")],
  ["jc", isOneOf("left", "start")],
  ["footnotePr", (notes) => areUsual(notes, { pos: "pageBottom", numFmt: "decimal" })],
  ["endnotePr", (notes) => areUsual(notes, { pos: "docEnd", numFmt: "lowerRoman" })],
];
const tests = new Map(families.flatMap(([names, test]) => names.split(" ").map((n) => [n, test])));

const hasColor = (shading: XmlElement) =>
  !["", "auto"].includes(given("fill")(shading)) || given("themeFill")(shading) !== "";

/** Notes that begin anew in each section go on to the end of a file that has only one. */
function areUsual(notes: XmlElement, { pos, numFmt }: { pos: string; numFmt: string }): boolean {
  const usual: Record<string, string[]> = {
    pos: [pos, "sectEnd"],
    numFmt: [numFmt],
    numStart: ["1"],
    numRestart: ["continuous", "eachSect"],
  };
  return elements(notes).every((part) => usual[part.local]?.includes(wordValue(part)));
}
