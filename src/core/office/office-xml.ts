// What every reader and writer of Office parts shares: the namespaces, parsing
// within the budget for Office parts, and a child that is there after asking.

import { parseBoundedXml } from "./xml/bounded-xml";
import type { XmlInput } from "./xml/decode-xml-text";
import {
  child,
  createElement,
  insertBefore,
  setAttribute,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from "./xml/xml-tree";

export const NS = {
  word: "http://schemas.openxmlformats.org/wordprocessingml/2006/main",
  sheet: "http://schemas.openxmlformats.org/spreadsheetml/2006/main",
  relationship: "http://schemas.openxmlformats.org/officeDocument/2006/relationships",
  package: "http://schemas.openxmlformats.org/package/2006/relationships",
} as const;

export const contentTypesNamespace = "http://schemas.openxmlformats.org/package/2006/content-types";

/** Parses one part. The label names it in refusals, with " XML" after it. */
export function parseOfficeXml(bytes: XmlInput, label = "Office XML"): XmlDocument {
  return parseBoundedXml(bytes, { label: xmlLabel(label), maxNodes: 200_000 });
}

function xmlLabel(label: string): string {
  return label.endsWith("XML") ? label : `${label} XML`;
}

/** The first child of that name, created before `before` (or last) when there is none. */
export function setChild(
  parent: XmlElement,
  namespace: string,
  name: string,
  attributes: Record<string, string | number> = {},
  before: XmlNode | null = null,
): XmlElement {
  let found = child(parent, namespace, name);
  if (!found) {
    found = createElement(namespace, name);
    insertBefore(parent, found, before);
  }
  for (const [key, value] of Object.entries(attributes)) setAttribute(found, "", key, value);
  return found;
}
