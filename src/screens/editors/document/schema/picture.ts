// Pictures stand as blocks of their own and carry their bytes. A picture that is only
// an address somewhere else is not read.

import { Node } from "@tiptap/core";
import { longestDescription, longestSide } from "../../../../documents/model/node-rules";
import { checkedPictureSize } from "../../../../documents/model/pictures/checked-pictures";
import type { ImageAttributes } from "../../../../documents/model/rich-document";
import { within } from "./css-values";
import { hidden } from "./hidden-attribute";
import { plainLine } from "./plain-text";

const side = (name: "width" | "height") =>
  hidden(null, (element) => {
    const pixels = Number(element.getAttribute(name) || undefined);
    return pixels > 0 ? within(pixels, 0, longestSide) : null;
  });

export const Picture = Node.create({
  name: "image",
  group: "block",
  atom: true,
  draggable: true,
  addAttributes: () => ({
    src: { ...hidden(null, source), rendered: true, renderHTML },
    width: side("width"),
    height: side("height"),
    alt: hidden("", (element) =>
      plainLine((element.getAttribute("alt") ?? "").slice(0, longestDescription)),
    ),
    textAlign: hidden("left", ({ style }) => {
      if (style.marginLeft !== "auto") return "left";
      return style.marginRight === "auto" ? "center" : "right";
    }),
  }),
  parseHTML: () => [
    {
      tag: "img[src]",
      getAttrs: (element) => isPicture(source(element)) && null,
    },
  ],
  renderHTML: ({ HTMLAttributes }) => ["img", HTMLAttributes],
});

/** Long data often stands on several lines. */
function source(element: HTMLElement): string {
  return element.getAttribute("src")!.replace(/\s+/g, "");
}

function isPicture(source: string): boolean {
  try {
    return checkedPictureSize(source) > 0;
  } catch {
    return false;
  }
}

function renderHTML(attrs: Record<string, unknown>): Record<string, unknown> {
  const { src, alt, width, height, textAlign } = attrs as ImageAttributes;
  const style = [
    width && height
      ? `aspect-ratio:${width}/${height};--tamwick-picture-shape:${width / height}`
      : "",
    textAlign === "center" || textAlign === "right" ? "margin-left:auto" : "",
    textAlign === "center" ? "margin-right:auto" : "",
  ];
  return {
    class: "document-picture",
    src,
    alt,
    ...(width ? { width } : {}),
    ...(height ? { height } : {}),
    style: style.filter(Boolean).join(";") || null,
  };
}
