// Sets the address of a link in a comment. The selected text, or the link at the cursor,
// is kept from when the controls opened.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { useState, type KeyboardEvent } from "react";
import { longestLink } from "../../../../documents/model/safe-link";
import { commentLinkHref } from "../../../../documents/review/comment-link";

export type OpenLink = { address: string; doc: Node; from: number; to: number };

/** Throws a sentence for the user where there is nothing to link. */
export function openLink(editor: Editor): OpenLink {
  const { doc, selection } = editor.state;
  if (selection.empty && !editor.isActive("link"))
    throw new Error("Select comment text to add a link.");
  const { from, to } = selection;
  return { address: editor.getAttributes("link").href ?? "", doc, from, to };
}

/** Throws a sentence for the user when the address can't be set. */
function applyLink(editor: Editor, { doc, from, to }: OpenLink, address: string): void {
  const href = commentLinkHref(address.trim());
  if (!editor.state.doc.eq(doc))
    throw new Error("The comment changed. Cancel the link controls and select the text again.");
  editor.view.focus();
  const link = editor.chain().setTextSelection({ from, to }).extendMarkRange("link");
  link.setMark("link", { href }).run();
  if (editor.getAttributes("link").href !== href)
    throw new Error("The link could not be applied. Check the comment size and formatting limits.");
}

type CommentLinkControlsProps = {
  editor: Editor;
  link: OpenLink;
  /** Takes the sentence of a refusal, or an empty one. */
  report: (sentence: string) => void;
  onClose: () => void;
};

export function CommentLinkControls({ editor, link, report, onClose }: CommentLinkControlsProps) {
  const [address, setAddress] = useState(link.address);

  function close() {
    report("");
    onClose();
    editor.view.focus();
  }

  function apply() {
    try {
      applyLink(editor, link, address);
      close();
    } catch (failure) {
      report((failure as Error).message);
    }
  }

  // The same keys would send the whole comment, or drop it.
  function handleKey(event: KeyboardEvent) {
    if (event.key !== "Enter" && event.key !== "Escape") return;
    if (event.key === "Enter" && event.target instanceof HTMLButtonElement) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Enter") apply();
    else close();
  }

  return (
    <div
      className="comment-link-controls"
      role="group"
      aria-label="Comment link controls"
      onKeyDown={handleKey}
    >
      <label>
        HTTPS or email link
        <input
          autoFocus
          aria-label="Comment link address"
          maxLength={longestLink}
          value={address}
          onChange={(event) => setAddress(event.target.value)}
        />
      </label>
      <button type="button" onClick={close}>
        Cancel link
      </button>
      <button type="button" onClick={apply}>
        Apply link
      </button>
    </div>
  );
}
