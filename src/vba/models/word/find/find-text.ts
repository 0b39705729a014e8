// The texts of Find and Replace as macros write them: "^p" is the end of a paragraph.

import { vbaFailure } from "../../../runtime/values/failures";
import { lineBreak, paragraphMark } from "../text/story";

const characters: ReadonlyMap<string, string> = new Map([
  ["p", paragraphMark],
  ["13", paragraphMark],
  ["l", lineBreak],
  ["11", lineBreak],
  ["t", "\t"],
  ["9", "\t"],
  ["s", "\u00a0"],
  ["+", "—"],
  ["=", "–"],
  ["^", "^"],
]);

/** The characters that the text stands for. A code that isn't known ends the run. */
export function findText(written: string): string {
  return written.replace(/\^(\d+|.?)/gsu, (code, name: string) => {
    const character = characters.get(name);
    if (character !== undefined) return character;
    throw vbaFailure(
      "Word Find code ",
      code,
      " is not implemented yet. Write ^^ for the character itself.",
    );
  });
}
