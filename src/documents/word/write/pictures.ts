// Pictures: each stands alone in a paragraph of its own.

import { escapeAttribute } from "../../../core/office/xml/write-xml";
import { decodeBase64 } from "../../model/pictures/base64";
import { checkPicture } from "../../model/pictures/picture-info";
import type { ImageAttributes, ImageNode } from "../../model/rich-document";
import {
  drawingInText,
  drawingMain,
  drawingPicture,
  emuPerPixel,
  twipsPerPixel,
} from "../drawings";
import { justification, paragraph } from "./paragraphs";
import type { Room } from "./section";
import type { Writing } from "./writing";

const widest = 600; // pixels: what fits between ordinary margins

/** No larger than the window and our own paper show it: Word would cut the rest off. */
export function writePicture(picture: ImageNode, room: Room, writing: Writing): string {
  const { attrs } = picture;
  const { alt = "", textAlign } = attrs;
  const { bytes, type, ...drawn } = drawnPicture(attrs);
  const share = Math.min(
    1,
    room.width / twipsPerPixel / drawn.width,
    room.height / twipsPerPixel / drawn.height,
  );
  const [width, height] = [drawn.width * share, drawn.height * share];
  const id = (writing.counts.pictures += 1);
  const name = `image${id}.${type}`;
  writing.package.add(`word/media/${name}`, bytes);
  const link = writing.package.relate(writing.part, { type: "image", target: `media/${name}` });

  const extent = `cx="${Math.round(width * emuPerPixel)}" cy="${Math.round(height * emuPerPixel)}"`;
  const text = escapeAttribute(alt);
  const properties = `id="${id}" name="${text || "Picture"}" descr="${text}" title="${text}"`;
  const markup =
    `<w:r><w:drawing><wp:inline xmlns:wp="${drawingInText}" distT="0" distB="0" distL="0" distR="0">` +
    `<wp:extent ${extent}/><wp:docPr ${properties}/>` +
    `<a:graphic xmlns:a="${drawingMain}"><a:graphicData uri="${drawingPicture}">` +
    `<pic:pic xmlns:pic="${drawingPicture}"><pic:nvPicPr><pic:cNvPr ${properties}/><pic:cNvPicPr/></pic:nvPicPr>` +
    `<pic:blipFill><a:blip r:embed="${link}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>` +
    `<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extent}/></a:xfrm>` +
    `<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic>` +
    `</a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`;
  return paragraph({ jc: justification(textAlign || "left") }, markup);
}

/** With its size in pixels. A picture that is too wide keeps its proportions. */
export function drawnPicture({ src, ...size }: ImageAttributes) {
  const bytes = decodeBase64(src.slice(src.indexOf(",") + 1));
  const { type, ...own } = checkPicture(bytes);
  const fullWidth = size.width ?? own.width;
  const fullHeight = size.height ?? own.height;
  const width = Math.min(widest, fullWidth);
  const height = Math.max(1, Math.round((fullHeight * width) / fullWidth));
  return { bytes, type, width, height };
}
