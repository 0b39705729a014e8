// The review panel of the open document: what it reads there, and what its buttons do.

import { useState } from "react";
import { failureMessage } from "../../../failure-message";
import { zezavavRequest } from "../../../zezavav-request";
import { deleteCommentThread, updateCommentRecord } from "../comments/comments";
import { openCommentDialog } from "../comments/open-comment-dialog";
import { reviewOf } from "../model/review";
import { useDocument, useOpenDocument, type OpenDocument } from "../open-document";
import { selectAnnotation } from "../selection/select-annotation";
import { resolveTrackedChanges } from "../tracking/resolve-changes";
import { ReviewPanel, type ReviewPanelActions } from "./review-panel";

/**
 * Joins the review panel to the open document. Review, revisions and editability are read through
 * useDocument and go down as props, while the callbacks are built once and stay the same object
 * for as long as the panel is mounted, which the memoized entries below rely on. A click runs the
 * other way, into the editor, the comment dialog or the view settings, and its result comes back
 * through the same reads.
 */
export function DocumentReviewPanel() {
  const document = useOpenDocument();
  const [actions] = useState(() => panelActions(document));
  const review = useDocument(({ editor }) => reviewOf(editor.state.doc), Object.is);
  const revisions = useDocument(({ summary }) => summary.revisions, Object.is);
  const editable = useDocument(({ props }) => props.session.editable);
  return <ReviewPanel {...{ review, revisions, editable, actions }} />;
}

/**
 * Only `editor` is taken out at once. `document.props` is read inside the callbacks, at the time
 * of the click, because this function runs on the first render and not again.
 */
function panelActions(document: OpenDocument): ReviewPanelActions {
  const { editor } = document;
  return {
    onClose: () => document.setView({ reviewPanel: false }),
    onSelectComment(id) {
      // The record of a comment stands in the document's root, apart from the text it belongs to,
      // so the panel can list a comment whose text is gone and there is nothing to select.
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
    // The id alone decides: an insertion and a deletion that share it are resolved together,
    // whichever entry was clicked.
    onResolveChange: (decision, id) => resolveTrackedChanges(editor, decision, id),
    onOpenLink: (url) =>
      void zezavavRequest("externalLink", { url }).catch((failure) =>
        document.props.report(failureMessage(failure)),
      ),
  };
}
