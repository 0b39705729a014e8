// Builds the toolkit's editor over a document. It can do without a page until it is
// mounted, and a document that can't be read never becomes an empty one.

import { Editor } from "@tiptap/core";
import type { RichDocument } from "../../../documents/model/rich-document";
import { documentExtensions, type EditorServices } from "./document-extensions";
import { toEditor } from "./model/to-editor";
import { listsBeginAsTyped } from "./schema/text-blocks";

export function createEditor(
  model: RichDocument,
  editable: boolean,
  services: EditorServices,
): Editor {
  return new Editor({
    element: null,
    extensions: documentExtensions(services),
    editable,
    injectCSS: false,
    enableInputRules: listsBeginAsTyped,
    enablePasteRules: false,
    enableCoreExtensions: {
      delete: false, // it watches for deletions that nobody here asks about
      clipboardTextSerializer: false, // ours knows tables
    },
    editorProps: {
      attributes: {
        class: "document-content",
        "aria-label": "Document content",
        "aria-multiline": "true",
        spellcheck: "true",
        // Only what can be edited takes the keyboard by itself, and readers scroll with it.
        ...(!editable && { tabindex: "0", "aria-readonly": "true" }),
      },
    },
    onBeforeCreate: ({ editor }) => {
      editor.options.content = toEditor(model, editor.schema) as object;
    },
  });
}
