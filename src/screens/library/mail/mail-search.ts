// Looks through rows of a folder. Each is turned into text once, and not anew for each key.

const texts = new WeakMap<object, string>();

/** Gives what finds the matching rows. Whoever types on looks only through those found before. */
export function searchIn<Row extends object>(rows: readonly Row[]) {
  let last = "";
  let found = rows;
  return (search: string): readonly Row[] => {
    const wanted = search.toLowerCase();
    const possible = wanted.includes(last) ? found : rows;
    found = wanted ? possible.filter((row) => textOf(row).includes(wanted)) : rows;
    last = wanted;
    return found;
  };
}

function textOf(row: object): string {
  let text = texts.get(row);
  if (text === undefined) texts.set(row, (text = JSON.stringify(row).toLowerCase()));
  return text;
}

/** Turns them into text while nothing else is to be done. Gives the way to stop. */
export function prepareSearch(rows: readonly object[]): () => void {
  let at = 0;
  let next = requestIdleCallback(prepareSome);
  function prepareSome(idle: IdleDeadline) {
    while (at < rows.length && idle.timeRemaining() > 1) textOf(rows[at++]!);
    if (at < rows.length) next = requestIdleCallback(prepareSome);
  }
  return () => cancelIdleCallback(next);
}
