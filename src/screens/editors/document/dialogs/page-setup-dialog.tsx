// Paper, margins, columns, header and footer of a document. What the dialog doesn't show
// stays as it is, and so does what nobody touches, such as the line breaks of a header.

import { useState } from "react";
import {
  documentLayout,
  type DocumentLayout,
  type FullLayout,
  longestHeader,
} from "../../../../documents/model/layout";
import { failureMessage } from "../../../failure-message";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { CheckField, ChoiceField, NumberField, type Choices } from "../../dialogs/form-fields";
import { HeaderFields, MarginFields, PaperField } from "../../dialogs/page-fields";
import { useUnfinished } from "../../dialogs/use-unfinished";
import { toModel } from "../model/to-model";
import type { OpenDocument } from "../open-document";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";

const orientations: Choices<string> = [
  ["portrait", "Portrait"],
  ["landscape", "Landscape"],
];

const columnCounts: Choices<number> = [
  [1, "1"],
  [2, "2"],
  [3, "3"],
];

type PageSetupDialogProps = {
  /**
   * Read once, when the dialog first renders. A later value would not reach the fields.
   */
  value: DocumentLayout;
  /** Told the layout with the header and footer that are being written, or null. */
  onWrite: (layout: FullLayout | null) => void;
  onApply: (layout: FullLayout) => Refusal;
  onClose: () => void;
};

function PageSetupDialog({ value, onWrite, onApply, onClose }: PageSetupDialogProps) {
  // The layout as it was on opening, kept unchanged for as long as the dialog is open. Header and
  // footer are compared with it to tell whether somebody has written in them.
  const [before] = useState(() => documentLayout(value));
  const [layout, setLayout] = useState(before);
  // Merges into the latest state rather than into the layout of this render, so two edits in a row
  // don't undo each other.
  const edit = (changes: DocumentLayout) => setLayout((layout) => ({ ...layout, ...changes }));
  // Only header and footer count as writing: a changed margin alone leaves this false. Typing the
  // old text again makes it false too, as the strings are compared by value.
  const isWritten = layout.header !== before.header || layout.footer !== before.footer;
  // While any field has a problem, null is passed on instead of the layout, even if the header
  // itself is fine. So `onWrite` only gets layouts that `documentLayout` accepts.
  useUnfinished(isWritten && !problemOf(layout) ? layout : null, onWrite);
  // A layout without a column count is treated as having one column, here and in the choice below.
  const hasOneColumn = (layout.columns ?? 1) === 1;
  return (
    <FormDialog
      title="Page setup"
      action="Apply page setup"
      problem={problemOf(layout)}
      onApply={() => onApply(documentLayout(layout))}
      onClose={onClose}
      isUnsaved={isWritten}
    >
      <div className="field-grid">
        <PaperField
          label="Document paper"
          value={layout.paper}
          onChange={(paper) => edit({ paper })}
        />
        <ChoiceField
          caption="Orientation"
          choices={orientations}
          value={layout.landscape ? "landscape" : "portrait"}
          onChange={(orientation) => edit({ landscape: orientation === "landscape" })}
        />
        <MarginFields unit="inches" value={layout} onChange={edit} />
        <ChoiceField
          caption="Columns"
          choices={columnCounts}
          value={layout.columns ?? 1}
          onChange={(columns) => setLayout(withColumns(layout, columns))}
        />
        <NumberField
          caption="Column spacing (inches)"
          label="Document column spacing"
          min={0}
          max={2}
          step={0.05}
          disabled={hasOneColumn}
          value={layout.columnGap ?? 0.25}
          onChange={(columnGap) => edit({ columnGap })}
        />
      </div>
      <CheckField
        caption="Line between columns"
        label="Line between document columns"
        disabled={hasOneColumn}
        value={layout.columnSeparator ?? false}
        onChange={(columnSeparator) => edit({ columnSeparator })}
      />
      <HeaderFields maxLength={longestHeader} value={layout} onChange={edit} />
      <CheckField
        caption="Show page numbers in the footer"
        value={layout.pageNumbers}
        onChange={(pageNumbers) => edit({ pageNumbers })}
      />
    </FormDialog>
  );
}

/** One column disables the spacing: one that is wrong couldn't be put right any more. */
function withColumns(layout: FullLayout, columns: number): FullLayout {
  const { columnGap, ...others } = layout;
  // The spacing is tested on its own, so a wrong margin doesn't cost a good spacing. With two or
  // three columns even a wrong one is kept, because its field is enabled and can be corrected. If
  // it is dropped, the field falls back to showing 0.25.
  const isKept = columns > 1 || !problemOf({ columnGap });
  return isKept ? { ...layout, columns } : { ...others, columns };
}

/**
 * Gives the message of the error that `documentLayout` throws, or undefined if it throws none. The
 * checked layout itself is thrown away, so this can run on each render and on a part of a layout.
 */
function problemOf(layout: DocumentLayout): string | undefined {
  try {
    documentLayout(layout);
    return undefined;
  } catch (failure) {
    return failureMessage(failure);
  }
}

export function openPageSetup(document: OpenDocument): void {
  const { editor } = document;
  // Builds a transaction on the editor's state at the moment of the call, so it doesn't go back to
  // the document as it was on opening. Applying dispatches it. For unfinished writing only its
  // `doc` is read and turned into a model, and the editor stays untouched. That happens in a
  // function handed to `onUnfinished`, so the work is done when that function is called; a null
  // layout is passed on as null.
  const withLayout = (layout: FullLayout) =>
    editor.state.tr.setDocAttribute("pageLayout", documentLayout(layout));
  document.showDialog(
    <PageSetupDialog
      value={editor.state.doc.attrs.pageLayout}
      onWrite={(layout) =>
        document.props.onUnfinished(
          layout && (() => toModel(document.model, withLayout(layout).doc)),
        )
      }
      onApply={(layout) =>
        applyFromDialog(document, () => editor.view.dispatch(withLayout(layout)))
      }
      onClose={() => closeDialog(document)}
    />,
  );
}
