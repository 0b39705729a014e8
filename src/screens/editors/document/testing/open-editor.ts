// An editor of a document in a test's page (`// @vitest-environment jsdom`), with
// everything that the real one has but the screen around it.

import type { Editor } from "@tiptap/core";
import { onTestFinished } from "vitest";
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

/** It closes when the test ends. */
export function openEditor(model: RichDocument, { editable = true } = {}): OpenEditor {
  const messages: string[] = [];
  const editor = createEditor(model, editable, {
    report: (message) => messages.push(message),
    latestModel: () => model,
  });
  onTestFinished(() => editor.destroy());
  editor.mount(document.body.appendChild(document.createElement("div")));
  return { editor, messages, model: () => toModel(model, editor.state.doc) };
}
