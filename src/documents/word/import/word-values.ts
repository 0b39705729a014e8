// Values as Word files write them.

import { NS } from "../../../core/office/office-xml";
import {
  attribute,
  child,
  declarations,
  givenAttribute,
  textContent,
  xmlNamespace,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";

/**
 * What a file holds that the model can't: short phrases in the order of their
 * finding, each once. A file with any of them opens read-only.
 */
export type ImportIssues = Set<string>;

/** The `w:val` of an element. A missing element or attribute reads as empty text. */
export function wordValue(element: XmlElement | undefined): string {
  return attribute(element, NS.word, "val");
}

/** Whether an element has no other attributes than these, all of one namespace. */
export function hasOnly(
  element: XmlElement,
  names: readonly string[],
  of: string = NS.word,
): boolean {
  return element.attributes.every(
    ({ namespace, local }) =>
      namespace === declarations || (namespace === of && names.includes(local)),
  );
}

/** The `w:val` of the first child of that name. */
export function childValue(parent: XmlElement | undefined, local: string): string {
  return wordValue(child(parent, NS.word, local));
}

/** What a `t` shows. */
export function shownText(element: XmlElement): string {
  return shownLetters(textContent(element), () => keepsBlanks(element));
}

/**
 * Line feeds are blanks: real line breaks are elements. Blanks at the ends only indent the
 * markup, unless it says that they are to be kept.
 */
export function shownLetters(text: string, keepsBlanks: () => boolean): string {
  const isWithinLetters = !/^[ \t\r\n]|[ \t\r\n]$/.test(text);
  const shown =
    isWithinLetters || keepsBlanks() ? text : text.replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, "");
  return shown.replace(/[\r\n]/g, " ");
}

/** What an element says of its blanks holds for those in it. */
function keepsBlanks(element: XmlElement | undefined): boolean {
  if (!element) return false;
  const space = givenAttribute(element, xmlNamespace, "space");
  return space === undefined ? keepsBlanks(element.parent) : space === "preserve";
}

const switchedOn = new Set(["1", "true", "on"]);
const switchedOff = new Set(["0", "false", "off"]);

/** Nothing for a text that is neither on nor off. */
export function onOff(text: string): boolean | undefined {
  if (switchedOn.has(text)) return true;
  return switchedOff.has(text) ? false : undefined;
}

/** An id is a whole number without leading zeros. */
export function isDecimalId(text: string): boolean {
  return /^(?:0|[1-9]\d*)$/.test(text) && Number(text) <= Number.MAX_SAFE_INTEGER;
}

export function isWithin(value: number, least: number, most: number): boolean {
  return Number.isInteger(value) && value >= least && value <= most;
}

const off = new Set(["0", "false", "off", "none"]);

/** Whether a property that is either on or off is on. Its mere presence switches it on. */
export function enabled(element: XmlElement | undefined): boolean {
  return element !== undefined && !off.has(wordValue(element));
}

/** From a twentieth of a point, the unit of most lengths in Word files. */
export function points(twips: string): number {
  return Number(twips) / 20;
}
