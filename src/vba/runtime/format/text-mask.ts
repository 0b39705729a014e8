// Texts under a mask: @ and & take the characters, @ leaves a blank where there is none.

import { vbaFailure } from "../values/failures";
import { isSpecial, type Section } from "./mask";

export function stringMask(source: string, tokens: Section): string {
  const has = (control: string) => tokens.some((token) => isSpecial(token, control));
  if (has("<") && has(">"))
    throw vbaFailure("Combined VBA Format case controls are not implemented yet.");
  const text = has("<") ? source.toLowerCase() : has(">") ? source.toUpperCase() : source;
  const visible = tokens.filter((token) => !isSpecial(token, "!<>"));
  const slots = visible.filter((token) => isSpecial(token, "@&")).length;
  const fromLeft = has("!");
  if (!fromLeft && text.length <= slots) return filled(visible, text, slots - text.length);
  const taken = fromLeft && text.length > slots ? text.slice(text.length - slots) : text;
  return filled(visible, taken, 0) + taken.slice(slots);
}

/** The first places may stay without a character, and those behind the text's end. */
function filled(tokens: Section, text: string, empty: number): string {
  let place = -empty;
  return tokens
    .map((token) => {
      if (!isSpecial(token, "@&")) return token.value;
      return text[place++] ?? (token.value === "@" ? " " : "");
    })
    .join("");
}
