// Finds text in a document, whatever its letter case. A match lies within one block.
// Breaks, notes and citations are no text, so a match may run across them.

import type { Node } from "@tiptap/pm/model";

/** Positions of the editor. */
export type Match = { from: number; to: number };

export function findText(doc: Node, query: string): Match[] {
  if (!query) return [];
  const pattern = new RegExp(literally(query), "gi");
  const matches: Match[] = [];
  doc.descendants((block, pos) => {
    if (!block.isTextblock) return true;
    const found = [...block.textContent.matchAll(pattern)];
    if (found.length === 0) return false;
    const positions = textPositions(block, pos + 1);
    for (const { 0: text, index } of found)
      matches.push({ from: positions[index]!, to: positions[index + text.length - 1]! + 1 });
    return false;
  });
  return matches;
}

function literally(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
}

/** Where each character of the block's text stands. */
function textPositions(block: Node, start: number): number[] {
  const positions: number[] = [];
  block.forEach((node, offset) => {
    for (let i = 0; i < (node.text?.length ?? 0); i += 1) positions.push(start + offset + i);
  });
  return positions;
}
