// Reads a picture that stands alone in its paragraph, as the model has it. Pictures of
// other kinds get a phrase, and their paragraph is read as text.

import { documentPart } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import { relationshipTarget } from "../../../core/office/relationships";
import {
  attribute,
  child,
  descendants,
  elements,
  isElement,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { longestSide } from "../../model/node-rules";
import { pictureInfo } from "../../model/pictures/picture-info";
import type { Alignment, ImageNode } from "../../model/rich-document";
import { drawingInText, drawingMain, drawingPicture, emuPerPixel } from "../drawings";
import { alignments } from "./formatting/paragraph-properties";
import type { WordReading } from "./reading";
import { childValue, wordValue } from "./word-values";

/** Nothing for a paragraph of text. */
export function standalonePicture(
  paragraph: XmlElement,
  reading: WordReading,
): ImageNode | undefined {
  const [drawing, ...others] = descendants(paragraph, NS.word, "drawing");
  if (!drawing) return undefined;
  const refuse = (phrase: string) => {
    reading.issues.add(phrase);
    return undefined;
  };
  if (others.length > 0 || !standsAlone(drawing, paragraph))
    return refuse("pictures mixed with paragraph text or review annotations");
  const inline = child(drawing, drawingInText, "inline");
  const blip = plainBlip(drawing);
  if (!inline || !blip) return refuse("floating, cropped or transformed pictures");
  const part = picturePart(blip, reading);
  if (part === undefined) return refuse("linked pictures");
  const size = shownSize(inline);
  const src = size && pictureSource(part, reading);
  if (!src) return refuse("unsupported or oversized pictures");
  const format = child(paragraph, NS.word, "pPr");
  const own = child(format, NS.word, "jc");
  const textAlign = own
    ? alignments.get(wordValue(own))
    : styledAlignment(childValue(format, "pStyle"), reading);
  if (textAlign === "justify" || (own && !textAlign))
    return refuse("unsupported picture alignment");

  reading.pictures.shown.add(part);
  const alt = attribute(child(inline, drawingInText, "docPr"), "", "descr");
  return { type: "image", attrs: { src, ...size, ...(textAlign ? { textAlign } : {}), alt } };
}

/** Styles for figures place them in the middle. Justified text begins at the left, pictures too. */
function styledAlignment(styleId: string, { formatting }: WordReading): Alignment | undefined {
  const { base, style } = formatting;
  const { textAlign } = { ...base.paragraph, ...style(styleId).paragraph };
  return textAlign === "center" || textAlign === "right" ? textAlign : undefined;
}

// ── What stands beside it ────────────────────────────────────────────────────

const withoutContent = new Set(
  "bookmarkStart bookmarkEnd proofErr rPr lastRenderedPageBreak".split(" "),
);
const annotations = ["numPr", "ins", "del", "commentReference"];

function standsAlone(drawing: XmlElement, paragraph: XmlElement): boolean {
  const below = (local: string) => descendants(paragraph, NS.word, local);
  const isLinked = descendants(drawing, drawingMain, "hlinkClick").length > 0;
  return (
    !isLinked &&
    !below("t").some((text) => textContent(text).trim() !== "") &&
    !annotations.some((local) => below(local).length > 0) &&
    elements(paragraph).every((part) => isElement(part, NS.word, "pPr") || isEmpty(part))
  );
}

/** Whether a part of the paragraph shows nothing but the picture. */
function isEmpty(part: XmlElement): boolean {
  if (part.namespace !== NS.word) return descendants(part, NS.word, "drawing").length > 0;
  if (part.local === "r") return elements(part).every(isEmpty);
  return part.local === "drawing" || part.local === "t" || withoutContent.has(part.local);
}

// ── The picture itself ───────────────────────────────────────────────────────

/** The reference to the picture's bytes, where the picture is shown as it is. */
function plainBlip(drawing: XmlElement): XmlElement | undefined {
  const below = (local: string) => descendants(drawing, drawingMain, local);
  const [inline, ...otherChildren] = elements(drawing);
  const pictures = descendants(drawing, drawingPicture, "pic");
  const blips = below("blip");
  const isPlain =
    otherChildren.length === 0 &&
    child(inline, drawingInText, "extent") !== undefined &&
    pictures.length === 1 &&
    blips.length === 1 &&
    elements(blips[0]).length === 0 &&
    elements(pictures[0].parent).length === 1 && // no shapes drawn over it
    elements(child(pictures[0], drawingPicture, "spPr")).every(isPlainShape) &&
    ![...below("srcRect"), ...below("fillRect")].some((crop) =>
      ["l", "t", "r", "b"].some((side) => Number(attribute(crop, "", side)) !== 0),
    ) &&
    !below("xfrm").some((turn) =>
      ["rot", "flipH", "flipV"].some(
        (name) => !["", "0", "false"].includes(attribute(turn, "", name)),
      ),
    );
  return isPlain ? blips[0] : undefined;
}

/** Not a frame, a shadow or another outline than the picture's own. */
function isPlainShape(property: XmlElement): boolean {
  switch (property.local) {
    case "xfrm":
    case "noFill":
    case "extLst":
      return true;
    case "prstGeom":
      return attribute(property, "", "prst") === "rect";
    case "ln":
      return !elements(property).some(({ local }) => local.endsWith("Fill") && local !== "noFill");
    default:
      return elements(property).length === 0;
  }
}

function picturePart(blip: XmlElement, { relationships }: WordReading): string | undefined {
  const link = relationships.get(attribute(blip, NS.relationship, "embed"));
  const isInside = link && !link.external && link.type.endsWith("/image");
  if (!isInside || attribute(blip, NS.relationship, "link")) return undefined;
  return relationshipTarget(documentPart, link.target);
}

/** In pixels. */
function shownSize(inline: XmlElement): { width: number; height: number } | undefined {
  const extent = child(inline, drawingInText, "extent");
  const [width, height] = ["cx", "cy"].map(
    (side) => Number(attribute(extent, "", side)) / emuPerPixel,
  );
  const isSide = (side: number) => side > 0 && side <= longestSide;
  return isSide(width) && isSide(height) ? { width, height } : undefined;
}

/** Empty for a part that is no picture, or one that documents can't hold. */
function pictureSource(part: string, { files, pictures }: WordReading): string {
  const { sources } = pictures;
  let source = sources.get(part);
  if (source === undefined) {
    source = readPicture(files.get(part));
    sources.set(part, source);
  }
  return source;
}

function readPicture(bytes: Uint8Array | undefined): string {
  try {
    return bytes ? pictureInfo(bytes).src : "";
  } catch {
    return ""; // the caller has a phrase for it
  }
}
