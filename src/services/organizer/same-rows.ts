import { sameValue } from "../../core/model/same-value";

/**
 * The rows that the server sent. Those that say what is kept already are the kept ones, and
 * so is the whole list when nothing differs: then there is nothing to write.
 */
export function withKeptRows<Row extends { id: string }>(
  kept: readonly Row[],
  sent: readonly Row[],
  { isOrdered = true } = {},
): readonly Row[] {
  let known: Map<string, Row> | undefined; // not needed where all stand where they stood
  // An appointment that repeats has one id for all its days, which stay in their order.
  function keptRow({ id }: Row, at: number): Row | undefined {
    if (kept[at]?.id === id) return kept[at];
    known ??= new Map(kept.map((row) => [row.id, row]));
    return known.get(id);
  }
  const rows = sent.map((row, at) => {
    const before = keptRow(row, at);
    return before && sameValue(before, row) ? before : row;
  });
  const isKept = (row: Row, at: number) => row === (isOrdered ? kept[at] : keptRow(row, at));
  return rows.length === kept.length && rows.every(isKept) ? kept : rows;
}
