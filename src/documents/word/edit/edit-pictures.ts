// Changes pictures of an imported Word file. Their paragraphs keep what the file says of
// them: how far they stand from the text, and whether they begin a page.

import { NS } from "../../../core/office/office-xml";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import {
  child,
  copyNode,
  createElement,
  descendants,
  insertBefore,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { ImageNode } from "../../model/rich-document";
import { drawingInText, drawingMain, drawingPicture, emuPerPixel } from "../drawings";
import { justification } from "../write/paragraphs";
import { drawnPicture } from "../write/pictures";
import type { OldBlock } from "./editing";

/** The old picture with another size, description or place, or nothing where it is another one. */
export function editedPicture(
  { element, leaf: { block: old } }: OldBlock,
  { attrs }: ImageNode,
): XmlElement | undefined {
  if (old.type !== "image" || old.attrs.src !== attrs.src) return undefined;
  const paragraph = copyNode(element);
  const drawing = descendants(paragraph, NS.word, "drawing")[0];
  const inline = child(drawing, drawingInText, "inline");
  if (!inline) return undefined;

  const { width, height, alt = "", textAlign } = attrs;
  if (width !== old.attrs.width || height !== old.attrs.height) {
    const size = drawnPicture(attrs);
    const shapes = descendants(inline, drawingPicture, "spPr").map((shape) =>
      child(child(shape, drawingMain, "xfrm"), drawingMain, "ext"),
    );
    for (const extent of [child(inline, drawingInText, "extent"), ...shapes]) {
      if (!extent) continue;
      setAttribute(extent, "", "cx", Math.round(size.width * emuPerPixel));
      setAttribute(extent, "", "cy", Math.round(size.height * emuPerPixel));
    }
  }
  const described = child(inline, drawingInText, "docPr");
  if (described && alt !== (old.attrs.alt ?? "")) setAttribute(described, "", "descr", alt);
  if (textAlign !== old.attrs.textAlign) {
    const properties = child(paragraph, NS.word, "pPr") ?? createElement(NS.word, "w:pPr");
    insertBefore(paragraph, properties, paragraph.children[0]);
    ensureChild(properties, NS.word, "jc", justification(textAlign || "left")!, wordOrder.pPr);
  }
  return paragraph;
}
