// Puts another text into a text area, and takes the longer the more differs. Setting the whole
// value would lay a long text out anew, which takes seconds.

import { changedRange } from "./changed-range";

/** Nobody hears of it as of something typed. */
export function replaceText(area: HTMLTextAreaElement, text: string) {
  const before = area.value;
  const { start, end } = changedRange(before, text);
  // Whole lines, because the browser never removes a part of what it takes for one letter.
  const from = before.slice(0, start).lastIndexOf("\n") + 1;
  const lineEnd = before.indexOf("\n", end);
  const to = lineEnd === -1 ? before.length : lineEnd;
  const lines = text.slice(from, text.length - (before.length - to));

  const keepQuiet = (event: Event) => event.stopPropagation();
  area.addEventListener("input", keepQuiet);
  area.setSelectionRange(from, to);
  // As "insertText", each line would take as long as a key.
  const html = lines.replace(/[&<]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  document.execCommand(html ? "insertHTML" : "delete", false, html);
  area.removeEventListener("input", keepQuiet);
  if (area.value !== text) area.value = text; // which is always exact
}
