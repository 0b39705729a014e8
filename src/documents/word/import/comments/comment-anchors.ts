// Follows the ranges that comments cover while the text is read from its beginning
// to its end. They may reach over paragraphs and table cells.

import type { DocumentComment } from "../../../model/review-state";
import type { CommentMark } from "../../../model/rich-document";
import type { ImportIssues } from "../word-values";
import type { WordComments } from "./comments";

/** A file could ask for a thousand marks on each of its runs, and fill the memory. */
const mostMarks = 1_000_000;

export class CommentAnchors {
  readonly #ids: WordComments["commentIds"];
  readonly #issues: ImportIssues;
  readonly #open = new Map<number, CommentMark>();
  readonly #mentioned = new Set<number>();
  readonly #covering = new Set<number>();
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
  }

  end(wordId: string): void {
    this.#open.delete(this.#ids.get(wordId) ?? 0);
  }

  mention(wordId: string): void {
    const id = this.#ids.get(wordId);
    if (id !== undefined) this.#mentioned.add(id);
  }

  /** The marks of the text that is read now, in the order in which the ranges began. */
  cover(): CommentMark[] {
    this.#given += this.#open.size;
    if (this.#given > mostMarks) {
      this.#issues.add("too many overlapping comments");
      return [];
    }
    for (const id of this.#open.keys()) this.#covering.add(id);
    return [...this.#open.values()];
  }

  /** The model can't point to a place between two letters. */
  reportEmpty(comments: readonly DocumentComment[]): void {
    const isEmpty = ({ id, parentId }: DocumentComment) =>
      parentId === undefined && this.#mentioned.has(id) && !this.#covering.has(id);
    if (comments.some(isEmpty)) this.#issues.add("comments without commented text");
  }
}
