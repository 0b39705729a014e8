// The review panel of the open document, and the comment dialogs that open from it and
// from the ribbon.

import { useState } from "react";
import type { DocumentComment } from "../../../../documents/model/review-state";
import { failureMessage } from "../../../failure-message";
import { zezavavRequest } from "../../../zezavav-request";
import { reviewOf } from "../model/to-model";
import { useDocument, useOpenDocument, type OpenDocument } from "../open-document";
import { selectAnnotation } from "../selection/select-annotation";
import type { CommentAction } from "../comments/comment-actions";
import { CommentEditorDialog } from "../comments/comment-editor-dialog";
import {
  applyPendingComment,
  deleteCommentThread,
  updateCommentRecord,
  type PendingComment,
} from "../comments/comments";
import { resolveTrackedChanges } from "../tracking/resolve-changes";
import { ReviewPanel, type ReviewPanelActions } from "./review-panel";

export function DocumentReviewPanel() {
  const document = useOpenDocument();
  const [actions] = useState(() => panelActions(document));
  const review = useDocument(({ editor }) => reviewOf(editor.state.doc), Object.is);
  const revisions = useDocument(({ summary }) => summary.revisions, Object.is);
  const editable = useDocument(({ props }) => props.session.editable);
  return <ReviewPanel {...{ review, revisions, editable, actions }} />;
}

function panelActions(document: OpenDocument): ReviewPanelActions {
  const { editor } = document;
  return {
    onClose: () => document.setView({ reviewPanel: false }),
    onSelectComment(id) {
      if (!selectAnnotation(editor, "comment", id))
        document.props.report(
          "The original comment text has been removed. The comment is preserved here.",
        );
    },
    onReply: (comment) => openCommentDialog(document, "reply", comment),
    onEdit: (comment) => openCommentDialog(document, "edit", comment),
    onDelete: (id) => deleteCommentThread(editor, id),
    onResolve: (id, resolved) => updateCommentRecord(editor, id, { resolved }),
    onSelectChange: (type, id) => selectAnnotation(editor, type, id),
    onResolveChange: (decision, id) => resolveTrackedChanges(editor, decision, id),
    onOpenLink: (url) =>
      void zezavavRequest("externalLink", { url }).catch((failure) =>
        document.props.report(failureMessage(failure)),
      ),
  };
}

/** `comment` is the one that is answered or edited. A new one is about the selection. */
export function openCommentDialog(
  document: OpenDocument,
  kind: CommentAction["kind"],
  comment?: DocumentComment,
): void {
  const { doc, selection } = document.editor.state;
  if (kind === "new" && !holdsText(document)) {
    document.props.report("Select the text you want to comment on.");
    return;
  }
  const pending: PendingComment = { kind, id: comment?.id, doc, selection };
  document.showDialog(
    <CommentEditorDialog
      key={`${kind}:${comment?.id}`}
      comment={kind === "edit" ? comment : undefined}
      reply={kind === "reply"}
      onClose={() => document.showDialog(null)}
      onApply={(value) => {
        applyPendingComment(document, pending, value);
        document.setView({ reviewPanel: true, dialog: null });
      }}
    />,
  );
}

/** A selected picture or line has nothing that could carry a comment. */
function holdsText({ editor }: OpenDocument): boolean {
  const { doc, selection } = editor.state;
  let found = false;
  if (!selection.empty)
    for (const { $from, $to } of selection.ranges)
      doc.nodesBetween($from.pos, $to.pos, (node) => {
        found ||= node.isInline;
        return !found;
      });
  return found;
}
