// Finds text in a document, whatever its letter case. A match lies within one block.
// Breaks, notes and citations are no text, and neither is what the review display hides, so a
// match may run across them.

import type { Node } from "@tiptap/pm/model";
import type { FoundText } from "../edits/replace-text";
import { hiddenMark, isHidden } from "../tracking/hidden-text";

export function findText(doc: Node, query: string): FoundText[] {
  if (!query) return [];
  const pattern = new RegExp(literally(query), "gi");
  const matches: FoundText[] = [];
  const hidden = hiddenMark(doc);
  doc.descendants((block, pos) => {
    if (!block.isTextblock) return true;
    const shown = block.children.map((node) => (isHidden(node, hidden) ? "" : (node.text ?? "")));
    const found = [...shown.join("").matchAll(pattern)];
    if (found.length === 0) return false;
    const positions = textPositions(block, pos + 1, shown);
    for (const { 0: text, index } of found) {
      const from = positions[index]!;
      const to = positions[index + text.length - 1]! + 1;
      const { content } = block.content.cut(from - pos - 1, to - pos - 1);
      matches.push({ from, to, content });
    }
    return false;
  });
  return matches;
}

function literally(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
}

/** Where each character of the block's text stands. `texts` are those of its nodes. */
function textPositions(block: Node, start: number, texts: readonly string[]): number[] {
  const positions: number[] = [];
  block.forEach((_, offset, index) => {
    for (let i = 0; i < texts[index]!.length; i += 1) positions.push(start + offset + i);
  });
  return positions;
}
