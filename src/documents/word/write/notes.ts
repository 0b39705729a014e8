// Footnotes and endnotes. Each begins with its own number, and the lines between text
// and notes are notes of a kind too.

import { noteRun } from "./inline";
import { plainRun, word, wordPart } from "./markup";

type NoteType = "footnote" | "endnote";

const separators = { separator: -1, continuationSeparator: 0 };

export function notesPart(type: NoteType, texts: readonly string[]): string {
  const lines = Object.entries(separators).map(([kind, id]) =>
    word(type, { type: kind, id }, `<w:p><w:r>${word(kind)}</w:r></w:p>`),
  );
  const notes = texts.map((text, index) => {
    const paragraphs = text.split(/\r?\n/).map((line, number) => {
      const mark = number === 0 ? noteRun(type, `${type}Ref`) : "";
      return word("p", {}, mark + plainRun(line));
    });
    return word(type, { id: index + 1 }, paragraphs.join(""));
  });
  return wordPart(`${type}s`, lines.join("") + notes.join(""));
}

/** What the settings say of the lines. */
export function noteSettings(type: NoteType): string {
  const lines = Object.values(separators).map((id) => word(type, { id }));
  return word(`${type}Pr`, {}, lines.join(""));
}
