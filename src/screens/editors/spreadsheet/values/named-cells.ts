// How remarks name the cells that they are about.

import { enumerated } from "../../../../core/model/text/enumerated";

const mostNamed = 3;

export function namedCells(cells: readonly string[]): string {
  const others = cells.length - mostNamed;
  if (others <= 0) return enumerated(cells);
  return `${cells.slice(0, mostNamed).join(", ")} and ${others} more`;
}
