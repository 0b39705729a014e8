// What an imported Word file says of all its text, and the model doesn't know: its
// language, its kerning, how far apart its tab stops are, and whether words are divided.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  child,
  copyNode,
  elements,
  insertBefore,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { stylesPart, stylesRoot } from "../styles-root";

/** In the order of the schema. They follow `trackRevisions`. */
const keptSettings = [
  "defaultTabStop",
  "autoHyphenation",
  "consecutiveHyphenLimit",
  "hyphenationZone",
  "doNotHyphenateCaps",
];

/** The fresh parts, with these defaults of the original. */
export function keepDefaults(fresh: OfficeFiles, original: OfficeFiles): OfficeFiles {
  const result = new Map(fresh);

  function edit(part: string, change: (now: XmlElement, before: XmlElement) => void): void {
    const before = part === stylesPart ? stylesRoot(original) : settingsRoot(original);
    if (!before) return;
    const document = parseOfficeXml(fresh.get(part));
    change(document.root, before);
    result.set(part, packXml(document));
  }

  edit("word/settings.xml", (now, before) => {
    const next = elements(now).find(({ local }) => local !== "trackRevisions");
    for (const name of keptSettings) copyProperty(name, before, now, next);
  });
  edit(stylesPart, (now, before) => {
    const format = textDefaults(now);
    if (!format) return;
    const extension = elements(format).find(({ namespace }) => namespace !== NS.word);
    copyProperty("kern", textDefaults(before), format, child(format, NS.word, "sz"));
    copyProperty("lang", textDefaults(before), format, extension);
  });
  return result;
}

function settingsRoot(files: OfficeFiles): XmlElement | undefined {
  const bytes = files.get("word/settings.xml");
  return bytes && parseOfficeXml(bytes).root;
}

function copyProperty(
  name: string,
  from: XmlElement | undefined,
  to: XmlElement,
  next: XmlElement | undefined,
): void {
  const property = child(from, NS.word, name);
  if (property) insertBefore(to, copyNode(property), next);
}

function textDefaults(styles: XmlElement): XmlElement | undefined {
  const defaults = child(child(styles, NS.word, "docDefaults"), NS.word, "rPrDefault");
  return child(defaults, NS.word, "rPr");
}
