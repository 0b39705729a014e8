// The clipboard has the same content in several forms. The toolkit takes the web page among them,
// which isn't always the best one, nor complete.

import type { EditorView } from "@tiptap/pm/view";
import { reviewOf } from "../model/review";
import { ownCopy } from "./copied-content";
import { withPictures } from "./pictures-of-office-programs";

/** For the event "paste", before the toolkit reads it. Gives false where the toolkit may choose. */
export function chooseContent(view: EditorView, event: ClipboardEvent): boolean {
  const { clipboardData } = event;
  const html = clipboardData?.getData("text/html");
  const { doc, selection } = view.state;
  const isCode = selection.$from.parent.type.spec.code;
  if (!clipboardData || !html || isCode || !view.editable || view.composing) return false;
  if (html.includes(ownCopy)) return false; // that is complete
  const text = clipboardData.getData("text/plain").replace(/\r?\n$/, "");
  if (/<img\b/i.test(html)) {
    const complete = withPictures(html, clipboardData.getData("text/rtf"));
    if (!complete) return false;
    view.pasteHTML(complete, event);
  } else if (isForLine(html, text, reviewOf(doc).enabled)) view.pasteText(text, event);
  else return false;
  event.preventDefault();
  return true;
}

/**
 * One cell of a worksheet goes into the line in which one writes, and needs no table there. So does a
 * row while changes are tracked, since only text can be.
 */
function isForLine(html: string, text: string, isTracked: boolean): boolean {
  const cells = html.match(/<t[dh]\b/gi)?.length ?? 0;
  if (cells === 0 || text === "") return false;
  const isTable = /<table\b/i.test(html);
  return text.includes("\n") ? !isTable : cells === 1 || isTracked;
}
