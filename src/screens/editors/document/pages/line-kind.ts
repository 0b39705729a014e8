// Paragraphs with the same line rule and the same fonts have the same lines, wherever these
// break. So most paragraphs of a document need no measuring of their own.

import type { Mark, Node } from "@tiptap/pm/model";
import { paragraphLineSpacing } from "../../../../documents/model/line-spacing";
import { emptyStyle } from "../schema/empty-look";

const kinds = new WeakMap<Node, string>();

/** Everything that decides the height and baseline of the lines in one review display. */
export function lineKind(block: Node): string {
  let kind = kinds.get(block);
  if (kind === undefined) kinds.set(block, (kind = workOutKind(block)));
  return kind;
}

function workOutKind(block: Node): string {
  const { rule, multiple, points } = paragraphLineSpacing(block.attrs);
  const fonts = [emptyStyle(block)];
  for (let i = 0; i < block.childCount; i += 1) {
    const font = fontOf(block.child(i).marks);
    if (font && !fonts.includes(font)) fonts.push(font);
  }
  const { type, attrs } = block;
  return `${type.name}${attrs.level}|${rule}|${multiple}|${points}|${fonts.sort().join("|")}`;
}

/** Nothing for the paragraph's own font, which always counts. */
function fontOf(marks: readonly Mark[]): string {
  let font = "";
  let revision = "";
  for (const { type, attrs } of marks)
    switch (type.name) {
      case "textStyle":
        font += `${attrs.fontFamily ?? ""},${attrs.fontSize ?? ""};`;
        break;
      case "code":
      case "superscript":
      case "subscript":
      case "bold":
      case "italic":
        font += `${type.name};`;
        break;
      // A review display may hide the text, which then doesn't count.
      case "insertion":
      case "deletion":
        revision = type.name;
    }
  return font && font + revision;
}
