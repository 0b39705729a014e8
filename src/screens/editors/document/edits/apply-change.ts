// How a change is refused. Whoever refuses one calls `refuse`, which tells the user in
// the window's message line. Whoever applies one through `applyChange` gets the sentence
// instead: a dialog then shows it and keeps what was typed.

let asked: string[] | undefined;

/**
 * Runs commands or dispatches of an editor. Gives the sentence when a change was
 * refused: then the document is as it was. Otherwise it gives nothing.
 */
export function applyChange(change: () => unknown): string | undefined {
  const outer = asked;
  const refusals: string[] = [];
  asked = refusals;
  try {
    change();
  } finally {
    asked = outer;
  }
  return refusals[0];
}

export function refuse(sentence: string, report: (message: string) => void): void {
  if (asked) asked.push(sentence);
  else report(sentence);
}
