import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { odtName } from "../vocabulary";

const outside = new Set([
  "office:annotation",
  "office:annotation-end",
  "office:scripts",
  "office:script",
  "text:tracked-changes",
  "text:note",
  "text:note-body",
  "text:ruby-text",
]);

/** Comments, notes and deleted text hold paragraphs that aren't part of the text itself. */
export function isOutsideBody(element: XmlElement): boolean {
  return outside.has(odtName(element));
}
