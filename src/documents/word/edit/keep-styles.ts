// Parts that are kept from an imported Word file look as before only with the styles that
// they name. The fresh file has none of them but its own.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  append,
  attribute,
  child,
  copyNode,
  descendants,
  removeNode,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { stylesPart, stylesRoot } from "../styles-root";
import { childValue, wordValue } from "../import/word-values";

/** Adds the styles of the given parts to `fresh`, each with those that it is based on. */
export function keepStyles(
  parts: readonly Uint8Array[],
  fresh: OfficeFiles,
  original: OfficeFiles,
) {
  const before = stylesRoot(original);
  if (parts.length === 0 || !before) return;
  const document = parseOfficeXml(fresh.get(stylesPart));
  const known = stylesById(document.root);
  const names = new Set([...known.values()].map(nameOf));
  const styles = stylesById(before);

  function add(id: string): void {
    const style = styles.get(id);
    // The look of all text is a matter of the whole file.
    const isDefault = attribute(style, NS.word, "default") === "1";
    if (!style || isDefault || known.has(id) || names.has(nameOf(style))) return;
    const copy = copyNode(style);
    // Neither linked styles nor lists come along.
    for (const element of [child(copy, NS.word, "link"), ...descendants(copy, NS.word, "numPr")])
      if (element) removeNode(element);
    append(document.root, copy);
    known.set(id, copy);
    const base = child(copy, NS.word, "basedOn");
    add(wordValue(base));
    if (base && !known.has(wordValue(base))) setAttribute(base, NS.word, "w:val", "Normal");
  }

  for (const part of parts) {
    const { root } = parseOfficeXml(part);
    for (const kind of ["pStyle", "rStyle"])
      for (const element of descendants(root, NS.word, kind)) add(wordValue(element));
  }
  fresh.set(stylesPart, packXml(document));
}

function stylesById(root: XmlElement): Map<string, XmlElement> {
  const styles = descendants(root, NS.word, "style");
  return new Map(styles.map((style) => [attribute(style, NS.word, "styleId"), style]));
}

const nameOf = (style: XmlElement) => childValue(style, "name").toLowerCase();
