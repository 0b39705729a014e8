// How remarks name the cells that they are about.

import { enumerated } from "../../../../core/model/text/enumerated";

const mostNamed = 3;

export function namedCells(cells: readonly string[]): string {
  const others = cells.length - mostNamed;
  if (others <= 0) return enumerated(cells);
  return `${cells.slice(0, mostNamed).join(", ")} and ${others} more`;
}

/** Empty for no cells. `outcome` tells what becomes of "it" or of "them". */
export function textsReason(
  cells: readonly string[],
  outcome: (them: "it" | "them") => string,
): string {
  if (cells.length === 0) return "";
  return cells.length === 1
    ? `${cells[0]} is text, and ${outcome("it")}.`
    : `${namedCells(cells)} are texts, and ${outcome("them")}.`;
}
