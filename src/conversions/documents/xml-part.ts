import { handOverXml } from "../../core/office/xml/bounded-xml";
import { elementText } from "../../core/office/xml/write-xml";
import type { XmlElement } from "../../core/office/xml/xml-tree";

/** A part for a package that is read at once: nobody has to parse its tree again. */
export function xmlPart(root: XmlElement): Uint8Array {
  const bytes = Buffer.from(elementText(root));
  handOverXml(bytes, { prolog: [], root, epilog: [] });
  return bytes;
}
