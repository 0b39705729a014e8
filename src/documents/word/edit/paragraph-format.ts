// How a paragraph is laid out, with everything said: so it can be compared with what its
// style gives it already, and says itself only what differs.

import { NS } from "../../../core/office/office-xml";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import { child, removeNode, type XmlElement } from "../../../core/office/xml/xml-tree";
import { sameValue } from "../../../core/model/same-value";
import { wordLineSpacing } from "../../model/line-spacing";
import type { ParagraphAttributes } from "../../model/rich-document";
import type { Attributes } from "../write/markup";
import { justification, spacing } from "../write/paragraphs";
import { twips } from "../write/properties";

type ParagraphFormat = {
  jc: Attributes;
  spacing: Attributes;
  ind: Attributes | undefined; // nothing for an item that its list indents
  keepNext: Attributes | undefined; // nothing where either will do
  keepLines: Attributes;
  pageBreakBefore: Attributes;
  widowControl: Attributes | undefined; // nothing where either will do
};

type Block = {
  isItem: boolean;
  /** Headings stay with what follows them unless they say otherwise. */
  isHeading?: boolean;
};

export function paragraphFormat(
  attrs: ParagraphAttributes = {},
  { isItem, isHeading = false }: Block,
): ParagraphFormat {
  const { indentLeft: left, indentRight: right, indentFirst: first, widowControl } = attrs;
  const isIndented = !isItem || left != null || right != null || first != null;
  const flag = (value: boolean | null | undefined) => ({ val: value ? 1 : 0 });
  return {
    jc: justification(attrs.textAlign || "left")!,
    spacing: { ...spacing(attrs), ...wordLineSpacing(attrs) },
    ind: isIndented
      ? { left: twips(left ?? 0), right: twips(right ?? 0), ...firstLine(twips(first ?? 0)) }
      : undefined,
    keepNext: isHeading && attrs.keepNext == null ? undefined : flag(attrs.keepNext),
    keepLines: flag(attrs.keepLines),
    pageBreakBefore: flag(attrs.pageBreakBefore),
    widowControl: widowControl == null ? undefined : flag(widowControl),
  };
}

const firstLine = (indent: number) => (indent < 0 ? { hanging: -indent } : { firstLine: indent });

export function isSameFormat(one: ParagraphFormat, other: ParagraphFormat): boolean {
  return differences(one, other).length === 0;
}

function differences(now: ParagraphFormat, wanted: ParagraphFormat): (keyof ParagraphFormat)[] {
  return (Object.keys(wanted) as (keyof ParagraphFormat)[]).filter(
    (name) => !sameValue(now[name], wanted[name]) && (name === "ind" || wanted[name]),
  );
}

/** Makes a `pPr` say what of the wanted format it doesn't give yet. */
export function setFormat(
  properties: XmlElement,
  now: ParagraphFormat,
  wanted: ParagraphFormat,
): void {
  for (const name of differences(now, wanted)) {
    const old = child(properties, NS.word, name);
    if (old) removeNode(old);
    // The tab stops of an imported file belong to its indentation.
    const tabs = name === "ind" && child(properties, NS.word, "tabs");
    if (tabs) removeNode(tabs);
    const attributes = wanted[name] as Record<string, string | number> | undefined;
    if (attributes) ensureChild(properties, NS.word, name, attributes, wordOrder.pPr);
  }
}
