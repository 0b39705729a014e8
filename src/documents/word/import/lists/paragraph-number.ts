// The place that a paragraph says it has in a list.

import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { childValue } from "../word-values";

export type ParagraphNumber = { id: string; level: number };

/** Reads a `numPr`. A missing level is the first; the list "0" is none. */
export function paragraphNumber(numbering: XmlElement): ParagraphNumber | undefined {
  if (childValue(numbering, "numId") === "0") return undefined;
  return { id: childValue(numbering, "numId"), level: Number(childValue(numbering, "ilvl")) };
}
