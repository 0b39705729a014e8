// Translates one XML part between the Strict and the Transitional vocabulary.

import { NS } from "../office-xml";
import {
  declarations,
  xmlNamespace,
  type XmlAttribute,
  type XmlDocument,
  type XmlElement,
} from "../xml/xml-tree";
import { drawingPercentage, isDrawingPercentage } from "./drawing-percentage";
import { wordLength } from "./lengths";
import { direction, namespace, relationship, side, transitionalRoot } from "./vocabulary";

/**
 * Depth counts from 0 at the root, so an element at depth 256 still passes and one at 257 throws.
 */
const deepestNesting = 256;

/** Their children are named after sides. */
const sidedContainers = {
  word: ["tblBorders", "tcBorders", "tblCellMar", "tcMar"],
  sheet: ["border"],
};

type Direction = {
  toStrict: boolean;
  isRelationship: boolean;
  // Namespaces of the vocabulary that is translated from.
  word: string;
  sheet: string;
  drawing: string;
};

/** Changes the document in place. Relationships parts also have their types translated. */
export function translate(
  document: XmlDocument,
  isRelationship: boolean,
  toStrict = false,
): XmlDocument {
  // Names are given in Transitional and turned into the vocabulary being left. Going to
  // Transitional, `drawingml/2006/main` becomes `drawingml/main`; going to Strict, it stays as it
  // is.
  const source = (transitional: string) =>
    toStrict ? transitional : namespace(transitional, true);
  const going: Direction = {
    toStrict,
    isRelationship,
    word: source(NS.word),
    sheet: source(NS.sheet),
    drawing: source(`${transitionalRoot}drawingml/2006/main`),
  };
  const { root } = document;
  // Both directions drop the attribute. This has to come before `translateElement`, which renames
  // the root's namespace so that it no longer equals `going.word` or `going.sheet`.
  if (root.namespace === going.word || root.namespace === going.sheet)
    root.attributes = root.attributes.filter(({ local }) => local !== "conformance");
  translateElement(root, going, 0);
  return document;
}

/**
 * Works from the leaves up: an element keeps its source namespace until its children and
 * attributes are done, because their checks compare against it. Elements finished before a throw
 * stay translated, so the tree is of no use after one.
 */
function translateElement(element: XmlElement, going: Direction, depth: number) {
  if (depth > deepestNesting)
    throw new Error("Strict Office XML is nested too deeply. The original is unchanged.");
  const { toStrict, word, sheet } = going;
  const hasSides =
    (element.namespace === word && sidedContainers.word.includes(element.local)) ||
    (element.namespace === sheet && sidedContainers.sheet.includes(element.local));
  for (const child of element.children) {
    if (child.kind !== "element") continue;
    // Both namespaces are still the source ones here, since neither node has been translated yet.
    // A `left` in `tblBorders` becomes `start`; names that are not sides, such as `top`, come back
    // unchanged.
    if (hasSides && child.namespace === element.namespace)
      rename(child, side(child.local, toStrict));
    translateElement(child, going, depth + 1);
  }
  if (toStrict && element.namespace === sheet && element.local === "t")
    element.attributes = element.attributes.filter(
      (each) => !(each.namespace === xmlNamespace && each.local === "space"),
    );
  // Attributes go before the element's own namespace, because `translateAttribute` decides by
  // `element.namespace` being the source one.
  for (const attribute of element.attributes) translateAttribute(attribute, element, going);
  element.namespace = namespace(element.namespace, toStrict);
}

function translateAttribute(attribute: XmlAttribute, element: XmlElement, going: Direction) {
  const { toStrict, isRelationship, word, drawing } = going;
  const isPlain = attribute.namespace === "";
  // A declaration carries the namespace in its value, so the value is translated and its own
  // namespace is left alone.
  if (attribute.namespace === declarations) {
    attribute.value = namespace(attribute.value, toStrict);
    return;
  }
  if (isRelationship && element.local === "Relationship" && isPlain && attribute.local === "Type")
    attribute.value = relationship(attribute.value, toStrict);
  if (element.namespace === drawing && isPlain) {
    if (element.local === "graphicData" && attribute.local === "uri")
      attribute.value = namespace(attribute.value, toStrict);
    const { local, value } = attribute;
    // Towards Strict the element and attribute names decide, as a plain number does not show that
    // it is a percentage. On the way back the "%" sign is enough.
    if (toStrict ? isDrawingPercentage(element.local, local) : value.endsWith("%"))
      attribute.value = drawingPercentage(
        { element: element.local, attribute: local, value },
        toStrict,
      );
  }
  // This must precede the last line, after which the attribute's namespace no longer equals
  // `word`.
  if (element.namespace === word && attribute.namespace === word)
    translateWordAttribute(attribute, element.local, toStrict);
  attribute.namespace = namespace(attribute.namespace, toStrict);
}

function translateWordAttribute(attribute: XmlAttribute, element: string, toStrict: boolean) {
  // Lengths are converted only towards Transitional, and before any renaming, so `wordLength` sees
  // the Strict attribute name.
  if (!toStrict) attribute.value = wordLength(element, attribute.local, attribute.value);
  if (element === "ind") {
    // "leftChars" and "rightChars" are sides as well.
    const [, name = "", unit = ""] = /^(.*?)(Chars)?$/.exec(attribute.local)!;
    // `leftChars` splits into "left" and "Chars" and becomes `startChars`. `firstLine` has no such
    // ending and is no side, so it stays.
    rename(attribute, side(name, toStrict) + unit);
  } else if (attribute.local === "val") {
    // Only values that name a side change: "left" becomes "start", while "center" passes through.
    if (["jc", "lvlJc", "tab"].includes(element)) attribute.value = side(attribute.value, toStrict);
    if (element === "textDirection") attribute.value = direction(attribute.value, toStrict);
  }
}

/** The prefix stays. */
function rename(node: XmlElement | XmlAttribute, local: string) {
  // Cuts the old local name off the end and keeps what precedes it: `w:left` gives `w:` plus
  // `start`. `name` has to be set first, since the cut is measured with the old `local`.
  node.name = node.name.slice(0, node.name.length - node.local.length) + local;
  node.local = local;
}
