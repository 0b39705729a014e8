import { endlessPieces, pieceStyle } from "../../core/model/text/strangers-text";
import { htmlEscape } from "./html-escape";

/** A text as HTML that a browser lays out in time, whoever wrote it. */
export function plainTextHtml(text: string): string {
  let html = "";
  let done = 0;
  for (const { from, to } of endlessPieces(text)) {
    html += htmlEscape(text.slice(done, from));
    html += `<span style="${pieceStyle}">${htmlEscape(text.slice(from, to))}</span>`;
    done = to;
  }
  return html + htmlEscape(text.slice(done));
}
