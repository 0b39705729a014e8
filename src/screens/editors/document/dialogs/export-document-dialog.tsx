// Asks for the format of a copy, and says beforehand what such a copy leaves out.

import { useState } from "react";
import { documentFormats, offeredFormats } from "../../../../core/model/export-formats";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { ChoiceField } from "../../dialogs/form-fields";
import type { OpenDocument } from "../open-document";
import { closeDialog } from "./apply-from-dialog";

type ExportDocumentDialogProps = {
  onExport: (format: string) => Refusal;
  onClose: () => void;
};

/**
 * The note under the choice is looked up with the chosen format on each render and asserted to
 * exist, so every value that `format` can hold must be a key of `documentFormats`. That includes
 * the "rtf" it starts with: a missing key would throw while rendering.
 */
function ExportDocumentDialog({ onExport, onClose }: ExportDocumentDialogProps) {
  const [format, setFormat] = useState("rtf");
  return (
    <FormDialog
      title="Export document copy"
      action="Export copy"
      onApply={() => onExport(format)}
      onClose={onClose}
    >
      <ChoiceField
        caption="File format"
        label="Document export format"
        choices={offeredFormats(documentFormats)}
        value={format}
        onChange={setFormat}
      />
      <p>{documentFormats.get(format)!.note}</p>
    </FormDialog>
  );
}

/**
 * Nothing is returned from `onExport` here, so this dialog never shows a refusal. It is closed
 * before the format is handed on, and whatever goes wrong later has to be reported elsewhere.
 */
export function openExportDocument(document: OpenDocument): void {
  document.showDialog(
    <ExportDocumentDialog
      onExport={(format) => {
        // The system asks the next questions.
        closeDialog(document);
        document.props.onExport(format);
      }}
      onClose={() => closeDialog(document)}
    />,
  );
}
