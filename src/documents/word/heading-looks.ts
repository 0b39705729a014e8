// What the styles of headings may give to their text when an imported Word file is written
// anew. The model knows bold text, but none that is less bold than its style.

import type { RichDocument, RichDocumentNode, TextNode } from "../model/rich-document";
import type { HeadingLook } from "./write/styles";

/** From level 1. `imported` is the document as the import reads it. */
export function headingLooks(imported: RichDocument): HeadingLook[] {
  const texts = headingTexts(imported.doc);
  return [1, 2, 3, 4, 5, 6].map((level) => {
    const own = texts.filter((text) => text.level === level).map(({ marks = [] }) => marks);
    return {
      isBold: own.every((marks) => marks.some(({ type }) => type === "bold")),
      isColored: own.every((marks) =>
        marks.some((mark) => mark.type === "textStyle" && mark.attrs?.color),
      ),
    };
  });
}

/** Headings may stand in lists and tables too. */
function headingTexts(node: RichDocumentNode): (Pick<TextNode, "marks"> & { level: number })[] {
  if (node.type !== "heading") return (node.content ?? []).flatMap(headingTexts);
  const { level } = node.attrs;
  return (node.content ?? []).flatMap((part) =>
    part.type === "text" ? [{ level, marks: part.marks }] : [],
  );
}
