// Decides how much of a page its footnotes take.

type Note = { height: number }; // pixels

/** Where notes stand at the foot of a page. */
export type NoteRoom<N extends Note> = {
  pageHeight: number; // of text and notes together
  around: number; // the height of a foot without notes
  /** Keeps the lines that fit into the height, and gives a note of the others. Nothing if none fits. */
  split(note: N, height: number): N | undefined;
};

/** What a page holds while some of its height is left for notes. */
type Fitted<N> = { notes: N[]; height: number };

/** Longer notes go on at the foot of the next page, unless a little more room holds them all. */
const mostForNotes = 0.7; // of a page
const mostForWholeNotes = 0.85;
const leastOfLongNote = 0.2; // where it begins

/** Down to where the next note would begin. */
function heightBefore({ around }: Pick<NoteRoom<Note>, "around">, notes: readonly Note[]) {
  return notes.reduce((sum, { height }) => sum + height, around);
}

/** Nothing without notes. */
export function heightOfNotes(
  room: Pick<NoteRoom<Note>, "around">,
  notes: readonly Note[],
): number {
  return notes.length === 0 ? 0 : heightBefore(room, notes);
}

/**
 * Makes the page as low as its notes ask for, those too that are carried on from the one before.
 * A note may drive its own number to the next page. The page ends there: with more room the
 * number would come back, and find none for its note. `notesAbove` gives the notes whose numbers
 * stand on the page while that height is left for notes.
 */
export function fitNotes<N extends Note>(
  room: NoteRoom<N>,
  carried: readonly N[],
  notesAbove: (height: number) => N[],
): Fitted<N> {
  const { pageHeight } = room;
  const longNote = pageHeight * leastOfLongNote;
  const all = pageWith(heightFor([])).notes;
  const { notes: first } = pageWith(heightFor(all));
  const candidates = new Set([...first, ...all]);
  let fitted = pageWith(heightFor(first));
  for (let count = first.length + 1; fitted.notes.length >= count; count += 1) {
    // Lower pages may hold more numbers: they cut a row that a higher one leaves to the next page.
    for (const note of fitted.notes) candidates.add(note);
    fitted = pageWith(heightFor([...candidates].slice(0, count)));
  }
  const driven = [...candidates].find((note) => !fitted.notes.includes(note));
  const withBeginning = heightBefore(room, [...carried, ...fitted.notes]) + longNote;
  // Too much of the page would stay empty before a long note: its first lines go there.
  if (driven && driven.height > longNote && withBeginning <= pageHeight * mostForWholeNotes)
    return pageWith(withBeginning);
  return fitted;

  function heightFor(notes: readonly N[]): number {
    const height = heightOfNotes(room, [...carried, ...notes]);
    return height <= pageHeight * mostForWholeNotes ? height : pageHeight * mostForNotes;
  }

  function pageWith(height: number): Fitted<N> {
    return { notes: notesAbove(height), height };
  }
}

/** Takes what is too much out of the notes of a page, and gives it for the next one. */
export function cutNotes<N extends Note>(room: NoteRoom<N>, notes: N[], height: number): N[] {
  const last = notes.findIndex((_, i) => heightOfNotes(room, notes.slice(0, i + 1)) > height);
  if (last < 0) return [];
  const rest = room.split(notes[last]!, height - heightBefore(room, notes.slice(0, last)));
  return rest ? [rest, ...notes.splice(last + 1)] : notes.splice(last);
}
