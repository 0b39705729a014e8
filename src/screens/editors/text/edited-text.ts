// A plain text while it is edited in a text area. The area knows only line feeds,
// but a file may end its lines otherwise, or in several ways. An edit therefore
// changes nothing but the range that was edited, and new lines end as the file's
// own do.

import { changedRange } from "./changed-range";

type LineEnd = "\n" | "\r\n" | "\r";

export type EditedText = {
  /** With the file's own line ends. */
  text: string;
  /** As the text area has it. */
  shown: string;
  lineEnd: LineEnd;
};

const lineEnds = /\r\n?|\n/g;

export function editedText(text: string): EditedText {
  const [lineEnd] = text.match(/\r\n?|\n/) ?? ["\n"];
  return {
    text,
    shown: text.includes("\r") ? text.replace(lineEnds, "\n") : text,
    lineEnd: lineEnd as LineEnd,
  };
}

/** Takes over what the text area shows now. */
export function takeEdit(before: EditedText, shown: string): EditedText {
  const { start, end, inserted } = changedRange(before.shown, shown);
  const typed = inserted.replaceAll("\n", before.lineEnd);
  const head = join(before.text.slice(0, ownOffset(before, start)), typed);
  const tail = before.text.slice(ownOffset(before, end));
  return { ...before, shown, text: join(head, tail) };
}

/** Where a place in the shown text lies in the file's own: each CR LF counts one more. */
function ownOffset({ text, shown }: EditedText, place: number) {
  if (text.length === shown.length) return place;
  let own = place;
  for (let at = text.indexOf("\r\n"); at !== -1 && at < own; at = text.indexOf("\r\n", at + 2))
    own += 1;
  return own;
}

/** A lone CR would grow together with a line feed after it: it gets one of its own. */
function join(head: string, tail: string) {
  const wouldMerge = head.endsWith("\r") && tail.startsWith("\n");
  return wouldMerge ? `${head}\n${tail}` : head + tail;
}
