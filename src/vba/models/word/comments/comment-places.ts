// Where the comments of the document belong, and in which order they come. All of it is found
// once, and again after a comment came or went.

import type { DocumentComment } from "../../../../documents/model/review-state";
import { commentBody, commentBodyText } from "../../../../documents/review/comment-body";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import type { DocumentRun } from "../document-run";
import { piecesOf } from "../text/story";
import { type Span, wordObject, type WordObject } from "../word-object";

export class CommentPlaces {
  readonly #run: DocumentRun;
  /** A comment is one object, however a macro gets it. */
  readonly #objects = new Map<number, WordObject<"wordComment">>();
  #anchors: ReadonlyMap<number, Span> | undefined;
  #order: readonly DocumentComment[] | undefined;
  #texts: ReadonlyMap<number, Span> | undefined;

  constructor(run: DocumentRun) {
    this.#run = run;
  }

  get all(): readonly DocumentComment[] {
    return this.#run.review.comments;
  }

  find(id: number): DocumentComment | undefined {
    return this.all.find((comment) => comment.id === id);
  }

  /** Fails for a comment that was deleted. */
  get(id: number): DocumentComment {
    const comment = this.find(id);
    if (!comment) throw new VbaError(91);
    return comment;
  }

  rootOf(comment: DocumentComment): DocumentComment {
    return comment.parentId === undefined ? comment : this.get(comment.parentId);
  }

  object(id: number): WordObject<"wordComment"> {
    const known = this.#objects.get(id);
    return known ?? this.adopt(wordObject("wordComment", { id }));
  }

  adopt(comment: WordObject<"wordComment">): WordObject<"wordComment"> {
    if (!this.#objects.has(comment.id)) this.#objects.set(comment.id, comment);
    return comment;
  }

  /** Takes in a list of comments that is another one, or says something else. */
  change(comments: readonly DocumentComment[]): void {
    const isSameList = comments.length === this.all.length;
    this.#run.changeReview({ ...this.#run.review, comments: [...comments] });
    this.#texts = undefined;
    if (isSameList) {
      const changed = new Map(comments.map((comment) => [comment.id, comment]));
      this.#order = this.#order?.map(({ id }) => changed.get(id)!);
      return;
    }
    this.#anchors = undefined;
    this.#order = undefined;
  }

  update(id: number, change: Partial<DocumentComment>): void {
    this.change(this.all.map((one) => (one.id === id ? { ...one, ...change } : one)));
  }

  /** The text that the thread is about. */
  scopeOf(comment: DocumentComment): Span {
    this.#anchors ??= this.#findAnchors();
    const scope = this.#anchors.get(this.rootOf(comment).id);
    if (!scope)
      throw vbaFailure(
        "Word comments without a supported main-story anchor are not implemented yet.",
      );
    return scope;
  }

  #findAnchors(): Map<number, Span> {
    const { story, tick } = this.#run;
    const anchors = new Map<number, Span>();
    for (const at of story.paragraphs.keys())
      for (const { start, end, node } of piecesOf(story, at))
        for (const mark of (node?.type === "text" && node.marks) || []) {
          if (mark.type !== "comment") continue;
          tick();
          const { id } = mark.attrs;
          anchors.set(id, { start: anchors.get(id)?.start ?? start, end });
        }
    return anchors;
  }

  /** By the end of what they are about, each with its replies behind it. */
  inOrder(): readonly DocumentComment[] {
    if (this.#order) return this.#order;
    const { all } = this;
    const ends = new Map(
      all
        .filter(({ parentId }) => parentId === undefined)
        .map((one) => [one, this.scopeOf(one).end]),
    );
    const roots = [...ends.keys()].sort((one, other) => ends.get(one)! - ends.get(other)!);
    return (this.#order = roots.flatMap((root) => [
      root,
      ...all.filter(({ parentId }) => parentId === root.id),
    ]));
  }

  /** Its place among the texts of all comments, laid end to end. */
  textOf(id: number): Span {
    if (!this.#texts) {
      const texts = new Map<number, Span>();
      let start = 1;
      for (const comment of this.all) {
        const end = start + commentBodyText(commentBody(comment)).length;
        texts.set(comment.id, { start, end });
        start = end + 2;
      }
      this.#texts = texts;
    }
    return this.#texts.get(id) ?? { start: 0, end: 0 };
  }
}
