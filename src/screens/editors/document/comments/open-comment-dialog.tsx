import type { DocumentComment } from "../../../../documents/model/review-state";
import type { OpenDocument } from "../open-document";
import type { CommentAction } from "./comment-actions";
import { CommentEditorDialog } from "./comment-editor-dialog";
import { applyPendingComment, withPendingComment, type PendingComment } from "./comments";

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
      onWrite={(value) =>
        document.props.onUnfinished(value && (() => withPendingComment(document, pending, value)))
      }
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
