// Puts another text into the header or footer of a Word file, which keeps its look.

import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/write-xml";
import {
  attribute,
  elements,
  isElement,
  setAttribute,
  setText,
  textContent,
  xmlNamespace,
  type XmlElement,
} from "../../../core/office/xml-tree";

/** Nothing where there is no text yet, or where the new one takes more than letters. */
export function withMarginText(part: Uint8Array, text: string): Uint8Array | undefined {
  const document = parseOfficeXml(part);
  const pieces = piecesOutsideFields(document.root);
  const [first, ...others] = pieces;
  if (!first || /[\t\r\n]/.test(text)) return undefined;
  const before = pieces.map(textContent).join("");
  const blanks = before.slice(before.trimEnd().length); // between the text and a page number
  setText(first, text + blanks);
  setAttribute(first, xmlNamespace, "xml:space", "preserve");
  for (const piece of others) setText(piece, "");
  return packXml(document);
}

/** What a field last showed is no text. */
function piecesOutsideFields(root: XmlElement): XmlElement[] {
  const pieces: XmlElement[] = [];
  let openFields = 0;
  function visit(element: XmlElement): void {
    for (const part of elements(element)) {
      const type = attribute(part, NS.word, "fldCharType");
      if (type === "begin") openFields += 1;
      if (type === "end") openFields -= 1;
      if (isElement(part, NS.word, "t") && openFields === 0) pieces.push(part);
      else if (!isElement(part, NS.word, "fldSimple")) visit(part);
    }
  }
  visit(root);
  return pieces;
}
