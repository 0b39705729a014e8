// What must hold after every edit of every document.

import type { Editor } from "@tiptap/core";
import { closeHistory, undoDepth } from "@tiptap/pm/history";
import type { Schema } from "@tiptap/pm/model";
import { expect } from "vitest";
import { canonical } from "../../../../documents/model/canonical";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { validateRichDocument } from "../../../../documents/model/validate";
import { readRichDocument } from "../../../../documents/word/read-document";
import { writeRichDocument } from "../../../../documents/word/write-document";
import { toEditor } from "../model/to-editor";
import { toModel } from "../model/to-model";
import type { OpenEditor } from "./open-editor";

// A test's page brings byte arrays of its own, which the code for files doesn't know.
globalThis.Uint8Array = Object.getPrototypeOf(Buffer);

/**
 * Runs the edit. Then the document must be valid, saving and reopening must lose
 * nothing, and undo must bring back the original. Gives the document after the edit,
 * which the editor holds again at the end.
 */
export async function checkEdit(
  { editor, model }: OpenEditor,
  edit: () => unknown,
): Promise<RichDocument> {
  const before = model();
  editor.view.dispatch(closeHistory(editor.state.tr));
  const depth = undoDepth(editor.state);
  edit();
  const after = model();
  await checkDocument(after, editor.schema);

  const steps = undoDepth(editor.state) - depth;
  repeat(steps, () => editor.commands.undo());
  expectSame(model(), before);
  repeat(steps, () => editor.commands.redo());
  expectSame(model(), after);
  return after;
}

/**
 * Whether the document is valid, and the same after a save and in a new editor. There, all changes
 * show.
 */
export async function checkDocument(model: RichDocument, schema: Schema): Promise<void> {
  validateRichDocument(model);
  const { model: reopened } = readRichDocument(await writeRichDocument(model));
  const review = { ...model.review, display: "markup" as const };
  expectSame(toModel(reopened, toEditor(reopened, schema)), { ...model, review });
}

export function expectSame(actual: RichDocument, expected: RichDocument): void {
  expect(canonical(actual)).toEqual(canonical(expected));
}

function repeat(times: number, work: () => void): void {
  for (let i = 0; i < times; i += 1) work();
}

/** Types as a user does: through everything that listens to typing. */
export function type(editor: Editor, text: string): void {
  for (const character of text) {
    const { from, to } = editor.state.selection;
    const plain = () => editor.state.tr.insertText(character, from, to);
    const isHandled = editor.view.someProp("handleTextInput", (handle) =>
      handle(editor.view, from, to, character, plain),
    );
    if (!isHandled) editor.view.dispatch(plain());
  }
}

/** Pastes as a user does, at the selection. */
export function paste(
  { view }: Editor,
  html: string,
  text = "",
  { files = [] }: { files?: unknown[] } = {},
): void {
  const contents = new Map([
    ["text/html", html],
    ["text/plain", text],
  ]);
  const clipboardData = { getData: (type: string) => contents.get(type) ?? "", files };
  view.dom.dispatchEvent(Object.assign(new Event("paste"), { clipboardData }));
}
