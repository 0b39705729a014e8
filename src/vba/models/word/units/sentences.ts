// Sentences as a word processor counts them, each with the space behind it. Where its rules
// are not known, nothing is guessed.

import { vbaFailure } from "../../../runtime/values/failures";
import { spaces } from "./words";

const unchanged = "No changes were applied.";
const refusals = {
  controls:
    "Word sentence movement across repeated tab or soft-break controls is not implemented yet.",
  quotation:
    "Quoted, parenthesized and CJK-punctuated Word sentence movement is not implemented yet.",
  tight: "Word sentence movement without whitespace after punctuation is not implemented yet.",
};

/**
 * At the same place the first alternative that fits wins, so the refusals have to stand before
 * `end`. The point in "3.5" fits none of them, as neither a letter nor a space follows, and the
 * sentence goes on.
 */
const notable = new RegExp(
  [
    String.raw`(?<controls>[\t\v][\t\v])`,
    String.raw`(?<quotation>["()[\]{}\u2018\u201c\u201d\u3002\uff01\uff1f\n]|(?<!\p{L})['’]|['’](?!\p{L}))`,
    String.raw`(?<tight>[.!?]+\p{L})`,
    String.raw`(?<end>[.!?]+(?:[${spaces}]*(?:[\t\v]|\r+)|[${spaces}]+)|\r+)`,
  ].join("|"),
  "gu",
);

/** Where each sentence ends. `tick` charges for every 256 characters. */
export function wordSentenceUnits(text: string, tick: () => void): number[] {
  for (let at = 0; at <= text.length; at += 256) tick();
  const ends: number[] = [];
  for (const { index, 0: match, groups = {} } of text.matchAll(notable)) {
    if (groups.end === undefined) refuse(groups);
    const end = index + match.length;
    // `end` takes one tab or soft break at most, so a second one right behind it shows only here.
    if (/[\t\v]$/.test(match) && /[\t\v]/.test(text[end] ?? "")) refuse({ controls: match });
    ends.push(end);
  }
  // Text behind the last match is a sentence too. An empty text gets the single end 0.
  if (ends.at(-1) !== text.length) ends.push(text.length);
  return ends;
}

function refuse(groups: Record<string, string | undefined>): never {
  const reason = (["controls", "quotation", "tight"] as const).find((name) => groups[name]);
  throw vbaFailure(`${refusals[reason!]} ${unchanged}`);
}
