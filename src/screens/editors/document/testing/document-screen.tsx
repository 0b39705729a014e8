// The whole screen of a document in a test's page (`// @vitest-environment jsdom`), used
// as a person uses it: by the names of what is on it.

import type { Editor } from "@tiptap/core";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { onTestFinished } from "vitest";
import type { DocumentView } from "../../../../core/model/document-session";
import type { RichDocument } from "../../../../documents/model/rich-document";
import type { DocumentEditorProps } from "../../editor-props";
import { DocumentEditor } from "../document-editor";
import { checkEdit } from "./check-edit";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// The test's page lays nothing out.
Object.assign(Range.prototype, {
  getClientRects: () => [],
  getBoundingClientRect: () => new DOMRect(),
});
Element.prototype.checkVisibility ??= () => false;
if (!document.fonts) Object.assign(document, { fonts: new EventTarget() });
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
};

export async function openScreen(model: RichDocument, view: Partial<DocumentView> = {}) {
  const messages: string[] = [];
  const exported: string[] = [];
  let session = { id: "file", model, editable: true, path: "", ...view } as DocumentView;
  const actions = {
    onChange: (model: RichDocument) => draw({ model }),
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
    messages,
    exported,
    /** A button in the ribbon, below the tab of this name, or in the open dialog. */
    async click(...names: string[]) {
      for (const name of names) await act(async () => button(name).click());
    },
    /** Clicks a button that edits the document, and checks the edit. */
    async clickAndCheck(name: string) {
      const opened = {
        editor: content.editor,
        messages,
        model: () => session.model as RichDocument,
      };
      await act(async () => void (await checkEdit(opened, () => button(name).click())));
    },
    /** Types into fields, chooses in lists and sets boxes, by their accessible names. */
    async fill(values: Record<string, string | boolean>) {
      for (const [name, value] of Object.entries(values)) await act(async () => enter(name, value));
    },
    select: (from: number, to = from) =>
      act(async () => void content.editor.commands.setTextSelection({ from, to })),
    doubleClick: (selector: string) =>
      act(async () => {
        const event = new MouseEvent("dblclick", { bubbles: true, cancelable: true });
        content.querySelector(selector)!.dispatchEvent(event);
      }),
  };
}

export const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]');
export const alertText = () => dialog()?.querySelector('[role="alert"]')?.textContent;

/** What the fields of the open dialog show. */
export function fieldValue(name: string): string | boolean {
  const field = fieldNamed(name);
  return field instanceof HTMLInputElement && field.type === "checkbox"
    ? field.checked
    : field.value;
}

export function button(name: string): HTMLButtonElement {
  const place = dialog() ?? document;
  const found = [...place.querySelectorAll("button")].find(
    (each) => (each.ariaLabel ?? each.textContent) === name,
  );
  if (!found) throw new Error(`There is no “${name}”.`);
  return found;
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

function fieldNamed(name: string): Field {
  const found = [...dialog()!.querySelectorAll<Field>("input, select, textarea")].find(
    (field) => (field.ariaLabel ?? ownText(field.labels![0]!)) === name,
  );
  if (!found) throw new Error(`There is no field “${name}”.`);
  return found;
}

/** Without the choices of a list in it. */
function ownText({ childNodes }: HTMLElement): string {
  return [...childNodes].map((node) => (node instanceof Text ? node.data : "")).join("");
}

function enter(name: string, value: string | boolean) {
  const field = fieldNamed(name);
  if (typeof value === "boolean") return field.click();
  // Past React, which keeps its own record of what a field holds.
  const prototype = Object.getPrototypeOf(field) as Field;
  Object.getOwnPropertyDescriptor(prototype, "value")!.set!.call(field, value);
  const type = field instanceof HTMLSelectElement ? "change" : "input";
  field.dispatchEvent(new Event(type, { bubbles: true }));
}
