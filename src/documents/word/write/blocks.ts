// The blocks of a document, in its body, in quotes, in list items and in table cells.

import { headingBookmark } from "../../model/references";
import type {
  BlockNode,
  BulletListNode,
  CodeBlockNode,
  HeadingNode,
  OrderedListNode,
  ParagraphNode,
} from "../../model/rich-document";
import { writeInline } from "./inline";
import { word } from "./markup";
import {
  numbering,
  paragraph,
  paragraphFormat,
  paragraphLines,
  type Surroundings,
} from "./paragraphs";
import { writePicture } from "./pictures";
import { runFormat } from "./run-properties";
import { writeBibliography, writeContents } from "./reference-blocks";
import type { Room } from "./section";
import { writeTable } from "./tables";
import type { Writing } from "./writing";

type BlockPlace = Surroundings & Room;

/** The last numbered list among the blocks, and the number with which another one goes on. */
type Numbered = { numbered: { list: number; next: number } };

export function writeBlocks(
  blocks: readonly BlockNode[] = [],
  place: BlockPlace,
  writing: Writing,
): string {
  const around = { ...place, numbered: { list: 0, next: 0 } };
  let markup = "";
  for (const block of blocks) {
    const next = writeBlock(block, around, writing);
    // Word makes one table of two that touch.
    if (next.startsWith("<w:tbl>") && markup.endsWith("</w:tbl>")) markup += "<w:p/>";
    markup += next;
  }
  return markup;
}

function writeBlock(block: BlockNode, place: BlockPlace & Numbered, writing: Writing): string {
  switch (block.type) {
    case "paragraph":
    case "heading":
    case "codeBlock":
      return writeTextBlock(block, place, writing);
    case "blockquote":
      // The same item goes on inside the quote.
      return writeBlocks(block.content, { ...place, quotes: place.quotes + 1 }, writing);
    case "bulletList":
    case "orderedList":
      return writeList(block, place, writing);
    case "table":
      return writeTable(block, place.width, (content, width) =>
        writeBlocks(content, { quotes: 0, width, height: place.height }, writing),
      );
    case "image":
      return writePicture(block, place, writing);
    case "pageBreak":
      return `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
    case "horizontalRule":
      return paragraph({ pBdr: paragraphLines.rule }, "");
    case "tableOfContents":
      return writeContents(block.attrs.levels, writing);
    case "bibliography":
      return writeBibliography(writing);
  }
}

function writeTextBlock(
  block: ParagraphNode | HeadingNode | CodeBlockNode,
  place: BlockPlace,
  writing: Writing,
): string {
  const format = {
    ...paragraphFormat(block.attrs, place),
    rPr: block.content?.length ? undefined : runFormat(block.marks),
  };
  const content = writeInline(block.content, writing);
  if (block.type === "paragraph") return paragraph(format, content);
  if (block.type === "codeBlock") return paragraph({ ...format, pStyle: { val: "Code" } }, content);
  const id = (writing.counts.headings += 1);
  const start = word("bookmarkStart", { id, name: headingBookmark(id) });
  const pStyle = { val: `Heading${block.attrs.level}` };
  return paragraph({ ...format, pStyle }, start + content + word("bookmarkEnd", { id }));
}

// ── Lists ────────────────────────────────────────────────────────────────────

const takesNumber = new Set(["paragraph", "heading", "codeBlock", "blockquote"]);

/** Behind a remark, a list stays the same one, so that its numbers follow those above in Word, too. */
function writeList(
  list: BulletListNode | OrderedListNode,
  { numbered, ...place }: BlockPlace & Numbered,
  writing: Writing,
): string {
  const level = place.item ? place.item.level + 1 : 0;
  const items = list.content ?? [];
  const ordered = list.type === "orderedList";
  const start = (ordered && list.attrs?.start) || 1;
  const goesOn = ordered && start === numbered.next;
  const id = goesOn ? numbered.list : writing.lists.add({ ordered, start, level });
  if (ordered) Object.assign(numbered, { list: id, next: start + items.length });
  return items
    .map(({ content = [] }) => {
      const item = { list: id, level, isNumbered: false };
      const hasText = content.length > 0 && takesNumber.has(content[0].type);
      if (hasText) return writeBlocks(content, { ...place, item }, writing);
      // The number needs a paragraph to stand in.
      const number = paragraph({ numPr: numbering(item) }, "");
      return (
        number + writeBlocks(content, { ...place, item: { ...item, isNumbered: true } }, writing)
      );
    })
    .join("");
}
