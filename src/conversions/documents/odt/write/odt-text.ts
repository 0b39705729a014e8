// Writes text as OpenDocument has it: white space that should stay is an element.

import { escapeText } from "../../../../core/office/xml/write-xml";

export function writeOdtText(text: string): string {
  if (typeof text !== "string" || /\p{Surrogate}/u.test(text))
    throw new Error("Invalid OpenDocument text.");
  return escapeText(text.replace(/\r\n?/g, "\n")).replace(/ +|\t|\n/g, whiteSpace);
}

function whiteSpace(found: string): string {
  if (found === "\t") return "<text:tab/>";
  if (found === "\n") return "<text:line-break/>";
  return found.length === 1 ? "<text:s/>" : `<text:s text:c="${found.length}"/>`;
}
