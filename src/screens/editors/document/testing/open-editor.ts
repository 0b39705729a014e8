// An editor of a document in a test's page (`// @vitest-environment jsdom`), with
// everything that the real one has but the screen around it.

import type { Editor } from "@tiptap/core";
import { onTestFinished, vi } from "vitest";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { createEditor } from "../create-editor";
import { toModel } from "../model/to-model";

export type OpenEditor = {
  editor: Editor;
  /** The document as it would be saved now. */
  model(): RichDocument;
  /** What was said in the message line, oldest first. */
  messages: string[];
};

/**
 * It closes when the test ends. Its clock stands still: undo takes back together what was
 * written within half a second, and a busy machine may need more between two letters.
 */
export function openEditor(model: RichDocument, { editable = true } = {}): OpenEditor {
  vi.setSystemTime(Date.now());
  onTestFinished(() => void vi.useRealTimers());
  const messages: string[] = [];
  const editor = createEditor(model, editable, {
    report: (message) => messages.push(message),
    latestModel: () => model,
  });
  onTestFinished(() => editor.destroy());
  editor.mount(document.body.appendChild(document.createElement("div")));
  return { editor, messages, model: () => toModel(model, editor.state.doc) };
}
