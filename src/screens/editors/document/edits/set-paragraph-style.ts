import type { Editor } from "@tiptap/core";
import { Fragment, type Node } from "@tiptap/pm/model";
import type { FullLayout } from "../../../../documents/model/layout";
import { withBreaks } from "../model/to-editor";
import { edit } from "./edit";
import { changeParagraphs } from "./set-paragraphs";

/** Makes headings of the selected paragraphs, or plain text at level 0. Their settings stay. */
export function setParagraphStyle(document: { editor: Editor }, level: number): void {
  const { nodes } = document.editor.schema;
  const type = level ? nodes.heading! : nodes.paragraph!;
  const { defaultSize } = document.editor.state.doc.attrs.pageLayout as FullLayout;
  const styled = (block: Node) => {
    const text = paragraphText(block);
    const content = level ? withSizeOfHeading(text, defaultSize) : text;
    const emptyLook = type === block.type ? block.attrs.emptyLook : null;
    const changed = type.create({ ...block.attrs, level, emptyLook }, content, block.marks);
    return changed.eq(block) ? block : changed;
  };
  edit(document)
    .command(({ tr }) => !!changeParagraphs(tr, styled))
    .run();
}

/** For a paragraph or heading. Only program text has its lines in the text itself. */
export function paragraphText({ type, content }: Node): Fragment {
  if (!type.spec.code) return content;
  return Fragment.from(
    content.content.flatMap((node) =>
      node.isText ? withBreaks(node.text!, node.marks, node.type.schema) : [node],
    ),
  );
}

/**
 * Text from Word files names its size also where nobody chose one. It would keep a heading as
 * small as the paragraph was.
 */
function withSizeOfHeading(content: Fragment, defaultSize: number | undefined): Fragment {
  return Fragment.from(
    content.content.map((node) => {
      const mark = node.marks.find(({ type }) => type.name === "textStyle");
      if (!defaultSize || mark?.attrs.fontSize !== `${defaultSize}pt`) return node;
      const attrs = { ...mark.attrs, fontSize: null };
      const isEmpty = Object.values(attrs).every((value) => value === null);
      const others = mark.removeFromSet(node.marks);
      return node.mark(isEmpty ? others : mark.type.create(attrs).addToSet(others));
    }),
  );
}
