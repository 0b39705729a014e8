// Dialogs of a document that ask for one short text.

import { refuse } from "../edits/apply-change";
import { changeReview, reviewOf } from "../model/review";
import type { OpenDocument } from "../open-document";
import { plainLine } from "../schema/plain-text";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";
import { TextFieldDialog } from "./text-field-dialog";

export function openReviewAuthor(document: OpenDocument): void {
  document.showDialog(
    <TextFieldDialog
      title="Review author"
      label="Name shown on comments and changes"
      initial={reviewOf(document.editor.state.doc).author}
      max={120}
      onApply={(author) =>
        applyFromDialog(document, () =>
          changeReview(document.editor, { author: plainLine(author) }),
        )
      }
      onClose={() => closeDialog(document)}
    />,
  );
}

export function openMergeField(document: OpenDocument): void {
  document.showDialog(
    <TextFieldDialog
      title="Insert merge field"
      label="Recipient column heading"
      initial=""
      max={100}
      onApply={(heading) => applyFromDialog(document, () => insertMergeField(document, heading))}
      onClose={() => closeDialog(document)}
    />,
  );
}

function insertMergeField({ editor, props }: OpenDocument, heading: string): void {
  if (/[{}\r\n]/.test(heading))
    return refuse("Use a plain recipient column heading.", props.report);
  editor.view.dispatch(editor.state.tr.insertText(`{{${heading}}}`).scrollIntoView());
}
