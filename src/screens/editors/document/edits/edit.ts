import type { ChainedCommands, Editor } from "@tiptap/core";

/** Begins a command for the selected text, which also gets the keyboard. Undo takes it back alone. */
export function edit({ editor }: { editor: Editor }): ChainedCommands {
  editor.view.focus();
  return editor.chain().setMeta("uiEvent", "command");
}
