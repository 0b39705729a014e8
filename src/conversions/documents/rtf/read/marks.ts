// The formats of text. Each combination is one list wherever it occurs, so that runs which
// look alike are found without comparing them.

import type { SimpleMark, SimpleMarkType } from "../../../../documents/model/rich-document";

export type Marks = readonly SimpleMark[];

export const noMarks: Marks = [];

/** In the order in which they stand in a list, by the control words that set them. */
const types = new Map<string, SimpleMarkType>([
  ["b", "bold"],
  ["i", "italic"],
  ["ul", "underline"],
  ["strike", "strike"],
  ["super", "superscript"],
  ["sub", "subscript"],
]);

const lists = new Map<string, Marks>([["", noMarks]]);

/** The marks with that of a control word, or without it. */
export function withMark(marks: Marks, word: string, isOn: boolean): Marks {
  const changed = types.get(word);
  const wanted = [...types.values()].filter((type) =>
    type === changed ? isOn : marks.some((mark) => mark.type === type),
  );
  const key = wanted.join();
  const known = lists.get(key) ?? wanted.map((type) => ({ type }));
  lists.set(key, known);
  return known;
}
