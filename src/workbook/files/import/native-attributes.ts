// Reads the attributes of markup that we take over only if we know all of it.

import { givenAttribute, type XmlElement } from "../../../core/office/xml-tree";

/** Namespace declarations and attributes of other programs count as unknown. */
export function hasOnlyAttributes(node: XmlElement, names: readonly string[]): boolean {
  return node.attributes.every(({ namespace, local }) => namespace === "" && names.includes(local));
}

/** Anything but the four usual spellings fails with the sentence. */
export function booleanAttribute(
  node: XmlElement,
  name: string,
  usual: boolean,
  sentence: string,
): boolean {
  const value = givenAttribute(node, "", name) ?? String(usual);
  if (value === "1" || value === "true") return true;
  if (value === "0" || value === "false") return false;
  throw new Error(sentence);
}
