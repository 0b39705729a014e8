// The marks that tie a comment to the text it is about.

import type { Mark, RichDocumentNode } from "../../../../documents/model/rich-document";
import { vbaFailure } from "../../../runtime/values/failures";
import type { DocumentRun } from "../document-run";
import { changeMarks, withMarks } from "../text/mark-text";
import { paragraphMark, pieceAt } from "../text/story";
import type { Span } from "../word-object";

/** Ties the comment to the text of the span. It must begin and end in text. */
export function annotate(run: DocumentRun, { start, end }: Span, id: number): void {
  const { story } = run;
  while (end > start && story.text[end - 1] === paragraphMark) end -= 1;
  const isText = (position: number) => pieceAt(story, position).node?.type === "text";
  if (end === start || !isText(start) || !isText(end - 1))
    throw vbaFailure(
      "Collapsed comments and comment anchors ending on paragraph marks are not implemented yet.",
    );
  changeMarks(run, { start, end }, (marks) => [...marks, { type: "comment", attrs: { id } }]);
  run.replaceAnnotations(run.model.doc);
}

export function removeAnnotations(run: DocumentRun, ids: ReadonlySet<number>): void {
  const isRemoved = (mark: Mark) => mark.type === "comment" && ids.has(mark.attrs.id);

  function without<Node extends RichDocumentNode>(node: Node): Node {
    run.tick();
    const content = node.content as RichDocumentNode[] | undefined;
    const children = content?.map(without);
    const isSame = !children || children.every((child, at) => child === content![at]);
    const result = isSame ? node : { ...node, content: children };
    if (!node.marks?.some(isRemoved)) return result as Node;
    return withMarks(
      result as Node,
      node.marks.filter((mark) => !isRemoved(mark)),
    );
  }
  run.replaceAnnotations(without(run.model.doc));
}
