// Checks the merged cells of a worksheet. Each runs along one row.

import { cellAddress } from "../../core/model/cell-address";

const mostMerges = 2_000;
const widestMerge = 10_000; // cells

type Span = { first: number; last: number }; // columns

/** Throws the first fault as a sentence for the user. */
export function checkMerges(merges: unknown): void {
  if (!merges) return;
  if (!Array.isArray(merges) || merges.length > mostMerges)
    throw new Error("Invalid merged cells.");
  const spansByRow = new Map<number, Span[]>();
  for (const merge of merges) {
    const { row, ...span } = mergedSpan(merge);
    const spans = spansByRow.get(row) ?? [];
    if (spans.some(({ first, last }) => first <= span.last && span.first <= last))
      throw new Error("Merged ranges cannot overlap.");
    spansByRow.set(row, spans);
    spans.push(span);
  }
}

function mergedSpan(merge: unknown): Span & { row: number } {
  const parts = typeof merge === "string" ? merge.split(":") : [];
  if (parts.length !== 2) throw new Error("Invalid merged range.");
  const [start, end] = parts.map(cellAddress) as [Cell, Cell];
  if (start.row !== end.row || start.col >= end.col || end.col - start.col >= widestMerge)
    throw new Error("Use horizontal merged ranges of up to 10,000 cells in this preview.");
  return { row: start.row, first: start.col, last: end.col };
}

type Cell = ReturnType<typeof cellAddress>;
