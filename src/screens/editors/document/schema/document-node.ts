// The root of the editor's tree. It carries page setup and review settings, so that
// they change with the text, in the same undo history.

import { Node, type EditorEvents } from "@tiptap/core";
import type { Node as DocumentTree } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";

export const DocumentNode = Node.create({
  name: "doc",
  topNode: true,
  content: "block+",
  addAttributes: () => ({
    pageLayout: { default: null, rendered: false },
    review: { default: null, rendered: false },
  }),
  addProseMirrorPlugins() {
    const { editor } = this;
    const keepText = new Plugin({
      view(view) {
        // For another attribute here, the toolkit would draw the whole text anew, and the page
        // would jump. The text looks the same, so what is drawn takes the attributes over.
        const keep = ({ nextState: { doc } }: EditorEvents["beforeTransaction"]) => {
          const { docView } = view as unknown as { docView: { node: DocumentTree } };
          if (!docView.node.sameMarkup(doc)) docView.node = doc.copy(docView.node.content);
        };
        editor.on("beforeTransaction", keep);
        return { destroy: () => void editor.off("beforeTransaction", keep) };
      },
    });
    return [keepText];
  },
});
