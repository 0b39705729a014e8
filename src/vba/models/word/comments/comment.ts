// One comment. After it was deleted, the object is still there, and empty.

import type { DocumentComment } from "../../../../documents/model/review-state";
import { defaultCommentInitials } from "../../../../documents/review/comments";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import { dateNumber, longNumber } from "../../../runtime/values/numbers";
import { isVbaNumeric, VBA_NOTHING, type VbaValue } from "../../../runtime/values/vba-value";
import { type Member, members, ownerMembers } from "../../object-kinds";
import type { DocumentRun } from "../document-run";
import { makeRange } from "../text/places";
import { refusalOf } from "../word-failures";
import { wordObject, type WordObject, type WordObjectKind } from "../word-object";
import { textOf } from "../word-values";
import { removeAnnotations } from "./annotations";

type Comment = WordObject<"wordComment">;
type CommentMember = Member<DocumentRun, Comment>;

const longestName = 120; // UTF-16 units
const longestInitials = 9;
const day = 86_400_000; // milliseconds
const firstDay = Date.UTC(1899, 11, 30);

export const commentKind: WordObjectKind<"wordComment"> = {
  members: members<DocumentRun, Comment>({
    ...ownerMembers,
    author: property(
      ({ author }) => author,
      ({ comments }, { id }, value) => {
        const author = nameOf(value);
        if (author.trim() === "") throw new VbaError(5);
        comments.update(id, { author });
      },
    ),
    initial: property(
      ({ initials, author }) => initials ?? defaultCommentInitials(author),
      ({ comments }, { id }, value) => comments.update(id, { initials: initialsOf(value) }),
    ),
    date: property(({ date }) => dateNumber((Date.parse(date) - firstDay) / day)),
    done: property((comment, { comments }) => comments.rootOf(comment).resolved, resolveThread),
    index: property((comment, { comments }) => longNumber(comments.inOrder().indexOf(comment) + 1)),
    ancestor: property(({ parentId }, { comments }) =>
      parentId === undefined ? VBA_NOTHING : comments.object(parentId),
    ),
    replies: property(({ id }) => wordObject("wordComments", { parentId: id })),
    range: property(({ id }) => wordObject("wordCommentRange", { id })),
    scope: property((comment, run) => makeRange(run, run.comments.scopeOf(comment))),
    delete: {
      call(run, comment, args) {
        if (args.length === 0 && repliesTo(run, comment).length > 0)
          throw new VbaError(
            6355,
            "You can't delete this comment without also deleting its replies. Use DeleteRecursively to delete them all.",
          );
        return remove(run, comment, args);
      },
    },
    deleterecursively: { call: remove },
  }),
  refusal: (member, access) =>
    access === "read"
      ? refusalOf("Comment", " yet")(member, access)
      : refusalOf("wordComment")(member, access),
};

/** A deleted comment reads as Empty, and refuses every change. */
function property(
  read: (comment: DocumentComment, run: DocumentRun) => VbaValue,
  write?: (run: DocumentRun, comment: DocumentComment, value: VbaValue) => void,
): CommentMember {
  const reader: CommentMember = {
    read(run, { id }) {
      const comment = run.comments.find(id);
      return comment && read(comment, run);
    },
  };
  if (!write) return reader;
  return { ...reader, write: (run, { id }, value) => write(run, run.comments.get(id), value) };
}

function repliesTo({ comments }: DocumentRun, { id }: Comment): DocumentComment[] {
  return comments.all.filter(({ parentId }) => parentId === id);
}

function remove(run: DocumentRun, comment: Comment, args: readonly VbaValue[]): VbaValue {
  if (args.length > 0) throw new VbaError(450);
  run.comments.get(comment.id);
  const ids = new Set([comment.id, ...repliesTo(run, comment).map(({ id }) => id)]);
  removeAnnotations(run, ids);
  run.comments.change(run.comments.all.filter(({ id }) => !ids.has(id)));
  return undefined;
}

function resolveThread({ comments }: DocumentRun, comment: DocumentComment, value: VbaValue): void {
  const isNumber = typeof value === "number" || isVbaNumeric(value);
  if (typeof value !== "boolean" && !isNumber) throw new VbaError(13);
  const resolved = value !== false && value !== 0;
  const { id: root } = comments.rootOf(comment);
  comments.change(
    comments.all.map((one) =>
      one.id === root || one.parentId === root ? { ...one, resolved } : one,
    ),
  );
}

function nameOf(value: VbaValue): string {
  const text = textOf(value);
  if (text.length > longestName || /[\x00-\x1f]/.test(text)) throw new VbaError(5);
  return text;
}

function initialsOf(value: VbaValue): string {
  const initials = nameOf(value).slice(0, longestInitials);
  if (/[\ud800-\udbff]$/.test(initials))
    throw vbaFailure("Truncating non-BMP Word comment initials is not implemented yet.");
  return initials;
}
