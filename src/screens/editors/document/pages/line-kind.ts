// Paragraphs whose text is all of one font have the same lines, wherever these break. So
// most paragraphs of a document need no measuring of their own.

import type { Mark, Node } from "@tiptap/pm/model";
import { paragraphLineSpacing } from "../../../../documents/model/line-spacing";

const kinds = new WeakMap<Node, string | undefined>();

/**
 * Everything that decides the height and baseline of the lines. Nothing where that depends
 * on what stands in the first line.
 */
export function lineKind(block: Node): string | undefined {
  if (!kinds.has(block)) kinds.set(block, workOutKind(block));
  return kinds.get(block);
}

function workOutKind(block: Node): string | undefined {
  const { rule, multiple, points } = paragraphLineSpacing(block.attrs);
  // Such lines grow with letters that come from another font.
  if (rule === "atLeast") return undefined;

  let font: string | undefined;
  let faces = ","; // bold and italic letters keep the baseline of their font
  for (let i = 0; i < block.childCount; i += 1) {
    const own = fontOf(block.child(i).marks);
    if (font !== undefined && font !== own.font) return undefined;
    font = own.font;
    if (!faces.includes(`,${own.face},`)) faces += `${own.face},`;
  }
  const { type, attrs } = block;
  return [type.name, attrs.level, rule, multiple, points, font, faces].join("|");
}

const plain = { font: "", face: "" };

function fontOf(marks: readonly Mark[]): { font: string; face: string } {
  if (marks.length === 0) return plain;
  let { font, face } = plain;
  for (const { type, attrs } of marks)
    switch (type.name) {
      case "textStyle":
        font += `${attrs.fontFamily ?? ""},${attrs.fontSize ?? ""}`;
        break;
      case "code":
        font += "code";
        break;
      // Raised and lowered text leaves the lines as they are, but is smaller.
      case "superscript":
      case "subscript":
        face += "s";
        break;
      case "bold":
        face += "b";
        break;
      case "italic":
        face += "i";
    }
  return { font, face };
}
