// Changes the marks of text, and nothing of the text itself.

import type { Mark } from "../../../../documents/model/rich-document";
import type { StoryInline } from "../../../../documents/model/story";
import type { DocumentRun } from "../document-run";
import type { Span } from "../word-object";
import { partOf, withContent } from "./edit-text";
import { paragraphAt, piecesOf } from "./story";

type ChangeMarks = (marks: readonly Mark[]) => Mark[];

/** Runs that lie in the span only partly are divided. */
export function changeMarks(run: DocumentRun, span: Span, change: ChangeMarks): void {
  const { story } = run;
  const first = paragraphAt(story, span.start);
  const last = Math.max(first, paragraphAt(story, span.end - 1));
  const changed = story.paragraphs.slice(first, last + 1).map((paragraph, at) => {
    const nodes = piecesOf(story, first + at).flatMap((piece): StoryInline[] => {
      run.tick();
      const inside = partOf(piece, span);
      if (inside?.type !== "text") return piece.node ? [piece.node] : [];
      const before = partOf(piece, { start: 0, end: span.start });
      const after = partOf(piece, { start: span.end, end: Infinity });
      const marked = withMarks(inside, change(inside.marks ?? []));
      return [before, marked, after].filter((node) => node !== undefined);
    });
    return withContent(paragraph, nodes);
  });
  run.replaceParagraphs(first, changed.length, changed);
}

export function withMarks<Node extends { marks?: readonly Mark[] }>(
  { marks: _, ...rest }: Node,
  marks: readonly Mark[],
): Node {
  return (marks.length > 0 ? { ...rest, marks } : rest) as Node;
}
