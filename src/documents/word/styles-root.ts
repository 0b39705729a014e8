// The styles of a Word file, parsed once for each file. They can be longer than the text,
// and every save reads them again to prove what it has written.

import type { OfficeFiles } from "../../core/office/office-files";
import { parseOfficeXml } from "../../core/office/office-xml";
import type { XmlElement } from "../../core/office/xml/xml-tree";

export const stylesPart = "word/styles.xml";

const roots = new WeakMap<Uint8Array, XmlElement>();

/** For reading only. */
export function stylesRoot(files: OfficeFiles): XmlElement | undefined {
  const bytes = files.get(stylesPart);
  if (!bytes) return undefined;
  const root = roots.get(bytes) ?? parseOfficeXml(bytes, "Word styles").root;
  roots.set(bytes, root);
  return root;
}

/** Gives a package that was read again the part that is parsed already. */
export function shareStyles(files: OfficeFiles, known: Uint8Array | undefined): void {
  const bytes = files.get(stylesPart);
  if (bytes && known && Buffer.compare(bytes, known) === 0) files.set(stylesPart, known);
}
