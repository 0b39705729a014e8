// The line ends of a text while it is edited. The editor knows only lines, but a file may end
// them in one way or in several: those that differ from the file's first one are remembered
// beside the lines, go where their lines go, and come back with what undo brings back.

import { invertedEffects } from "@codemirror/commands";
import {
  type EditorState,
  type Extension,
  MapMode,
  RangeSet,
  RangeValue,
  StateEffect,
  StateField,
  type Text,
} from "@codemirror/state";

type LineEnds = {
  /** Of the first line, and of all that are typed. */
  usual: string;
  /** Each stands where its line ends. */
  others: RangeSet<OtherEnd>;
  joined: WeakMap<Text, string>;
};

class OtherEnd extends RangeValue {
  override startSide = 1; // what is typed at the end of the line comes before it
  override endSide = 1;
  override mapMode = MapMode.TrackAfter; // it goes with the line break

  constructor(readonly text: string) {
    super();
  }

  override eq(other: OtherEnd) {
    return this.text === other.text;
  }
}

type Place = { at: number; end: OtherEnd };

const bringBack = StateEffect.define<Place>({
  map: ({ at, end }, changes) => ({ at: changes.mapPos(at, 1), end }),
});

const lineEnds = StateField.define<LineEnds>({
  create: ({ doc }) => readLineEnds(doc.toString()),
  update(ends, { changes, effects }) {
    if (changes.empty) return ends;
    const add = effects
      .filter((effect) => effect.is(bringBack))
      .map(({ value: { at, end } }) => end.range(at));
    return { ...ends, others: ends.others.map(changes).update({ add, sort: true }) };
  },
});

/** For the editor of a text, which finds its line ends again in `wholeText`. */
export function keepLineEnds(text: string): Extension {
  return [
    lineEnds.init(() => readLineEnds(text)),
    invertedEffects.of(({ changes, startState }) => {
      const { others } = startState.field(lineEnds);
      const removed: StateEffect<Place>[] = [];
      if (others.size > 0)
        changes.iterChangedRanges((from, to) =>
          others.between(from, to, (at, _, end) => {
            if (at < to) removed.push(bringBack.of({ at, end }));
          }),
        );
      return removed;
    }),
  ];
}

function readLineEnds(text: string): LineEnds {
  const usual = /\r\n?|\n/.exec(text)?.[0] ?? "\n";
  const others = [];
  let before = 0; // what longer line ends take more than the editor counts
  if (text.includes("\r"))
    for (const { 0: end, index } of text.matchAll(/\r\n?|\n/g)) {
      if (end !== usual) others.push(new OtherEnd(end).range(index - before));
      before += end.length - 1;
    }
  return { usual, others: RangeSet.of(others), joined: new WeakMap() };
}

/** With its own line ends. */
export function wholeText(state: EditorState): string {
  const ends = state.field(lineEnds);
  return ends.others.size === 0 ? joined(state.doc, ends) : joinedWithOthers(state.doc, ends);
}

/** What was joined is remembered with the lines it holds, so a key in a long text joins few anew. */
function joined(lines: Text, ends: LineEnds): string {
  if (!lines.children) return lines.sliceString(0, undefined, ends.usual);
  let text = ends.joined.get(lines);
  if (text === undefined) {
    text = lines.children.map((part) => joined(part, ends)).reduce((a, b) => a + ends.usual + b);
    ends.joined.set(lines, text);
  }
  return text;
}

function joinedWithOthers(lines: Text, { usual, others }: LineEnds): string {
  const other = others.iter();
  let [text, at, end] = ["", 0, ""];
  for (const line of lines.iterLines()) {
    text += line;
    at += line.length;
    if (at === lines.length) break;
    const before = end;
    end = usual;
    if (other.value && other.from === at) {
      end = other.value.text;
      other.next();
    }
    // A lone CR would become one line end with a line feed after it: it gets one of its own.
    text += before === "\r" && line === "" && end === "\n" ? "\n\n" : end;
    at += 1;
  }
  return text;
}
