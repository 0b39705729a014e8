// Numbers list items the way Word does: every list of one definition continues the
// same count, wherever it stands, unless it starts anew once.

import { largestListStart } from "../../../model/node-rules";
import type { ParagraphAttributes } from "../../../model/rich-document";
import { isWithin } from "../word-values";

/** One level of one list, as far as the model can show it. */
export type WordListDefinition = {
  ordered: boolean; // decimal numbers, else bullets
  start: number;
  identity: string; // lists of one identity share their count
  instance: string; // the list's own id
  level: number; // 0 to 8
  restart: boolean; // this list begins at its own start
  indent?: ParagraphAttributes; // of its items
};

type Sequence = {
  values: number[]; // the last number of each level
  restarted: Set<string>; // lists and levels that have begun at their own start
};

const deepestLevel = 8;

export type ListCounter = (definition: Omit<WordListDefinition, "ordered">) => number;

/** A new counter. It gives the number of each next item. */
export function wordListSequence(): ListCounter {
  const sequences = new Map<string, Sequence>();

  return (definition) => {
    if (!isCountable(definition)) throw new Error("Invalid Word list sequence.");
    const { identity, instance, level, start, restart } = definition;
    let sequence = sequences.get(identity);
    if (!sequence) sequences.set(identity, (sequence = { values: [], restarted: new Set() }));
    const { values, restarted } = sequence;

    const place = `${level} ${instance}`;
    if (restart && !restarted.has(place)) {
      restarted.add(place);
      values[level] = start - 1;
    }
    const last = values[level];
    const number = last === undefined ? start : last + 1;
    values[level] = number;
    values.length = level + 1; // deeper levels begin again
    return number;
  };
}

function isCountable(definition: Omit<WordListDefinition, "ordered">): boolean {
  const { identity, instance, level, start, restart } = definition;
  return (
    typeof identity === "string" &&
    identity !== "" &&
    typeof instance === "string" &&
    isWithin(level, 0, deepestLevel) &&
    isWithin(start, 1, largestListStart) &&
    typeof restart === "boolean"
  );
}
