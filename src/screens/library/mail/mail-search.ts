// Looks through rows of a folder. Each is turned into text once, and not anew for each key.

const texts = new WeakMap<object, string>();

export function matchingRows<Row extends object>(rows: readonly Row[], search: string) {
  if (!search) return rows;
  const wanted = search.toLowerCase();
  return rows.filter((row) => textOf(row).includes(wanted));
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
