// Finds the texts of a Word body in its markup, without parsing it: where only words
// change, everything between them stays as it was written. Unusual markup hides a text or
// shows one too many, so callers compare what they get with the imported document.

import { shownLetters } from "../import/word-values";

export type TextPlace = {
  text: string;
  /** Tabs and special hyphens are elements that can't hold other text. */
  isFixed: boolean;
  /** The start tag without its ">". */
  tag: string;
  from: number; // of the whole element in the markup
  to: number;
};

const characters = new Map([
  ["tab", "\t"],
  ["softHyphen", "\u00ad"],
  ["noBreakHyphen", "\u2011"],
]);

export const keepsBlanks = (tag: string) => /\sxml:space\s*=\s*["']preserve["']/.test(tag);

/** In their order. Elements without text are left out. */
export function textPlaces(markup: string): TextPlace[] {
  const [, prefix = ""] = /<([\w.-]+:)?document[\s>]/.exec(markup) ?? [];
  const pattern = new RegExp(
    `(<${prefix}(t|delText)(?:\\s[^<>]*[^<>/])?)>([^<]*)</${prefix}\\2\\s*>` +
      `|(<${prefix}(tab|softHyphen|noBreakHyphen))\\s*/>`,
    "g",
  );
  pattern.lastIndex = markup.indexOf(`<${prefix}body`);
  const places: TextPlace[] = [];
  for (let match = pattern.exec(markup); match; match = pattern.exec(markup)) {
    const [whole, tag, , content, emptyTag, name] = match;
    const text = name
      ? characters.get(name)!
      : shownLetters(unescaped(content), () => keepsBlanks(tag));
    if (text === "") continue;
    const to = match.index + whole.length;
    places.push({ text, isFixed: name !== undefined, tag: tag ?? emptyTag, from: match.index, to });
  }
  return places;
}

const entities = new Map([
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["apos", "'"],
]);

function unescaped(content: string): string {
  const text = content.includes("\r") ? content.replace(/\r\n?/g, "\n") : content;
  if (!text.includes("&")) return text;
  return text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal, hexadecimal, name) => {
    if (name) return entities.get(name) ?? whole;
    return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16));
  });
}
