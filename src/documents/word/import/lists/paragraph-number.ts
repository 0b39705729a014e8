// The place that a paragraph says it has in a list.

import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { childValue } from "../word-values";

export type ParagraphNumber = { id: string; level: number };

/** Reads a `numPr`. A missing level is the first. */
export function paragraphNumber(numbering: XmlElement): ParagraphNumber {
  return { id: childValue(numbering, "numId"), level: Number(childValue(numbering, "ilvl")) };
}
