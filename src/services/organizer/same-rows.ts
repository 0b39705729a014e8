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
  const known = new Map(kept.map((row) => [row.id, row]));
  // An appointment that repeats has one id for all its days, which stay in their order.
  const rows = sent.map((row, at) => {
    const before = kept[at]?.id === row.id ? kept[at] : known.get(row.id);
    return before && sameValue(before, row) ? before : row;
  });
  const isKept = (row: Row, at: number) => row === (isOrdered ? kept[at] : known.get(row.id));
  return rows.length === kept.length && rows.every(isKept) ? kept : rows;
}
