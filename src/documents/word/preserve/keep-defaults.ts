// What an imported Word file says of all its text, and the model doesn't know: its
// language, its kerning, its fonts for other scripts, how far apart its tab stops are,
// whether words are divided, and how its notes are numbered.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { insertInOrder } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import { escapeAttribute, packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  child,
  childrenNamed,
  copyNode,
  removeNode,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { defaultStyleId } from "../import/formatting/word-formatting";
import { stylesPart, stylesRoot } from "../styles-root";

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
    for (const name of keptSettings) copyProperty(name, before, now, wordOrder.settings);
    // Word and others lay out the text of older files by other rules.
    const rules = child(now, NS.word, "compat");
    copyProperty("compat", before, now, wordOrder.settings);
    if (rules) removeNode(rules);
    for (const name of ["footnotePr", "endnotePr"] as const) {
      const notes = child(now, NS.word, name);
      for (const number of notes ? ["pos", "numFmt", "numStart", "numRestart"] : [])
        copyProperty(number, child(before, NS.word, name), notes!, wordOrder[name]);
    }
  });
  edit(stylesPart, (now, before) => {
    const format = ofAllText(now, "rPr")[0];
    const paragraph = ofAllText(now, "pPr")[0];
    if (!format || !paragraph) return;
    /** The default style comes last and wins. */
    const last = (properties: "rPr" | "pPr", name: string) =>
      ofAllText(before, properties).findLast((each) => child(each, NS.word, name));
    for (const name of ["kern", "lang"])
      copyProperty(name, last("rPr", name), format, wordOrder.rPr);
    const name = "suppressAutoHyphens";
    copyProperty(name, last("pPr", name), paragraph, wordOrder.pPr);
    keepOtherScripts(result, child(format, NS.word, "rFonts")!, ofAllText(before, "rPr"));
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
  order: readonly string[],
): void {
  const property = child(from, NS.word, name);
  if (property) insertInOrder(to, copyNode(property), order);
}

/** What the defaults of the file and its default style say. */
function ofAllText(styles: XmlElement, properties: "rPr" | "pPr"): XmlElement[] {
  const defaults = child(child(styles, NS.word, "docDefaults"), NS.word, `${properties}Default`);
  const all = childrenNamed(styles, NS.word, "style");
  const id = defaultStyleId(all);
  const style = all.find((each) => attribute(each, NS.word, "styleId") === id);
  return [defaults, style].flatMap((each) => child(each, NS.word, properties) ?? []);
}

/** The model has one font for all letters: that of the Latin ones. */
function keepOtherScripts(
  files: OfficeFiles,
  fonts: XmlElement,
  before: readonly XmlElement[],
): void {
  const latin = escapeAttribute(attribute(fonts, NS.word, "ascii"));
  let text = Buffer.from(files.get(documentPart)!).toString("utf8");
  for (const script of ["eastAsia", "cs"]) {
    const own = before.map((each) => attribute(child(each, NS.word, "rFonts"), NS.word, script));
    const font = own.findLast((name) => name !== "");
    if (!font) continue;
    setAttribute(fonts, NS.word, `w:${script}`, font);
    text = text.replace(/<w:rFonts [^>]*>/g, (tag) => tag.replace(` w:${script}="${latin}"`, ""));
  }
  files.set(documentPart, Buffer.from(text));
}
