// Reads Word 2003 XML by making a small Word package of it, which the reader of Word files
// then takes in. Nothing is left out on the way: a file with more in it is refused.

import { NewPackage } from "../../../core/office/new-package";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart, officeKinds } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import {
  append,
  attribute,
  child,
  childrenNamed,
  copyNode,
  createElement,
  descendants,
  elements,
  insertBefore,
  isElement,
  setChildren,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from "../../../core/office/xml/xml-tree";
import type { RichDocument } from "../../../documents/model/rich-document";
import { readEditableParts } from "../../../documents/word/read-document";
import { xmlPart } from "../xml-part";
import { isNoList, translate, translateElement } from "./translate";
import { hints, lostElements, word2003 } from "./vocabulary";

const stylesPart = "word/styles.xml";

export function readWordXmlDocument({ root }: XmlDocument): RichDocument {
  assertNothingLost(root);
  if (!isElement(root, word2003, "wordDocument"))
    throw new Error("This is not a Word 2003 XML document.");
  const bodies = childrenNamed(root, word2003, "body");
  if (bodies.length !== 1) throw new Error("Word XML requires exactly one document body.");
  const isKnown = (part: XmlElement) =>
    part.namespace === word2003 && ["body", "styles", "fonts"].includes(part.local);
  if (!elements(root).every(isKnown))
    throw new Error(
      "Unsupported Word XML document properties or root content. The original is unchanged.",
    );
  const [styles, ...others] = childrenNamed(root, word2003, "styles");
  if (others.length > 0) throw new Error("Duplicate Word XML styles.");

  const body = createElement(NS.word, "w:body");
  setChildren(body, bodies[0]!.children.flatMap(bodyContent));
  if (descendants(body, NS.word, "sectPr").length > 1)
    throw new Error("Multiple Word XML sections are not implemented yet.");
  return readEditableParts(
    wordPackage(body, stylesForPackage(styles)),
    "This Word XML structure cannot be imported as an editable copy: ",
  ).model;
}

/** Refuses a file whose content a copy would lose, wherever it stands. */
export function assertNothingLost(element: XmlElement): void {
  if (lostElements.has(element.local) && !isNoList(element))
    throw new Error(
      "This Word XML contains unsupported objects, fields, links, lists or review structures. The original is unchanged.",
    );
  elements(element).forEach(assertNothingLost);
}

/** Sections stand around their paragraphs as hints, and say nothing else. */
function bodyContent(node: XmlNode): XmlNode[] {
  if (isElement(node, hints, "sect") || isElement(node, hints, "sub-section"))
    return node.children.flatMap(bodyContent);
  if (node.kind === "text" && node.text.trim() === "") return [];
  const translated = translate(node, { to2003: false });
  return translated ? [translated] : [];
}

/** Word 2003 keeps the defaults of the whole document in the style "Normal". */
function stylesForPackage(source: XmlElement | undefined): XmlElement {
  const translation = { to2003: false, dropStyleMetadata: true };
  const styles = createElement(NS.word, "w:styles");
  setChildren(
    styles,
    elements(source).flatMap((style) => translateElement(style, translation) ?? []),
  );
  const normal = childrenNamed(styles, NS.word, "style").find(
    (style) =>
      attribute(style, NS.word, "styleId") === "Normal" ||
      attribute(style, NS.word, "default") === "1",
  );
  if (normal) {
    const defaults = ["rPr", "pPr"].flatMap((name) => {
      const properties = child(normal, NS.word, name);
      if (!properties) return [];
      return createElement(NS.word, `w:${name}Default`, {}, [copyNode(properties)]);
    });
    insertBefore(styles, createElement(NS.word, "w:docDefaults", {}, defaults), styles.children[0]);
  }
  return styles;
}

function wordPackage(body: XmlElement, styles: XmlElement): OfficeFiles {
  const document = createElement(NS.word, "w:document");
  append(document, body);
  const target = new NewPackage();
  target.relate("", { type: "officeDocument", target: documentPart });
  target.addTyped(documentPart, officeKinds.document.type, xmlPart(document));
  target.addTyped(
    stylesPart,
    officeKinds.document.type.replace("document.main", "styles"),
    xmlPart(styles),
  );
  target.relate(documentPart, { type: "styles", target: "styles.xml" });
  return target.files();
}
