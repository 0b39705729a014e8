// Reads the comments of a Word file with their replies. Whatever a comment has that
// the model can't hold becomes a phrase, and reading goes on.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import {
  attribute,
  childrenNamed,
  elements,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { CommentBody, DocumentComment } from "../../../model/review-state";
import { commentBodyText, commentParagraphs } from "../../../review/comment-body";
import { readDate } from "../../../review/dates";
import { largestReviewId } from "../../../review/review-ids";
import { w14, w15, w16cex, w16cid } from "../../namespaces";
import { wordCommentNumbering, type WordNumbering } from "../lists/numbering";
import { isDecimalId, onOff, type ImportIssues } from "../word-values";
import { commentLinks } from "./comment-links";
import { readCommentParagraph, type CommentReading } from "./comment-paragraph";
import { hexId, readCommentState, type CommentState } from "./comment-state";
import { nestWordCommentParagraphs } from "./nest-comment-paragraphs";

/** What the import of the document knows of formatting. */
type CommentFormatting = Pick<CommentReading, "runMarks" | "paragraphNumbering">;

/**
 * A refused comment is in neither field, so its file id has no entry in `commentIds`.
 */
export type WordComments = {
  comments: DocumentComment[]; // in the order of the file
  commentIds: Map<string, number>; // from the file's ids to those of the model
};

/** Dates, lengths and threads are checked with the whole document. */
export function readWordComments(
  files: OfficeFiles,
  issues: ImportIssues,
  formatting: CommentFormatting,
): WordComments {
  const state = readCommentState(files, issues);
  const reading = { ...formatting, issues, links: commentLinks(files, issues) };
  // Made once for the whole import, because it has to remember across comments which one used a
  // list first.
  const numberingOfComment = storyNumbering(wordCommentNumbering(files, issues), issues);
  const commentIds = new Map<string, number>();
  const found: FoundComment[] = [];
  const byParagraph = new Map<string, DocumentComment>();

  for (const element of commentElements(files, issues)) {
    const wordId = attribute(element, NS.word, "id");
    // The model's ids are one higher than the file's, so 0 becomes 1. `Number` turns an empty text
    // into 0, which is why the text itself is checked as well.
    const id = Number(wordId) + 1;
    // The limit applies to the raised id. A comment that fails here is skipped with its text, and
    // any state entries for its paragraph are later reported as orphans.
    if (!isDecimalId(wordId) || id > largestReviewId || commentIds.has(wordId)) {
      issues.add("invalid comment identifiers");
      continue;
    }
    const body = readBody(element, reading, numberingOfComment(id));
    commentIds.set(wordId, id);
    const next = buildComment(element, { id, body, state, issues });
    found.push(next);
    if (!next.paragraphId) continue;
    // The later comment takes over the entry, so replies that name this paragraph join the later
    // one.
    if (byParagraph.has(next.paragraphId)) issues.add("duplicate comment paragraph identifier");
    byParagraph.set(next.paragraphId, next.comment);
  }
  // Replies wait until all comments are read, since a reply may stand before the comment that it
  // answers.
  joinReplies(found, byParagraph, issues);
  reportOrphans(state, { byParagraph, found, issues });
  return { comments: found.map(({ comment }) => comment), commentIds };
}

function commentElements(files: OfficeFiles, issues: ImportIssues): XmlElement[] {
  // A file without this part has no comments, which is no fault. State parts that exist all the
  // same are reported by `reportOrphans`.
  const bytes = files.get("word/comments.xml");
  if (!bytes) return [];
  const { root } = parseOfficeXml(bytes, "Word comments");
  if (!isElement(root, NS.word, "comments")) issues.add("invalid Word comments part");
  return elements(root).filter((element) => {
    const isComment = isElement(element, NS.word, "comment");
    if (!isComment) issues.add("unsupported Word comments content");
    return isComment;
  });
}

/** Word counts a numbered list on from one comment to the next; the model can't. */
function storyNumbering(numbering: WordNumbering, issues: ImportIssues) {
  // From the identity of a numbered definition to the first comment that used it. If comment 1
  // uses a list and comment 2 uses it again, the lookup for 2 finds 1 and reports it, but still
  // returns the definition, so the list is kept.
  const firstComment = new Map<string, number>();
  return (comment: number): WordNumbering =>
    (instance, level) => {
      const definition = numbering(instance, level);
      // Bullets and missing definitions have no count that could go on in another comment.
      if (definition === "none" || !definition?.ordered) return definition;
      const first = firstComment.get(definition.identity) ?? comment;
      firstComment.set(definition.identity, first);
      if (first !== comment)
        issues.add("unqualified numbering shared across separate comment stories");
      return definition;
    };
}

// ── One comment ──────────────────────────────────────────────────────────────

type FoundComment = {
  comment: DocumentComment;
  paragraphId?: string; // of its last paragraph: the state parts name comments by it
  parent: string; // the paragraph id of the comment that it answers, or empty
};

function readBody(
  element: XmlElement,
  reading: CommentReading,
  numbering: WordNumbering,
): CommentBody {
  const paragraphs = childrenNamed(element, NS.word, "p");
  // Fewer paragraphs than child elements means that something else, such as a table, stands among
  // them. It is reported and left out.
  if (paragraphs.length === 0 || paragraphs.length < elements(element).length)
    reading.issues.add("unsupported comment structure");
  // All paragraphs are read before any nesting, so a comment's content issues come before its list
  // issues.
  const entries = paragraphs.map((paragraph) => readCommentParagraph(paragraph, reading));
  return { type: "doc", content: nestWordCommentParagraphs(entries, numbering, reading.issues) };
}

type Surroundings = { id: number; body: CommentBody; state: CommentState; issues: ImportIssues };

/**
 * Combines the comment element with its entries in the state parts. `parentId` isn't set yet;
 * `joinReplies` does that from the returned `parent`.
 */
function buildComment(
  element: XmlElement,
  { id, body, state, issues }: Surroundings,
): FoundComment {
  // Only the last paragraph counts. An id on an earlier one is not looked at.
  const lastParagraph = childrenNamed(element, NS.word, "p").at(-1);
  const paragraphId = hexId(attribute(lastParagraph, w14, "paraId"));
  const extended = state.extended.get(paragraphId ?? "");
  const { durableId, dateUtc } = lastingIdentity(state, paragraphId, issues);

  const text = commentBodyText(body);
  const initials = givenAttribute(element, NS.word, "initials");
  const comment: DocumentComment = {
    id,
    text,
    author: attribute(element, NS.word, "author") || "User",
    date: readDate(attribute(element, NS.word, "date")),
    resolved: isResolved(extended, issues),
    ...(initials === undefined ? {} : { initials }),
    ...(durableId ? { durableId } : {}),
    ...(dateUtc ? { dateUtc } : {}),
    ...(isRich(body) ? { body } : {}),
  };
  return { comment, paragraphId, parent: attribute(extended, w15, "paraIdParent") };
}

/**
 * Goes from the paragraph id to the durable id, and from there to the UTC date. Without an entry
 * in the first step the date can't be reached, even if its part has one.
 */
function lastingIdentity(
  state: CommentState,
  paragraphId: string | undefined,
  issues: ImportIssues,
): { durableId?: string; dateUtc?: string } {
  const entry = state.ids.get(paragraphId ?? "");
  if (!entry) return {};
  const durableId = hexId(attribute(entry, w16cid, "durableId"));
  if (!durableId) issues.add("invalid durable comment identifier");
  const extensible = state.extensible.get(durableId ?? "");
  if (onOff(attribute(extensible, w16cex, "intelligentPlaceholder")))
    issues.add("follow-up comment placeholders");
  // The date is passed on as the file has it, and `buildComment` leaves it out if it is empty.
  return { durableId, dateUtc: attribute(extensible, w16cex, "dateUtc") };
}

/**
 * A missing `done` means not resolved, without an issue. An unreadable value such as "maybe" also
 * gives false, but is reported.
 */
function isResolved(extended: XmlElement | undefined, issues: ImportIssues): boolean {
  const done = givenAttribute(extended, w15, "done");
  const resolved = done === undefined ? false : onOff(done);
  if (resolved === undefined) issues.add("invalid comment resolved state");
  return resolved ?? false;
}

/** Plain text needs no body of its own. */
function isRich(body: CommentBody): boolean {
  // Lists, hard breaks and marks need a body. Several plain paragraphs don't, because the line
  // breaks in `text` already keep them apart.
  return (
    body.content.some(({ type }) => type !== "paragraph") ||
    commentParagraphs(body).some(({ content = [] }) =>
      content.some((node) => node.type === "hardBreak" || node.marks !== undefined),
    )
  );
}

// ── Replies ──────────────────────────────────────────────────────────────────

type ByParagraph = ReadonlyMap<string, DocumentComment>;

/**
 * Sets `parentId` on the comments in place; they are the same objects that `readWordComments`
 * returns.
 */
function joinReplies(
  found: readonly FoundComment[],
  byParagraph: ByParagraph,
  issues: ImportIssues,
): void {
  for (const { comment, parent } of found) {
    if (!parent) continue;
    // The keys went through `hexId` and are in upper case, but `parent` is still as the file wrote
    // it. The comment found may itself be a reply, and no step here moves up to the start of the
    // thread.
    const root = byParagraph.get(parent.toUpperCase());
    if (root) comment.parentId = root.id;
    else issues.add("missing comment reply parent");
  }
}

/** State that belongs to no comment would be lost by the next save. */
function reportOrphans(
  { extended, ids, extensible }: CommentState,
  read: { byParagraph: ByParagraph; found: readonly FoundComment[]; issues: ImportIssues },
): void {
  const { byParagraph, found, issues } = read;
  if ([...extended.keys(), ...ids.keys()].some((id) => !byParagraph.has(id)))
    issues.add("orphan Word comment state");
  // Taken from the finished comments, so an extensible entry counts as used only if its durable id
  // reached one of them.
  const durableIds = new Set(found.map(({ comment }) => comment.durableId));
  if ([...extensible.keys()].some((id) => !durableIds.has(id)))
    issues.add("orphan extended comment metadata");
}
