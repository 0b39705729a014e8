// The root of the editor's tree. It carries page setup and review settings, so that
// they change with the text, in the same undo history.

import { Node } from "@tiptap/core";

export const DocumentNode = Node.create({
  name: "doc",
  topNode: true,
  content: "block+",
  addAttributes: () => ({
    pageLayout: { default: null, rendered: false },
    review: { default: null, rendered: false },
  }),
});
