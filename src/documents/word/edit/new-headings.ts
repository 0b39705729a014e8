// Word files hold the styles that they use, and no others. The first heading of a level
// brings its style along, or other programs would show it as plain text.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import { child, descendants, removeAttribute } from "../../../core/office/xml/xml-tree";
import { documentLayout } from "../../model/layout";
import { referenceItems } from "../../model/references";
import type { BlockNode, RichDocument } from "../../model/rich-document";
import { isHexColor } from "../import/formatting/run-properties";
import { childValue, wordValue } from "../import/word-values";
import { stylesPart } from "../styles-root";
import { freshParts } from "../write-document";
import { wordPart } from "../write/markup";
import { usualHeading } from "../write/styles";
import { addWordPart } from "./add-parts";
import { keepStyles } from "./keep-styles";

/** To be called before the styles are read. Those that the file has stay as they are. */
export function addHeadingStyles(files: OfficeFiles, saved: RichDocument, edited: RichDocument) {
  const levels = ({ doc }: RichDocument) =>
    new Set(referenceItems(doc).headings.map(({ level }) => level));
  // Headings without a style had another look already.
  const added = [...levels(edited)].filter((level) => !levels(saved).has(level));
  if (added.length === 0) return;
  const content = added.map((level): BlockNode => ({ type: "heading", attrs: { level } }));
  const { defaultFont: fontFamily } = documentLayout(edited.layout);
  const headings = Array.from({ length: 6 }, () => ({ ...usualHeading, fontFamily }));
  const ours = freshParts(
    { kind: "document", doc: { type: "doc", content } },
    new Date(),
    headings,
  );
  if (!files.has(stylesPart)) addWordPart(files, "styles", wordPart("styles", ""));
  keepStyles([ours.get(documentPart)!], files, ours);
  nameColors(files, added);
}

/** Word has them in a shade of the theme's colours, which no import takes, and says which one that is. */
function nameColors(files: OfficeFiles, levels: readonly number[]): void {
  const styles = parseOfficeXml(files.get(stylesPart));
  const names = new Set(levels.map((level) => `heading ${level}`));
  for (const style of descendants(styles.root, NS.word, "style")) {
    const color = child(child(style, NS.word, "rPr"), NS.word, "color");
    if (!color || !isHexColor(wordValue(color))) continue;
    if (!names.has(childValue(style, "name").toLowerCase())) continue;
    for (const name of ["themeColor", "themeShade", "themeTint"])
      removeAttribute(color, NS.word, name);
  }
  files.set(stylesPart, packXml(styles));
}
