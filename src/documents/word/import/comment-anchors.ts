// Follows the ranges that comments cover while the text is read from its beginning
// to its end. They may reach over paragraphs and table cells.

import type { CommentMark } from "../../model/rich-document";
import type { DocumentComment } from "../../model/review-state";
import type { WordComments } from "./comments";
import type { ImportIssues } from "./word-values";

/** A file could ask for a thousand marks on each of its runs, and fill the memory. */
const mostMarks = 1_000_000;

export class CommentAnchors {
  readonly #ids: WordComments["commentIds"];
  readonly #issues: ImportIssues;
  readonly #open = new Map<number, CommentMark>();
  readonly #mentioned = new Set<number>();
  readonly #covering = new Set<number>();
  #marks: readonly CommentMark[] = [];
  #given = 0;

  constructor(ids: WordComments["commentIds"], issues: ImportIssues) {
    this.#ids = ids;
    this.#issues = issues;
  }

  get isOpen(): boolean {
    return this.#open.size > 0;
  }

  start(wordId: string): void {
    const id = this.#ids.get(wordId);
    if (id === undefined) this.#issues.add("missing comment content");
    else if (!this.#open.has(id)) this.#open.set(id, { type: "comment", attrs: { id } });
    this.mention(wordId);
    this.#marks = [...this.#open.values()];
  }

  end(wordId: string): void {
    this.#open.delete(this.#ids.get(wordId) ?? 0);
    this.#marks = [...this.#open.values()];
  }

  mention(wordId: string): void {
    const id = this.#ids.get(wordId);
    if (id !== undefined) this.#mentioned.add(id);
  }

  /** The marks of the text that is read now, in the order in which the ranges began. */
  cover(): readonly CommentMark[] {
    this.#given += this.#marks.length;
    if (this.#given > mostMarks) {
      this.#issues.add("too many overlapping comments");
      return [];
    }
    for (const { attrs } of this.#marks) this.#covering.add(attrs.id);
    return this.#marks;
  }

  /** The model can't point to a place between two letters. */
  reportEmpty(comments: readonly DocumentComment[]): void {
    const isEmpty = ({ id, parentId }: DocumentComment) =>
      parentId === undefined && this.#mentioned.has(id) && !this.#covering.has(id);
    if (comments.some(isEmpty)) this.#issues.add("comments without commented text");
  }
}
