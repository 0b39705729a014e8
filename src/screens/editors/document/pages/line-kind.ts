// Paragraphs whose text is all of one font have the same lines, wherever these break. So
// most paragraphs of a document need no measuring of their own.

import type { Node } from "@tiptap/pm/model";
import { paragraphLineSpacing } from "../../../../documents/model/line-spacing";

/**
 * Everything that decides the height and baseline of the lines. Nothing where that depends
 * on what stands in the first line.
 */
export function lineKind(block: Node): string | undefined {
  const { rule, multiple, points } = paragraphLineSpacing(block.attrs);
  // Such lines grow with letters that come from another font.
  if (rule === "atLeast") return undefined;

  const fonts = new Set<string>();
  const faces = new Set<string>(); // bold and italic letters keep the baseline of their font
  for (const node of block.children) {
    if (!node.isText && node.type.name !== "hardBreak") return undefined;
    let font = "";
    let face = "";
    for (const { type, attrs } of node.marks) {
      if (type.name === "superscript" || type.name === "subscript") return undefined;
      if (type.name === "textStyle") font += `${attrs.fontFamily},${attrs.fontSize}`;
      if (type.name === "code") font += "code";
      if (type.name === "bold" || type.name === "italic") face += type.name;
    }
    fonts.add(font);
    faces.add(face);
  }
  if (fonts.size > 1) return undefined;
  return [block.type.name, block.attrs.level, rule, multiple, points, ...fonts, ...faces].join("|");
}
