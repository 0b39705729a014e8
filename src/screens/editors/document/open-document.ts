// One open document while its tab lives: the editor with its undo history, the view
// that the user chose, and the open dialog. Ribbon, page, panel and status bar read
// it through `useDocument`, and are drawn again only when what they read has changed.

import type { Editor } from "@tiptap/core";
import { createContext, useContext, type ReactNode } from "react";
import { sameValue } from "../../../core/model/same-value";
import type { RichDocument } from "../../../documents/model/rich-document";
import { afterFrame } from "../after-frame";
import type { DocumentEditorProps } from "../editor-props";
import { useValueOf } from "../use-value-of";
import { createEditor } from "./create-editor";
import { documentSummary, type DocumentSummary } from "./model/document-summary";
import { toModel } from "./model/to-model";

type DocumentView = {
  zoom: number; // percent, 50 to 180
  fitWidth: boolean; // in full screen
  scrollWidth: number; // pixels that the page has, 0 until they are known
  spellCheck: boolean;
  /** The system has a dictionary for it. */
  canCheckSpelling: boolean;
  reviewPanel: boolean;
  /** At most one is open. Whoever opens it makes it. */
  dialog: ReactNode;
};

export class OpenDocument {
  readonly editor: Editor;
  #props: DocumentEditorProps;
  #model: RichDocument;
  #view: DocumentView = {
    zoom: 100,
    fitWidth: true,
    scrollWidth: 0,
    spellCheck: true,
    canCheckSpelling: true,
    reviewPanel: false,
    dialog: null,
  };
  readonly #listeners = new Set<() => void>();

  constructor(props: DocumentEditorProps) {
    this.#props = props;
    this.#model = props.session.model as RichDocument;
    this.editor = createEditor(this.#model, props.session.editable, {
      report: (message) => this.#props.report(message),
      latestModel: () => this.#model,
    });
    this.editor.on("update", () => this.#reportChange());
    this.editor.on(
      "transaction",
      afterFrame(() => this.#tell()),
    );
  }

  /** What the window gave last: the file's record and its actions. */
  get props(): DocumentEditorProps {
    return this.#props;
  }

  /** Only what the editor doesn't know is taken from a newer model. */
  set props(props: DocumentEditorProps) {
    const isSame = sameValue(withoutText(props), withoutText(this.#props));
    this.#props = props;
    this.#model = props.session.model as RichDocument;
    if (isSame) return;
    const { editable } = props.session;
    if (editable !== this.editor.options.editable) this.editor.setEditable(editable, false);
    this.#tell();
  }

  get view(): DocumentView {
    return this.#view;
  }

  get summary(): DocumentSummary {
    return documentSummary(this.editor.state.doc);
  }

  /** The document as it stands now. */
  get model(): RichDocument {
    return toModel(this.#model, this.editor.state.doc);
  }

  setView(changes: Partial<DocumentView>) {
    this.#view = { ...this.#view, ...changes };
    this.#tell();
  }

  /** Replaces the open dialog. Null closes it. */
  showDialog(dialog: ReactNode) {
    this.setView({ dialog });
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  #reportChange() {
    if (!this.#props.session.editable) return;
    this.#model = this.model;
    this.#props.onChange(this.#model);
  }

  #tell() {
    for (const listener of this.#listeners) listener();
  }
}

/** After each key the window gives back the text that it was told. */
function withoutText({ session, ...actions }: DocumentEditorProps) {
  return { ...actions, ...session, model: undefined, dirty: undefined };
}

export const DocumentContext = createContext<OpenDocument | null>(null);

/** The open document itself, for actions. It stays the same while the tab lives. */
export function useOpenDocument(): OpenDocument {
  const document = useContext(DocumentContext);
  if (!document) throw new Error("There is no document around this part.");
  return document;
}

/**
 * A value of the open document. The part is drawn again when the value differs, field
 * by field; so give exactly what is shown, such as `({ summary }) => summary.words`.
 * For nodes of the editor or of React, pass `Object.is`: they are compared as wholes.
 */
export function useDocument<Value>(
  read: (document: OpenDocument) => Value,
  isSame: (a: Value, b: Value) => boolean = sameValue,
): Value {
  return useValueOf(useOpenDocument(), read, isSame);
}
