// Asks for an address and links the selected text with it.

import { useState } from "react";
import { isDocumentLink } from "../../../../documents/model/mark-rules";
import { parseUrl } from "../../../../core/model/parse-url";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import { refuse } from "../edits/apply-change";
import type { OpenDocument } from "../open-document";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";

const usualStart = "https://";

type InsertLinkDialogProps = {
  onInsert: (address: string) => Refusal;
  onClose: () => void;
};

function InsertLinkDialog({ onInsert, onClose }: InsertLinkDialogProps) {
  const [address, setAddress] = useState(usualStart);
  return (
    <FormDialog
      title="Insert link"
      action="Apply link"
      onApply={() => onInsert(address)}
      onClose={onClose}
    >
      <TextField
        caption="HTTPS or email address"
        isCode
        value={address}
        onChange={(text) => setAddress(withOneStart(text))}
      />
    </FormDialog>
  );
}

/** An address that is pasted behind the usual start brings its own. */
function withOneStart(address: string): string {
  return address.replace(/^https:\/\/(?=[a-z]+:\/\/|mailto:)/i, "");
}

export function openInsertLink(document: OpenDocument): void {
  document.showDialog(
    <InsertLinkDialog
      onInsert={(address) => applyFromDialog(document, () => insertLink(document, address))}
      onClose={() => closeDialog(document)}
    />,
  );
}

const emailAddress = /^[^\s@:/?#]+@[^\s@:/?#]+$/;

/** An email address may stand alone, or be typed behind the usual start. */
function readAddress(typed: string): { text: string; url: URL | undefined } {
  const text = typed.trim();
  const email = text.replace(/^https:\/\//i, "");
  return emailAddress.test(email)
    ? { text: email, url: parseUrl(`mailto:${email}`) }
    : { text, url: parseUrl(text) };
}

/** Links the selected text, or the whole link at the cursor, or else the address itself. */
function insertLink({ editor, props }: OpenDocument, typed: string): void {
  const { text, url } = readAddress(typed);
  if (!isDocumentLink(url?.href)) return refuse("Use an HTTPS or email link.", props.report);
  const attrs = { href: url!.href };
  editor
    .chain()
    .extendMarkRange("link")
    .command(({ tr, commands }) => {
      if (!tr.selection.empty) return commands.setMark("link", attrs);
      const { schema } = editor;
      const marks = schema.marks.link!.create(attrs).addToSet(tr.selection.$from.marks());
      tr.replaceSelectionWith(schema.text(text, marks), false);
      return true;
    })
    .run();
}
