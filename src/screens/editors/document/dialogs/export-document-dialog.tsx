// Asks for the format of a copy, and says beforehand what such a copy leaves out.

import { useState } from "react";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { ChoiceField, type Choices } from "../../dialogs/form-fields";
import type { OpenDocument } from "../open-document";
import { closeDialog } from "./apply-from-dialog";

const formats = [
  ["doc", "Word 97–2003 (.doc) — text only"],
  ["dot", "Word 97–2003 template (.dot) — text only"],
  ["strictdocx", "Strict Open XML (.docx)"],
  ["strictdotx", "Strict Open XML template (.dotx)"],
  ["rtf", "Rich text (.rtf)"],
  ["odt", "OpenDocument text (.odt)"],
  ["html", "Web document (.html)"],
  ["mhtml", "Single-file web document (.mhtml)"],
  ["wordxml", "Word 2003 XML (.xml)"],
  ["flatopc", "Flat Open XML (.xml)"],
  ["txt", "UTF-8 plain text (.txt)"],
] as const satisfies Choices<string>;

type Format = (typeof formats)[number][0];

const textOnly: ReadonlySet<Format> = new Set(["doc", "dot", "txt"]);

type ExportDocumentDialogProps = {
  onExport: (format: Format) => Refusal;
  onClose: () => void;
};

export function ExportDocumentDialog({ onExport, onClose }: ExportDocumentDialogProps) {
  const [format, setFormat] = useState<Format>("rtf");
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
        choices={formats}
        value={format}
        onChange={setFormat}
      />
      <p>
        {textOnly.has(format)
          ? "Text-only copies use Final text, including list labels and notes. Formatting, pictures, table layout, comments, headers, footers and macros are not included. Keep the DOCX original."
          : "This creates a separate copy. Keep DOCX as your editable original; some formats omit pictures, layout or advanced features."}
      </p>
    </FormDialog>
  );
}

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
