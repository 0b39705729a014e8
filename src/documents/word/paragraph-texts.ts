// The bare text of a Word file, for files that can only be read here.

import { NS } from "../../core/office/office-xml";
import { attribute, elements, isElement, type XmlElement } from "../../core/office/xml/xml-tree";
import { shownText } from "./import/word-values";
import { compatibility } from "./namespaces";

/** One for each paragraph at any depth, in document order. */
export function paragraphTexts(root: XmlElement): string[] {
  const texts: string[] = [];

  function read(element: XmlElement, paragraph?: number): void {
    for (const part of elements(element).filter(isShown)) {
      if (isElement(part, NS.word, "p")) {
        read(part, texts.push("") - 1);
        continue;
      }
      if (paragraph !== undefined) texts[paragraph] += pieceText(part);
      read(part, paragraph);
    }
  }
  read(root);
  return texts;
}

/** Without the tabs and line breaks, words would run together. */
function pieceText(part: XmlElement): string {
  if (part.namespace !== NS.word) return "";
  switch (part.local) {
    case "t":
      return shownText(part);
    case "tab":
    case "ptab":
      return "\t";
    case "br":
      return attribute(part, NS.word, "type") === "page" ? "" : "\n";
    case "cr":
      return "\n";
    case "noBreakHyphen":
      return "\u2011";
    default:
      return "";
  }
}

/**
 * Properties list tab stops, and a fallback says for older programs what stands beside it. What
 * tracked changes moved stands at its new place, too.
 */
function isShown(part: XmlElement): boolean {
  const isLeftOut = ["pPr", "del", "moveFrom"].some((name) => isElement(part, NS.word, name));
  return !isLeftOut && !isElement(part, compatibility, "Fallback");
}
