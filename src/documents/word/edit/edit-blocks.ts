// Changes the blocks of the body, or of a table cell, of an imported Word file. What was not
// edited keeps its elements.

import { NS } from "../../../core/office/office-xml";
import {
  child,
  childrenNamed,
  copyNode,
  descendants,
  elements,
  isElement,
  setChildren,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { sameNode } from "../../model/canonical";
import type { BlockNode, TableNode } from "../../model/rich-document";
import { childValue } from "../import/word-values";
import type { Room } from "../write/section";
import { writeTable } from "../write/tables";
import { editedPicture } from "./edit-pictures";
import { editedParagraph, setPlace, type ListPlace } from "./edit-paragraph";
import { NotInPlace, type Editing, type OldBlock } from "./editing";
import { isTextBlock, leafBlocks, startOf, type Leaf } from "./file-blocks";
import { matchLeaves } from "./match-leaves";
import { newElement, newTable } from "./new-elements";
import { isSameFormat, paragraphFormat } from "./paragraph-format";

/** The blocks of one place, three times, and the room for pictures and tables there. */
type Versions = {
  saved: readonly BlockNode[]; // when the file was saved or opened
  imported: readonly BlockNode[]; // as the file alone says it
  edited: readonly BlockNode[];
  room: Room;
};

export function editBlocks(container: XmlElement, versions: Versions, editing: Editing): void {
  const old = oldBlocks(container, versions);
  const leaves = leafBlocks(versions.edited);
  const matches = matchLeaves(
    old.map(({ leaf }) => leaf),
    leaves,
  );
  const owners = ownersOf(matches, old.length);
  matches.forEach((match, index) => {
    if (match !== undefined) rememberList(leaves[index], old[match], editing);
  });

  const kept = new Set(matches);
  if (old.some(({ element }, index) => !kept.has(index) && isCommented(element)))
    editing.hasOtherAnchors = true;

  const used = new Set<OldBlock>();
  let last = 0; // the old block that the new ones have reached
  const blocks = leaves.map((leaf, index) => {
    const match = matches[index];
    if (match !== undefined) {
      last = match;
      return old[match].element;
    }
    const owner = owners[index] === undefined ? undefined : old[owners[index]];
    const isOwn = owner !== undefined && !used.has(owner);
    if (owner) used.add(owner);
    const around = { owner, isOwn, near: nearby(old, last), room: versions.room };
    return changedBlock(leaf, around, editing);
  });
  const isBefore = (part: XmlElement) => part.local === "tcPr";
  const others = elements(container).filter((part) => !isBlock(part));
  setChildren(container, [
    ...others.filter(isBefore),
    ...blocks,
    ...others.filter((part) => !isBefore(part)),
  ]);
}

const isCommented = (element: XmlElement) =>
  ["commentRangeStart", "commentRangeEnd", "commentReference"].some(
    (name) => descendants(element, NS.word, name).length > 0,
  );

const isBlock = (part: XmlElement) =>
  isElement(part, NS.word, "p") || isElement(part, NS.word, "tbl");

/** The blocks of a body or cell with their elements. */
export function oldBlocks(
  container: XmlElement,
  { saved, imported }: Pick<Versions, "saved" | "imported">,
): OldBlock[] {
  const blocks = elements(container).filter(isBlock);
  if (blocks.length === 0) return []; // a new file of some programs: the model gives it a line
  const leaves = leafBlocks(saved);
  const read = leafBlocks(imported);
  if (leaves.length !== blocks.length || read.length !== blocks.length)
    throw new NotInPlace("The file has other blocks than the document.");
  return blocks.map((element, index) => ({
    element,
    leaf: leaves[index],
    imported: read[index].block,
  }));
}

/** Which old block stood where a changed one stands, if there was any. */
function ownersOf(matches: readonly (number | undefined)[], count: number) {
  const ends: number[] = []; // the next old block that is still there
  let end = count;
  for (let index = matches.length - 1; index >= 0; index -= 1) {
    end = matches[index] ?? end;
    ends[index] = end;
  }
  let next = 0; // the first old block that may own one
  return matches.map((match, index) => {
    if (match !== undefined) {
      next = match + 1;
      return undefined;
    }
    const owner = next < ends[index] ? next : undefined;
    // The last one of a stretch may have been parted.
    if (next < ends[index] - 1) next += 1;
    return owner;
  });
}

// ── One block ────────────────────────────────────────────────────────────────

type Around = {
  owner: OldBlock | undefined;
  isOwn: boolean; // not a second part of the owner
  near: readonly OldBlock[]; // other blocks, the nearest first
  room: Room;
};

function changedBlock(leaf: Leaf, around: Around, editing: Editing): XmlElement {
  const { owner, isOwn, near, room } = around;
  const { block, lists } = leaf;
  if (isTextBlock(block)) {
    const place = listPlace(leaf, owner, editing);
    const known = [...(owner ? [owner] : []), ...near];
    const source =
      known.find((old) => isAlike(old.leaf, leaf)) ?? known.find((old) => isAkin(old.leaf, leaf));
    return editedParagraph({ block, lists }, { source, owner, isOwn, place }, editing);
  }
  const moved = near.find((old) => sameNode(old.leaf.block, block));
  if (moved) return copyNode(moved.element);
  if (block.type === "table") return editedTable(block, { owner, room }, editing);
  const picture = owner && block.type === "image" && editedPicture(owner, block);
  return picture || newElement(block, room, editing.files);
}

const mostNearby = 20; // blocks on each side, to take a look from

function nearby(old: readonly OldBlock[], at: number): OldBlock[] {
  const before = old.slice(Math.max(0, at + 1 - mostNearby), at + 1);
  return [...before.reverse(), ...old.slice(at + 1, at + 1 + mostNearby)];
}

/** Whether both are headings of one level, items, or plain paragraphs. */
function isAkin({ block: one, lists }: Leaf, { block: other, lists: otherLists }: Leaf): boolean {
  const level = ({ attrs }: typeof one) => (attrs as { level?: number } | undefined)?.level;
  return (
    one.type === other.type &&
    level(one) === level(other) &&
    lists.length > 0 === otherLists.length > 0
  );
}

function isAlike(one: Leaf, other: Leaf): boolean {
  const isItem = one.lists.length > 0;
  const format = ({ block }: Leaf) =>
    paragraphFormat(isTextBlock(block) ? block.attrs : {}, { isItem });
  return isAkin(one, other) && isSameFormat(format(one), format(other));
}

// ── Lists ────────────────────────────────────────────────────────────────────

/** The second part of a list would count on in the file, where it begins anew on the page. */
function rememberList({ lists }: Leaf, { element }: OldBlock, editing: Editing): void {
  const list = lists.at(-1);
  const { numbering } = editing.formatting.ofParagraph(element).paragraph;
  if (!list || !numbering) return;
  const { id, level } = numbering;
  if (!editing.lists.has(list)) {
    const ordered = list.type === "orderedList";
    const start = startOf(list);
    const isPart = [...editing.lists].some(([other, its]) => its === id && startOf(other) >= start);
    const beginsAnew = ordered && lists.length === 1 && isPart;
    editing.lists.set(list, beginsAnew ? editing.newLists.add({ ordered, start, level }) : id);
  }
  const now = editing.lists.get(list)!;
  if (now !== id) setPlace(element, { id: now, level }, editing);
}

function listPlace(
  { lists }: Leaf,
  owner: OldBlock | undefined,
  editing: Editing,
): ListPlace | undefined {
  const list = lists.at(-1);
  if (!list) return undefined;
  const level = Math.min(lists.length - 1, 8);
  const ordered = list.type === "orderedList";
  const { first = list } = list;
  const start = startOf(list);
  const isSuch = (id: string | undefined) => {
    const definition = id !== undefined && editing.numbering(id, level);
    if (!definition || definition === "none") return false;
    return definition.ordered === ordered && definition.start === start;
  };

  let id = editing.lists.get(list) ?? editing.lists.get(first);
  if (id === undefined) {
    const known = [...editing.lists];
    const below = known.find(([other]) => other.first === list)?.[1];
    const old = owner && editing.formatting.ofParagraph(owner.element).paragraph.numbering?.id;
    const free = known.some(([, taken]) => taken === old) ? undefined : old;
    const around = editing.lists.get(lists.at(-2)!);
    id = [below, free, around].find(isSuch) ?? editing.newLists.add({ ordered, start, level });
  }
  editing.lists.set(list, id);
  return { id, level };
}

// ── Tables ───────────────────────────────────────────────────────────────────

/** The old table, or a new one where more than the content of cells was edited. */
function editedTable(
  table: TableNode,
  { owner, room: { width, height } }: Pick<Around, "owner" | "room">,
  editing: Editing,
): XmlElement {
  const cells = cellsOf(table);
  const rooms: Room[] = [];
  const markup = writeTable(table, width, (_, width) => {
    rooms.push({ width, height });
    return "";
  });
  const old = owner && oldCells(owner, table);
  const element = old ? copyNode(owner.element) : newTable(markup);
  wordCells(element).forEach((cell, at) => {
    const edited = cells[at].content ?? [];
    const room = rooms[at];
    if (!old) {
      setChildren(
        cell,
        elements(cell).filter((part) => !isBlock(part)),
      );
      editBlocks(cell, { saved: [], imported: [], edited, room }, editing);
    } else if (!sameNode(old[at].saved, cells[at])) {
      const [saved = [], imported = []] = [old[at].saved.content, old[at].imported.content];
      editBlocks(cell, { saved, imported, edited, room }, editing);
    }
  });
  return element;
}

/** Those of the table that was there, unless it had others. */
function oldCells({ element, leaf, imported }: OldBlock, table: TableNode) {
  if (leaf.block.type !== "table" || imported.type !== "table") return undefined;
  if (!sameNode(emptied(leaf.block), emptied(table))) return undefined;
  const [saved, read] = [leaf.block, imported].map(cellsOf);
  if (read.length !== saved.length || wordCells(element).length !== saved.length) return undefined;
  return saved.map((cell, at) => ({ saved: cell, imported: read[at] }));
}

const emptied = (table: TableNode): TableNode => ({
  ...table,
  content: table.content?.map((row) => ({
    ...row,
    content: row.content?.map((cell) => ({ ...cell, content: [] })),
  })),
});

/** Without those that only continue one above. */
export function wordCells(table: XmlElement): XmlElement[] {
  return childrenNamed(table, NS.word, "tr")
    .flatMap((row) => childrenNamed(row, NS.word, "tc"))
    .filter((cell) => !isContinuation(cell));
}

export const cellsOf = (table: TableNode) =>
  (table.content ?? []).flatMap((row) => row.content ?? []);

function isContinuation(cell: XmlElement): boolean {
  const properties = child(cell, NS.word, "tcPr");
  return (
    child(properties, NS.word, "vMerge") !== undefined &&
    childValue(properties, "vMerge") !== "restart"
  );
}
