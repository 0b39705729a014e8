// Parses the text of an OpenDocument. Programs write every blank between two words as an
// element, so that most of a book's nodes are blanks: they become single characters before
// the parsing, which is then three times as fast and has room for long books.

import { parseLargeXml } from "../../../../core/office/xml/bounded-xml";
import { decodeXmlText, encodingOf } from "../../../../core/office/xml/decode-xml-text";
import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { ns } from "../vocabulary";

/** Stands in texts for the element of one blank. Unicode keeps it free for such uses. */
export const typedBlank = "\ufdd0";

const label = "Document XML";
const blankElement = "<text:s/>";

/** The root of the part "content.xml". */
export function parseContent(part: Uint8Array): XmlElement {
  if (encodingOf(part) !== "utf-8") return parseLargeXml(part, label).root;
  const source = decodeXmlText(part, { label });
  const text = isUnambiguous(source) ? source.replaceAll(blankElement, typedBlank) : source;
  return parseLargeXml(text, label).root;
}

/** Whether these characters can't mean anything else, wherever they stand. */
function isUnambiguous(source: string): boolean {
  const [declared, ...others] = source.match(/xmlns:text\s*=\s*["'][^"']*/g) ?? [];
  return (
    declared?.split(/["']/)[1] === ns.text &&
    others.length === 0 &&
    !source.includes("<!") && // comments and CDATA sections
    !source.includes(typedBlank)
  );
}
