// The toolkit by itself in an empty page: what the document editor is measured against.

import { Editor, type JSONContent } from "@tiptap/core";
import { StarterKit } from "@tiptap/starter-kit";

/** Milliseconds until the document is drawn. */
export async function showBareToolkit(content: JSONContent): Promise<number> {
  document.body.innerHTML =
    '<div style="height: 95vh; overflow: auto"><div style="width: 624px; margin: auto"></div></div>';
  const start = performance.now();
  const editor = new Editor({
    element: document.querySelector<HTMLElement>("div > div")!,
    extensions: [StarterKit.configure({ trailingNode: false })],
    content,
  });
  await new Promise((frame) => requestAnimationFrame(frame));
  await scheduler.postTask(() => {}, { priority: "user-blocking" });
  editor.view.dom.classList.add("document-content");
  return performance.now() - start;
}

Object.assign(window, { showBareToolkit });
