// The whole screen of a document in a test's page (`// @vitest-environment jsdom`), used
// as a person uses it: by the names of what is on it.

import type { Editor } from "@tiptap/core";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { onTestFinished } from "vitest";
import type { DocumentView } from "../../../../core/model/document-session";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { actAndDraw } from "../../../testing/act-and-draw";
import { button, dialog, fill } from "../../../testing/dialog-controls";
import { fakeTamwick } from "../../../testing/fake-tamwick";
import type { DocumentEditorProps } from "../../editor-props";
import { DocumentEditor } from "../document-editor";
import { checkEdit } from "./check-edit";
import "./no-layout";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

Element.prototype.checkVisibility ??= () => false;
if (!document.fonts) Object.assign(document, { fonts: new EventTarget() });
class Observer {
  observe() {}
  unobserve() {}
  disconnect() {}
}
globalThis.ResizeObserver ??= Observer;
if (!window.tamwick) Object.assign(window, { tamwick: fakeTamwick() });
globalThis.IntersectionObserver ??= Observer as unknown as typeof IntersectionObserver;

export async function openScreen(model: RichDocument, view: Partial<DocumentView> = {}) {
  const messages: string[] = [];
  const exported: string[] = [];
  let unfinished: (() => RichDocument) | null = null;
  let session = { id: "file", model, editable: true, path: "", ...view } as DocumentView;
  const actions = {
    onChange: (model: RichDocument) => draw({ model }),
    onUnfinished: (withInput: typeof unfinished) => (unfinished = withInput),
    onExport: (format: string) => void exported.push(dialog() ? "too early" : format),
    report: (message: string) => message && messages.push(message),
  };
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  function draw(changes: Partial<DocumentView> = {}) {
    session = { ...session, ...changes };
    const props = { session, fullScreen: false, ...actions } as unknown as DocumentEditorProps;
    root.render(<DocumentEditor {...props} />);
  }
  await act(async () => draw());
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });

  const content = document.querySelector<HTMLElement & { editor: Editor }>(".document-content")!;
  return {
    editor: content.editor,
    model: () => session.model as RichDocument,
    /** With what is being written in a dialog. */
    unfinishedModel: () => unfinished?.(),
    messages,
    exported,
    close: () => act(async () => root.unmount()),
    /** A button in the ribbon, below the tab of this name, or in the open dialog. */
    async click(...names: string[]) {
      for (const name of names) await actAndDraw(() => button(name).click());
    },
    /** Clicks a button that edits the document, and checks the edit. */
    async clickAndCheck(name: string) {
      const opened = {
        editor: content.editor,
        messages,
        model: () => session.model as RichDocument,
      };
      await actAndDraw(() => checkEdit(opened, () => button(name).click()));
    },
    fill,
    select: (from: number, to = from) =>
      actAndDraw(() => void content.editor.commands.setTextSelection({ from, to })),
    doubleClick: (selector: string) =>
      act(async () => {
        const event = new MouseEvent("dblclick", { bubbles: true, cancelable: true });
        content.querySelector(selector)!.dispatchEvent(event);
      }),
  };
}
