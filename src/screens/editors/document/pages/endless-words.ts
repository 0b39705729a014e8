// Letters and words that are too long for a browser stand on the page in short pieces, each
// laid out by itself. As a whole, they would hold up the window for minutes.

import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { endlessPieces, pieceStyle } from "../../../../core/model/text/strangers-text";

type Piece = { from: number; to: number };

export const EndlessWords = Extension.create({
  name: "endlessWords",
  addProseMirrorPlugins() {
    const decorations = ({ doc }: { doc: Node }) => {
      const pieces = piecesIn(doc);
      if (pieces.length === 0) return null;
      return DecorationSet.create(
        doc,
        pieces.map(({ from, to }) => Decoration.inline(from, to, { style: pieceStyle })),
      );
    };
    return [new Plugin({ props: { decorations } })];
  },
});

const known = new WeakMap<Node, readonly Piece[]>();
const none: readonly Piece[] = [];
const shortest = 300; // letters, below which no text is looked at

/** By their places in the node's content. */
function piecesIn(node: Node): readonly Piece[] {
  if (node.content.size < shortest) return none;
  let pieces = known.get(node);
  if (!pieces) known.set(node, (pieces = node.isTextblock ? piecesOfText(node) : below(node)));
  return pieces;
}

function below(node: Node): readonly Piece[] {
  const all: Piece[] = [];
  node.forEach((child, offset) => {
    for (const { from, to } of piecesIn(child))
      all.push({ from: offset + 1 + from, to: offset + 1 + to });
  });
  return all.length > 0 ? all : none;
}

function piecesOfText(block: Node): readonly Piece[] {
  const text = block.textBetween(0, block.content.size, "", "\ufffc");
  const pieces = endlessPieces(text);
  return pieces.length > 0 ? pieces : none;
}
