// Reads cell margins from the padding of a style sheet.

import { pointsOfUnit } from "../../core/model/length-units";
import type { CellMargins } from "../model/rich-document";
import { largestMargin, sides, validateDocumentCellMargins } from "./cell-margins";

/** Which of the given lengths each side takes, by their number: top, right, bottom, left. */
const shorthand = [[], [0, 0, 0, 0], [0, 1, 0, 1], [0, 1, 2, 1], [0, 1, 2, 3]];

/** From pairs of a CSS property and its value. Nothing when none of them is a padding. */
export function parseDocumentCellPadding(
  entries: Iterable<readonly [string, string]>,
): CellMargins | undefined {
  let margins: CellMargins | undefined;
  for (const [property, value] of entries) {
    if (property === "padding") {
      const lengths = value.trim().split(/\s+/);
      const order = shorthand[lengths.length] ?? unsupported();
      const points = lengths.map(readLength);
      margins = Object.fromEntries(sides.map((side, i) => [side, points[order[i]]]));
    }
    const side = sides.find((side) => property === `padding-${side}`);
    if (side) margins = { ...margins, [side]: readLength(value) };
  }
  validateDocumentCellMargins(margins);
  return margins;
}

/** In points, to the nearest twentieth. */
function readLength(text: string): number {
  const match = /^(\d+(?:\.\d+)?|\.\d+)(pt|px|in|cm|mm|pc)?$/i.exec(text.trim());
  if (!match) return unsupported();
  const [, digits, unit] = match;
  if (!unit && Number(digits) !== 0) return unsupported();
  const points = Number(digits) * (unit ? pointsOfUnit.get(unit.toLowerCase())! : 1);
  if (points > largestMargin) return unsupported();
  return Math.round(points * 20) / 20;
}

function unsupported(): never {
  throw new Error("Unsupported table cell padding.");
}
