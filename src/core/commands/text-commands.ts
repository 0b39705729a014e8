// What the menu over a text asks of the system: its clipboard, and other spellings of a word.

import type { TextCommands } from "../bridge/commands";
import type { Handlers } from "./handlers";

export const textCommands: Handlers<TextCommands> = {
  async clipboard({ window }, { key }) {
    if (!["cut", "copy", "paste"].includes(key)) throw new Error("Choose cut, copy or paste.");
    await window.press(key);
    return true as const;
  },
  canCheckSpelling: ({ shell }) => shell.spelling.isAvailable(),
  spellings: async ({ shell }, { word }) =>
    (await shell.spelling.suggestions(String(word))) ?? null,
  wrongWords: ({ shell }, { words }) => shell.spelling.wrongWords(words.map(String)),
};
