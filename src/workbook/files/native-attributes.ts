// Reads the attributes of foreign markup.

import { attribute, givenAttribute, type XmlElement } from "../../core/office/xml/xml-tree";

/** Whether a yes-or-no attribute says yes. A missing one does not. */
export function isOn(node: XmlElement | undefined, name: string): boolean {
  const value = attribute(node, "", name);
  return value === "1" || value === "true";
}

/** Whether it says no, for those that mean yes when they are missing. */
export function isOff(node: XmlElement | undefined, name: string): boolean {
  const value = attribute(node, "", name);
  return value === "0" || value === "false";
}

/** Whether it is missing or has one of the four usual spellings. */
export function isYesOrNo(node: XmlElement | undefined, name: string): boolean {
  return givenAttribute(node, "", name) === undefined || isOn(node, name) || isOff(node, name);
}

/** For markup that we take over only if we know all of it: any other spelling fails with the sentence. */
export function booleanAttribute(
  node: XmlElement,
  name: string,
  usual: boolean,
  sentence: string,
): boolean {
  if (!isYesOrNo(node, name)) throw new Error(sentence);
  return usual ? !isOff(node, name) : isOn(node, name);
}

/**
 * Namespace declarations and attributes of other programs count as unknown, but for those of
 * a namespace that says nothing.
 */
export function hasOnlyAttributes(
  node: XmlElement,
  names: readonly string[],
  { besides }: { besides?: string } = {},
): boolean {
  return node.attributes.every(({ namespace, local }) =>
    namespace === "" ? names.includes(local) : namespace === besides,
  );
}
