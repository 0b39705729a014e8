// What a Word file's heading styles may give to its text when the file is written anew.
// The model knows bold text, but none that is less bold than its style: a style that gives
// more than the file's own would change every heading that has been there before.

import type { OfficeFiles } from "../../../core/office/office-files";
import type { RichDocument, RichDocumentNode, TextNode } from "../../model/rich-document";
import { wordFormatting, type ResolvedStyle } from "../import/formatting/word-formatting";
import { childValue } from "../import/word-values";
import { usualHeading, type HeadingLook } from "../write/styles";

/** From level 1. `imported` is the document as the import reads it, where it was imported. */
export function headingLooks(files: OfficeFiles, imported?: RichDocument): HeadingLook[] {
  const { base, style, styleMap } = wordFormatting(files, new Set());
  const idOfName = new Map(
    [...styleMap].map(([id, element]) => [childValue(element, "name").toLowerCase(), id]),
  );
  const texts = imported ? headingTexts(imported.doc) : [];

  return [1, 2, 3, 4, 5, 6].map((level) => {
    const id = idOfName.get(`heading ${level}`);
    const { keepNext, bold, color, ...type } = id ? lookOf(base, style(id)) : usualHeading;
    const own = texts.filter((text) => text.level === level).map(({ marks = [] }) => marks);
    const isColored = own.every((marks) =>
      marks.some((mark) => mark.type === "textStyle" && mark.attrs?.color),
    );
    // The text has its own type, but line heights and numbers go by the style's.
    return {
      ...type,
      keepNext: keepNext && (id !== undefined || own.length === 0),
      bold: bold && own.every((marks) => marks.some(({ type }) => type === "bold")),
      color: isColored ? color : undefined,
    };
  });
}

function lookOf(base: ResolvedStyle, { run, paragraph }: ResolvedStyle): HeadingLook {
  const all = { ...base.run, ...run };
  const { bold = false, color, colorAutomatic, fontFamily, fontSize = "" } = all;
  return {
    keepNext: paragraph.keepNext ?? base.paragraph.keepNext ?? false,
    bold,
    color: colorAutomatic ? "auto" : color?.slice(1),
    fontFamily,
    halfPoints: Number.parseFloat(fontSize) * 2 || undefined,
  };
}

/** Headings may stand in lists and tables too. */
function headingTexts(node: RichDocumentNode): (Pick<TextNode, "marks"> & { level: number })[] {
  if (node.type !== "heading") return (node.content ?? []).flatMap(headingTexts);
  const { level } = node.attrs;
  return (node.content ?? []).flatMap((part) =>
    part.type === "text" ? [{ level, marks: part.marks }] : [],
  );
}
