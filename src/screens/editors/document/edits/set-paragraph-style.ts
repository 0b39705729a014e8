import type { Transaction } from "@tiptap/pm/state";
import type { FullLayout } from "../../../../documents/model/layout";
import type { OpenDocument } from "../open-document";
import { edit } from "./edit";

/**
 * Makes headings of the selected paragraphs, or plain text at level 0. Alignment and spacing
 * stay, which the toolkit's own command drops from several paragraphs.
 */
export function setParagraphStyle(document: OpenDocument, level: number): void {
  const { heading, paragraph } = document.editor.schema.nodes;
  const { defaultSize } = document.editor.state.doc.attrs.pageLayout as FullLayout;
  edit(document)
    .command(({ tr }) => {
      for (const { $from, $to } of tr.selection.ranges) {
        tr.setBlockType($from.pos, $to.pos, level ? heading! : paragraph!, ({ attrs }) => ({
          ...attrs,
          level,
        }));
        if (!level || !defaultSize) continue;
        tr.doc.nodesBetween($from.pos, $to.pos, (block, pos) => {
          if (block.type === heading) takeSizeOfHeading(tr, pos, pos + block.nodeSize, defaultSize);
        });
      }
      return true;
    })
    .run();
}

/**
 * Text from Word files names its size also where nobody chose one. It would keep a heading as
 * small as the paragraph was.
 */
function takeSizeOfHeading(tr: Transaction, from: number, to: number, defaultSize: number) {
  tr.doc.nodesBetween(from, to, (node, pos) => {
    const mark = node.marks.find(({ type }) => type.name === "textStyle");
    if (mark?.attrs.fontSize !== `${defaultSize}pt`) return;
    const attrs = { ...mark.attrs, fontSize: null };
    const isEmpty = Object.values(attrs).every((value) => value === null);
    const end = pos + node.nodeSize;
    if (isEmpty) tr.removeMark(pos, end, mark);
    else tr.addMark(pos, end, mark.type.create(attrs));
  });
}
