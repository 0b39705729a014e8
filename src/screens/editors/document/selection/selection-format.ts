// How the selected text looks, for everything in the ribbon that shows it. It is worked
// out once for each state of the editor, in one walk.

import type { Mark, Node, ResolvedPos } from "@tiptap/pm/model";
import { NodeSelection, TextSelection, type EditorState } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import type {
  ParagraphAttributes,
  TextStyleAttributes,
} from "../../../../documents/model/rich-document";
import { revisionTypes } from "../../../../documents/review/tracked-changes";

export type SelectionFormat = {
  /** The marks that all of the text has, by name. */
  marks: ReadonlySet<string>;
  /** Colours, font and size of its first character. */
  textStyle: TextStyleAttributes;
  /** Its first paragraph or other block of text. */
  block: ParagraphAttributes & { textAlign?: string | null };
  headingLevel: number; // 0 outside headings
  /** The kinds of blocks that hold it: lists, tables. */
  around: ReadonlySet<string>;
  picture: Node | undefined;
  /** The tracked change of its first character. */
  change: Mark | undefined;
};

const formats = new WeakMap<EditorState, SelectionFormat>();

export function selectionFormat(state: EditorState): SelectionFormat {
  const known = formats.get(state);
  if (known) return known;
  const format = readFormat(state);
  formats.set(state, format);
  return format;
}

function readFormat(state: EditorState): SelectionFormat {
  const { selection, storedMarks } = state;
  const { $from } = selection;
  const { first, shared, block } = selection.empty
    ? { first: $from.marks(), shared: names(storedMarks ?? $from.marks()), block: $from.parent }
    : selected(state);
  const next = (selection.empty && storedMarks) || first;
  const node = selection instanceof NodeSelection ? selection.node : undefined;
  // Selected cells begin outside their text, and so outside its lists.
  const $text =
    selection instanceof CellSelection ? TextSelection.between($from, selection.$to).$from : $from;
  return {
    marks: shared,
    textStyle: next.find((mark) => mark.type.name === "textStyle")?.attrs ?? {},
    block: block?.attrs ?? {},
    headingLevel: block?.type.name === "heading" ? block.attrs.level : 0,
    around: new Set(kindsAround($text)),
    picture: node?.type.name === "image" ? node : undefined,
    change: first.find((mark) => revisionTypes.has(mark.type.name)),
  };
}

export function kindsAround($pos: ResolvedPos): string[] {
  return Array.from({ length: $pos.depth + 1 }, (_, i) => $pos.node(i).type.name);
}

function selected({ doc, selection }: EditorState) {
  let first: readonly Mark[] | undefined;
  let shared: ReadonlySet<string> | undefined;
  let block: Node | undefined;
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node) => {
      if (node.isTextblock) block ??= node;
      if (node.isInline) first ??= node.marks;
      if (node.isText) shared = shared ? both(shared, node.marks) : names(node.marks);
      // Once the text has nothing in common, the rest of it can't change that.
      return shared?.size !== 0;
    });
  return { first: first ?? [], shared: shared ?? new Set<string>(), block };
}

function names(marks: readonly Mark[]): ReadonlySet<string> {
  return new Set(marks.map((mark) => mark.type.name));
}

function both(shared: ReadonlySet<string>, marks: readonly Mark[]): ReadonlySet<string> {
  const isSame = shared.size === marks.length && marks.every((mark) => shared.has(mark.type.name));
  if (isSame) return shared;
  return new Set(marks.map((mark) => mark.type.name).filter((name) => shared.has(name)));
}
