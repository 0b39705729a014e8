// Puts another text into the header or footer of a Word file, which keeps its look.

import { parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  setAttribute,
  setText,
  textContent,
  xmlNamespace,
} from "../../../core/office/xml/xml-tree";
import { marginLine } from "../import/page/margin-line";

/** Nothing where there is no text yet, or where the new one takes more than letters. */
export function withMarginText(part: Uint8Array, text: string): Uint8Array | undefined {
  const document = parseOfficeXml(part);
  const { texts } = marginLine(document.root);
  const [first, ...others] = texts;
  if (!first || /[\t\r\n]/.test(text)) return undefined;
  const before = texts.map(textContent).join("");
  const blanks = before.slice(before.trimEnd().length); // between the text and a page number
  setText(first, text + blanks);
  setAttribute(first, xmlNamespace, "xml:space", "preserve");
  for (const other of others) setText(other, "");
  return packXml(document);
}
