// A plain text while it is edited. The editor knows only lines, but a file may end them
// in one way or in several. An edit therefore changes nothing but its own ranges, and
// new lines end as the file's first one does.

import type { ChangeSet } from "@codemirror/state";

/** The text with the file's own line ends, after changes of what the editor shows. */
export function takeChanges(text: string, changes: ChangeSet): string {
  const lineEnd = /\r\n?|\n/.exec(text)?.[0] ?? "\n";
  const hasPairs = text.length !== changes.length;
  const edits: { from: number; to: number; typed: string }[] = [];
  changes.iterChanges((from, to, _, __, inserted) => {
    const typed = inserted.sliceString(0, undefined, lineEnd);
    edits.unshift({ from, to, typed }); // the last first, so that places before it stay
  });
  return edits.reduce((now, { from, to, typed }) => {
    const [start, end] = hasPairs ? [ownPlace(text, from), ownPlace(text, to)] : [from, to];
    return join(join(now.slice(0, start), typed), now.slice(end));
  }, text);
}

/** Where a place in the editor lies in the file's text: each CR LF counts one more. */
function ownPlace(text: string, place: number) {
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
