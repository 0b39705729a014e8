// Translates elements between Word 2003 XML and the markup of later Word packages. Only
// what means the same in both passes; anything else ends the conversion and is named.

import { NS } from "../../../core/office/office-xml";
import {
  append,
  attribute,
  child,
  createElement,
  createText,
  declarations,
  setAttribute,
  xmlNamespace,
  type XmlAttribute,
  type XmlElement,
  type XmlNode,
} from "../../../core/office/xml/xml-tree";
import {
  attributeNames,
  elementNames,
  knownElements,
  styleMetadata,
  switches,
  unmeasured,
  word2003,
} from "./vocabulary";

type Translation = {
  to2003: boolean; // otherwise from there
  dropStyleMetadata?: boolean;
};

const deepestElement = 64;

/** A heading of a numbered style says by this that it is no item of the list. */
export function isNoList(element: XmlElement): boolean {
  const list = element.local === "listPr" ? child(element, word2003, "ilfo") : undefined;
  return attribute(list, word2003, "val") === "0";
}

/** A new node, or nothing for one that says nothing in the other vocabulary. */
export function translate(node: XmlNode, translation: Translation, depth = 0): XmlNode | undefined {
  if (depth > deepestElement) throw new Error("Word XML structure exceeds its safe limit.");
  if (node.kind === "text" || node.kind === "cdata") return createText(node.text);
  return node.kind === "element" ? translateElement(node, translation, depth) : undefined;
}

export function translateElement(
  element: XmlElement,
  translation: Translation,
  depth = 0,
): XmlElement | undefined {
  const { to2003, dropStyleMetadata } = translation;
  const [source, target] = to2003 ? [NS.word, word2003] : [word2003, NS.word];
  if (element.namespace !== source)
    throw new Error("Unsupported Word XML namespace in document content.");
  if (isNoList(element)) return undefined;
  const { local } = element;
  const name = to2003 ? local : (elementNames.from2003.get(local) ?? local);
  if (to2003 && (name === "bookmarkStart" || name === "bookmarkEnd")) return undefined;
  if (dropStyleMetadata && styleMetadata.has(name)) return undefined;
  if (!knownElements.has(name)) throw new Error(`Unsupported Word XML formatting: ${name}`);

  const targetName = to2003 ? (elementNames.to2003.get(name) ?? name) : name;
  const translated = createElement(target, `w:${targetName}`);
  for (const attribute of element.attributes)
    if (attribute.namespace === xmlNamespace && attribute.local === "space")
      translated.attributes.push({ ...attribute });
    else if (attribute.namespace !== declarations)
      translateAttribute(translated, name, attribute, { source, target, to2003 });
  for (const child of element.children) {
    const inner = translate(child, translation, depth + 1);
    if (inner) append(translated, inner);
  }
  return translated;
}

function translateAttribute(
  translated: XmlElement,
  element: string,
  { namespace, local, value }: XmlAttribute,
  { source, target, to2003 }: { source: string; target: string; to2003: boolean },
): void {
  if (namespace === xmlNamespace) throw new Error("Unsupported Word XML inherited attribute.");
  if (namespace !== source) throw new Error("Unsupported Word XML attribute namespace.");
  const name = to2003 ? local : (attributeNames.from2003.get(local) ?? local);
  if (!to2003 && unmeasured.has(name) && !["0", "false", "off"].includes(value))
    throw new Error(
      "Unsupported Word XML character-based indentation or automatic spacing. The original is unchanged.",
    );
  const targetName = to2003 ? (attributeNames.to2003.get(name) ?? name) : name;
  setAttribute(translated, target, `w:${targetName}`, translateValue(element, name, value, to2003));
}

function translateValue(element: string, name: string, value: string, to2003: boolean): string {
  if (name === "lineRule" || name === "hRule") {
    if (to2003) return value === "atLeast" ? "at-least" : value;
    return value === "at-least" ? "atLeast" : value;
  }
  const isSwitch =
    name === "default" || name === "customStyle" || (name === "val" && switches.has(element));
  if (!isSwitch) return value;
  if (!to2003) return value === "on" ? "1" : value === "off" ? "0" : value;
  if (["1", "true", "on"].includes(value)) return "on";
  return ["0", "false", "off"].includes(value) ? "off" : value;
}
