// The side panel with all comments and tracked changes of a document. An entry is drawn
// again only when it has changed itself: there may be thousands.

import { Check, Pencil, Reply, RotateCcw, Trash2, X } from "lucide-react";
import { memo } from "react";
import { cutText } from "../../../../core/model/text/cut-text";
import type { DocumentComment, FullReview } from "../../../../documents/model/review-state";
import { commentDate, commentThreads } from "../../../../documents/review/comments";
import type { DocumentRevision } from "../../../../documents/review/tracked-changes";
import { dateAndTime, day } from "../../../date-and-time";
import { IconButton } from "../../../look/icon-button";
import { LazyList } from "../../lazy-list";
import { CommentRichText } from "../comments/comment-rich-text";
import "./review-panel.css";

/**
 * Draws comments as threads and tracked changes as a flat list, both through LazyList inside one
 * scrolling area. Nothing is kept in state here: a click calls an action with an id or a record,
 * and the outcome arrives as new props. What the memoized parts compare is therefore essential.
 * Comments are compared by identity, changes by their plain values, and `actions` must stay one
 * object, or each edit would draw the entries in sight again.
 */
export type ReviewPanelActions = {
  onClose: () => void;
  onSelectComment: (id: number) => void;
  onReply: (comment: DocumentComment) => void;
  onEdit: (comment: DocumentComment) => void;
  onDelete: (id: number) => void;
  onResolve: (id: number, resolved: boolean) => void;
  onSelectChange: (type: DocumentRevision["type"], id: number) => void;
  onResolveChange: (decision: "accept" | "reject", id: number) => void;
  onOpenLink: (address: string) => void;
};

type ReviewPanelProps = {
  review: FullReview;
  revisions: readonly DocumentRevision[];
  editable: boolean;
  /** The same record for as long as the panel is open. */
  actions: ReviewPanelActions;
};

/**
 * Runs again for each new review or list of revisions. An edit that leaves `review.comments` the
 * same array stops at CommentList, and one that leaves a change's type, id, author and shortened
 * text alone stops at Change.
 */
export function ReviewPanel({ review, revisions, editable, actions }: ReviewPanelProps) {
  return (
    <aside className="review-panel" aria-label="Comments and tracked changes">
      <header>
        <h2>Review</h2>
        <IconButton label="Close review panel" icon={X} onClick={actions.onClose} />
      </header>
      <div className="review-lists">
        <h3>Comments</h3>
        <CommentList comments={review.comments} {...{ editable, actions }} />
        <h3>Tracked changes</h3>
        <LazyList items={revisions} usualHeight={100}>
          {({ type, id, author, text }) => (
            <Change
              key={`${type}:${id}`}
              text={shorten(text)}
              {...{ type, id, author, editable, actions }}
            />
          )}
        </LazyList>
        {revisions.length === 0 && <p className="nothing">No pending text changes.</p>}
      </div>
    </aside>
  );
}

/**
 * What an entry needs besides its own data. CommentList passes both on untouched, so they do not
 * upset the comparison in Comment.
 */
type EntryProps = Pick<ReviewPanelProps, "editable" | "actions">;

// ── Comments ─────────────────────────────────────────────────────────────────

const CommentList = memo(function CommentList({
  comments,
  ...rest
}: EntryProps & { comments: readonly DocumentComment[] }) {
  // Leaves before the threads are built, and tells how to begin instead of showing an empty list.
  if (comments.length === 0) return <p className="nothing">Select text and choose New comment.</p>;
  return (
    <LazyList items={commentThreads(comments)} usualHeight={110}>
      {({ comment, replies }) => (
        <section
          key={comment.id}
          className={comment.resolved ? "review-entry resolved" : "review-entry"}
          aria-label={`Comment by ${comment.author}`}
        >
          <Comment comment={comment} {...rest} />
          {replies.map((reply) => (
            <section key={reply.id} className="reply" aria-label={`Reply by ${reply.author}`}>
              <Comment comment={reply} {...rest} />
            </section>
          ))}
        </section>
      )}
    </LazyList>
  );
});

/**
 * Draws the first comment of a thread and its replies alike. Since it is memoized by record, a
 * changed comment must come as a new object: one altered in place would keep its old look.
 */
const Comment = memo(function Comment({
  comment,
  editable,
  actions,
}: EntryProps & { comment: DocumentComment }) {
  const { id, author, resolved } = comment;
  // Without a date the line shows the author alone.
  const date = commentDate(comment);
  // Compared with undefined and not by truth, so an id of 0 would count as a parent too. A reply
  // gets no Reply or Resolve button and no link to the text: threads are one level deep, and those
  // three belong to their first comment.
  const isReply = comment.parentId !== undefined;
  const kind = isReply ? "reply" : "comment";
  return (
    <>
      <div className="review-author">
        {isReply ? (
          <b>{author}</b>
        ) : (
          <button type="button" className="link" onClick={() => actions.onSelectComment(id)}>
            {author}
          </button>
        )}
        {date && <CommentTime date={date} />}
      </div>
      <CommentRichText comment={comment} onOpenLink={actions.onOpenLink} />
      <div className="review-actions">
        {!isReply && (
          <IconButton
            label="Reply"
            icon={Reply}
            disabled={!editable || resolved}
            onClick={() => actions.onReply(comment)}
          />
        )}
        <IconButton
          label={`Edit ${kind}`}
          icon={Pencil}
          disabled={!editable}
          onClick={() => actions.onEdit(comment)}
        />
        {!isReply && (
          <IconButton
            label={resolved ? "Reopen" : "Resolve"}
            icon={resolved ? RotateCcw : Check}
            disabled={!editable}
            onClick={() => actions.onResolve(id, !resolved)}
          />
        )}
        <IconButton
          label={isReply ? "Delete reply" : "Delete thread"}
          icon={Trash2}
          disabled={!editable}
          onClick={() => actions.onDelete(id)}
        />
      </div>
    </>
  );
});

function CommentTime({ date }: { date: string }) {
  // A text that cannot be read as a date gives an invalid Date and no error, so it is tested
  // before it is formatted and otherwise shown as it stands.
  const time = new Date(date);
  // Some files name a day that its month lacks.
  if (Number.isNaN(time.getTime())) return <time>{date}</time>;
  // The day is enough in the narrow panel. The exact time is in the tooltip, and the text from the
  // file stays in `dateTime`.
  return (
    <time dateTime={date} title={dateAndTime.format(time)}>
      {day.format(time)}
    </time>
  );
}

// ── Tracked changes ──────────────────────────────────────────────────────────

const longestText = 300;

/**
 * 300 characters stay as they are, while 301 are cut to at most 300 and get an ellipsis. This
 * happens before Change compares its props, so typing on at the end of a very long insertion does
 * not draw its entry again.
 */
function shorten(text: string): string {
  return text.length > longestText ? `${cutText(text, longestText)}…` : text;
}

/**
 * Four plain values instead of the revision itself: a list rebuilt after an edit has new objects,
 * but equal texts and numbers still count as the same props.
 */
type ChangeProps = EntryProps & Pick<DocumentRevision, "type" | "id" | "author" | "text">;

/**
 * An insertion and a deletion may share an id, as when a word is typed over. That is why the
 * list's key and the selection use type and id together, while Accept and Reject pass the id
 * alone. With "word" replaced by "new", Accept on either entry removes "word" and keeps "new".
 */
const Change = memo(function Change({ type, id, author, text, editable, actions }: ChangeProps) {
  return (
    <section className={`review-entry ${type}`}>
      <button type="button" className="link" onClick={() => actions.onSelectChange(type, id)}>
        {type === "insertion" ? "Inserted" : "Deleted"} · {author}
      </button>
      <p className="changed-text">{text}</p>
      <div className="review-actions">
        <button
          type="button"
          className="quiet"
          disabled={!editable}
          onClick={() => actions.onResolveChange("accept", id)}
        >
          <Check size={16} aria-hidden="true" /> Accept
        </button>
        <button
          type="button"
          className="quiet"
          disabled={!editable}
          onClick={() => actions.onResolveChange("reject", id)}
        >
          <X size={16} aria-hidden="true" /> Reject
        </button>
      </div>
    </section>
  );
});
