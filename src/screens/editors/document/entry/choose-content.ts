// The clipboard has the same content in several forms, and the toolkit takes the web page among them.
// One cell of a worksheet goes into the line in which one writes, and needs no table there.

import type { EditorView } from "@tiptap/pm/view";
import { ownCopy } from "./copied-content";

/** For the event "paste", before the toolkit reads it. Gives false where the toolkit may choose. */
export function chooseContent(view: EditorView, event: ClipboardEvent): boolean {
  const html = event.clipboardData?.getData("text/html") ?? "";
  const text = event.clipboardData?.getData("text/plain").replace(/\r?\n$/, "") ?? "";
  const isOneLine = text !== "" && !text.includes("\n"); // whole letters may stand in one cell, too
  const isOneCell = html.match(/<t[dh]\b/gi)?.length === 1 && !/<img\b/i.test(html);
  if (!isOneLine || !isOneCell || html.includes(ownCopy) || !view.editable || view.composing)
    return false;
  view.pasteText(text, event);
  event.preventDefault();
  return true;
}
