// Makes plain paragraphs of the selected ones, outside lists and quotations. It is one step: the
// toolkit takes two for each, which is seconds for thousands.

import { Fragment, type Node, type ResolvedPos } from "@tiptap/pm/model";
import { AllSelection, TextSelection, type Transaction } from "@tiptap/pm/state";
import { isList } from "./join-lines";
import { paragraphText } from "./set-paragraph-style";

const framing = new Set(["bulletList", "orderedList", "listItem", "blockquote"]);

type Range = { from: number; to: number };

/** Tells whether it could: selected cells are left to the toolkit. */
export function clearBlocks(tr: Transaction): boolean {
  const { doc, selection } = tr;
  const isAll = selection instanceof AllSelection;
  if (!isAll && !(selection instanceof TextSelection)) return false;
  const { $from, $to } = selection;
  const [first, last] = [$from.index(0), $to.indexAfter(0)];
  const [start, end] = [$from.posAtIndex(first, 0), $to.posAtIndex(last, 0)];
  const before = doc.children.slice(first, last);
  const after = plainBlocks(before, start, selection);
  if (isSame(before, after)) return true;

  const starts = textStarts(doc, start, end);
  tr.replaceWith(start, end, after);
  if (isAll) return !!tr.setSelection(new AllSelection(tr.doc));
  // The paragraphs are the same ones, each in its new place.
  const newStarts = textStarts(tr.doc, start, end + tr.doc.content.size - doc.content.size);
  const moved = ({ pos, parentOffset }: ResolvedPos) =>
    newStarts[starts.indexOf(pos - parentOffset)]! + parentOffset;
  tr.setSelection(TextSelection.create(tr.doc, moved(selection.$anchor), moved(selection.$head)));
  return true;
}

/** Blocks that follow each other from a position on, without what stood around the selected ones. */
function plainBlocks(blocks: readonly Node[], start: number, selected: Range): Node[] {
  return piecesOf(blocks, start, selected).map(({ block }) => block);
}

/** What isn't free stays in the list or quotation where it is. */
type Piece = { block: Node; isFree: boolean };

function piecesOf(blocks: readonly Node[], start: number, { from, to }: Range): Piece[] {
  let next = start;
  return blocks.flatMap((block) => {
    const pos = next;
    next += block.nodeSize;
    const isSelected = next > from && pos < to;
    return isSelected ? freePieces(block, pos, { from, to }) : [{ block, isFree: false }];
  });
}

function freePieces(block: Node, pos: number, selected: Range): Piece[] {
  const { type, children } = block;
  if (block.isTextblock) return [{ block: plainParagraph(block), isFree: true }];
  if (!framing.has(type.name)) {
    const content = plainBlocks(children, pos + 1, selected);
    const isPlain = isSame(children, content);
    return [{ block: isPlain ? block : block.copy(Fragment.from(content)), isFree: true }];
  }
  const pieces: Piece[] = [];
  let framed: Node[] = [];
  const endFrame = () => {
    if (framed.length > 0) pieces.push(...inFrame(block, framed));
    framed = [];
  };
  for (const piece of piecesOf(children, pos + 1, selected)) {
    if (!piece.isFree) framed.push(piece.block);
    else {
      endFrame();
      pieces.push(piece);
    }
  }
  endFrame();
  return pieces;
}

/** A list whose item has lost its text stands by itself: the item would show a bullet without any. */
function inFrame(frame: Node, blocks: readonly Node[]): Piece[] {
  if (frame.type.name === "listItem" && isList(blocks[0]))
    return blocks.map((block) => ({ block, isFree: true }));
  return [{ block: frame.copy(Fragment.from(blocks)), isFree: false }];
}

function plainParagraph(block: Node): Node {
  const { paragraph } = block.type.schema.nodes;
  if (block.hasMarkup(paragraph!, null, block.marks)) return block;
  return paragraph!.create(null, paragraphText(block), block.marks);
}

function isSame(before: readonly Node[], after: readonly Node[]): boolean {
  return before.length === after.length && before.every((block, i) => block === after[i]);
}

/** Where the text of each paragraph begins. */
function textStarts(doc: Node, from: number, to: number): number[] {
  const starts: number[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isTextblock) starts.push(pos + 1);
    return !node.isTextblock;
  });
  return starts;
}
