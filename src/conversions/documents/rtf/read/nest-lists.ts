// Makes nested lists of paragraphs that only know their list and level.

import type {
  BlockNode,
  CellNode,
  ListItemNode,
  TableNode,
} from "../../../../documents/model/rich-document";
import { largestStart, refuseList } from "./list-tables";

export type ListMark =
  | { kind: "continuation"; level: number } // a further paragraph of the item before it
  | ItemMark;

type ItemMark = {
  kind: "item";
  ls: number; // the list's index in the file
  level: number; // 0 to 8
  type: "orderedList" | "bulletList";
  number: number;
};

/** A list that may go on, with the content of its last item. */
type OpenList = { ls: number; type: string; items: ListItemNode[]; lastItem: BlockNode[] };

/** The lists of a table's cell are its own. */
export function nestLists(
  blocks: readonly BlockNode[],
  marks: ReadonlyMap<object, ListMark>,
): BlockNode[] {
  const result: BlockNode[] = [];
  const open: OpenList[] = []; // one for each level
  for (const block of blocks) {
    const mark = marks.get(block);
    if (!mark) {
      open.length = 0;
      result.push(block.type === "table" ? withNestedCells(block, marks) : block);
      continue;
    }
    const { level } = mark;
    if (mark.kind === "continuation") {
      if (level >= open.length) refuseList("continuation has no preceding item");
      open.length = level + 1;
      open[level]!.lastItem.push(block);
      continue;
    }
    if (level > open.length) refuseList("starts with an orphaned nested level");
    open.length = Math.min(open.length, level + 1);
    let list = open[level];
    if (list?.ls !== mark.ls || list.type !== mark.type) {
      list = { ls: mark.ls, type: mark.type, items: [], lastItem: [] };
      (open[level - 1]?.lastItem ?? result).push(listNode(mark, list.items));
      open[level] = list;
    }
    list.lastItem = [block];
    list.items.push({ type: "listItem", content: list.lastItem });
  }
  return result;
}

function listNode({ type, number }: ItemMark, content: ListItemNode[]): BlockNode {
  if (type === "bulletList") return { type, content };
  if (number > largestStart) refuseList("continued list start exceeds its editable limit");
  return { type, attrs: { start: number }, content };
}

function withNestedCells(table: TableNode, marks: ReadonlyMap<object, ListMark>): TableNode {
  const nested = (cell: CellNode) => ({ ...cell, content: nestLists(cell.content ?? [], marks) });
  return {
    ...table,
    content: table.content?.map((row) =>
      row.content ? { ...row, content: row.content.map(nested) } : row,
    ),
  };
}
