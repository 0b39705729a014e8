// The formatting of a run as marks of the model, for the text and for comments.

import type { CommentTextMark } from "../../../model/review-state";
import type { TextStyleAttributes } from "../../../model/rich-document";
import type { RunProperties } from "./run-properties";

const simpleMarks = ["bold", "italic", "underline", "strike"] as const;

export function runMarks(properties: RunProperties, href?: string): CommentTextMark[] {
  const marks: CommentTextMark[] = simpleMarks
    .filter((type) => properties[type])
    .map((type) => ({ type }));
  if (properties.vertical) marks.push({ type: properties.vertical });
  const attrs = styleAttributes(properties);
  if (attrs) marks.push({ type: "textStyle", attrs });
  if (href) marks.push({ type: "link", attrs: { href } });
  return marks;
}

function styleAttributes(properties: RunProperties): TextStyleAttributes | undefined {
  const { fontFamily, fontSize, color, highlight, shading, ligatures, colorAutomatic } = properties;
  const texts = { fontFamily, fontSize, color, backgroundColor: highlight || shading, ligatures };
  const given = Object.entries(texts).filter(([, value]) => value);
  if (given.length === 0 && colorAutomatic === undefined) return undefined;
  const attrs: TextStyleAttributes = Object.fromEntries(given);
  return colorAutomatic === undefined ? attrs : { ...attrs, colorAutomatic };
}
