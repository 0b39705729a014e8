import type { ChainedCommands, Editor } from "@tiptap/core";

/** Begins an edit of the selected text, which also gets the keyboard. */
export function edit({ editor }: { editor: Editor }): ChainedCommands {
  editor.view.focus();
  return editor.chain();
}
