// How comments are shown: in threads, with a date and the author's initials.

import type { DocumentComment } from "../model/review-state";
import { knownDate } from "./dates";

type CommentThread = { comment: DocumentComment; replies: DocumentComment[] };

/** A thread for each root comment. Everything keeps the order of the list. */
export function commentThreads(comments: readonly DocumentComment[]): CommentThread[] {
  const threads = new Map<number, CommentThread>();
  for (const comment of comments)
    if (comment.parentId === undefined) threads.set(comment.id, { comment, replies: [] });
  for (const comment of comments)
    if (comment.parentId !== undefined) threads.get(comment.parentId)?.replies.push(comment);
  return [...threads.values()];
}

/** Nothing where nobody knows it. */
export function commentDate({ date, dateUtc }: DocumentComment): string | undefined {
  return knownDate(dateUtc || date);
}

const mostInitials = 9;

/** "Ada Lovelace" gives "AL". A name that is written as initials stays: "AL". */
export function defaultCommentInitials(author: string): string {
  const name = author.trim();
  if (/^[\p{Lu}\p{Nd}]{1,4}$/u.test(name)) return name;
  const initials = name
    .split(/\s+/)
    .map((word) => [...word][0] ?? "")
    .join("")
    .toUpperCase();
  return [...initials].slice(0, mostInitials).join("");
}
