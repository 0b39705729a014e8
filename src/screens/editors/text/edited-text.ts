// A plain text while it is edited in a text area. The area knows only line feeds,
// but a file may end its lines otherwise, or in several ways. An edit therefore
// changes nothing but the range that was edited, and new lines end as the file's
// own do.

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
  const start = sameLength(before.shown, shown, 0, startsAlike);
  const end = sameLength(before.shown, shown, start, endsAlike);
  const typed = shown.slice(start, shown.length - end).replaceAll("\n", before.lineEnd);
  const from = ownOffset(before, start);
  const to = ownOffset(before, before.shown.length - end);
  const head = join(before.text.slice(0, from), typed);
  return { ...before, shown, text: join(head, before.text.slice(to)) };
}

type Alike = (a: string, b: string, from: number, to: number) => boolean;

const startsAlike: Alike = (a, b, from, to) => a.slice(from, to) === b.slice(from, to);

const endsAlike: Alike = (a, b, from, to) =>
  a.slice(a.length - to, a.length - from) === b.slice(b.length - to, b.length - from);

/**
 * How much two texts have in common from one side, leaving `taken` characters for
 * the other. Halving lets the engine compare long pieces at once.
 */
function sameLength(a: string, b: string, taken: number, alike: Alike) {
  let same = 0;
  let most = Math.min(a.length, b.length) - taken;
  while (same < most) {
    const middle = Math.ceil((same + most) / 2);
    if (alike(a, b, same, middle)) same = middle;
    else most = middle - 1;
  }
  return same;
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
