// Lays out paragraphs beside the page, as they would stand in it, so that the page itself is
// not laid out only to measure them.

import type { Node } from "@tiptap/pm/model";
import type { FullLayout } from "../../../../documents/model/layout";
import { reviewOf } from "../model/review";
import { fontStyle } from "./page-style";

type Place = {
  doc: Node; // says how text looks
  width?: number; // of the text in pixels, for paragraphs whose lines count
  zoom?: number;
};

/** They are gone when `measure` returns. */
export function besidePage<Result>(
  { doc, width = 0, zoom = 1 }: Place,
  paragraphs: readonly HTMLElement[],
  measure: (page: HTMLElement) => Result,
): Result {
  const page = document.createElement("article");
  page.className = "document-page";
  Object.assign(page.style, fontStyle(doc.attrs.pageLayout as FullLayout));
  Object.assign(page.style, { width: `${width}px`, zoom: `${zoom}` });
  const text = document.createElement("div");
  text.className = "document-content";
  text.append(...paragraphs);
  page.append(text);

  const offScreen = document.createElement("div");
  offScreen.className = `review-display-${reviewOf(doc).display}`;
  offScreen.style.cssText =
    "position:fixed;left:-100000px;top:0;visibility:hidden;pointer-events:none";
  offScreen.ariaHidden = "true";
  offScreen.inert = true;
  offScreen.append(page);
  document.body.append(offScreen);
  try {
    return measure(text);
  } finally {
    offScreen.remove();
  }
}
