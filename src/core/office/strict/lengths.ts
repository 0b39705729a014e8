// Strict documents may write lengths with a unit, as in "612pt". Elsewhere a length is a
// whole number, whose unit depends on what it measures.

import { pointsOfUnit } from "../../model/length-units";

const twips = 20; // to the point
const halfPoints = 2;

/** The attributes that are lengths, whichever element has them. */
const lengths = new Set(
  `w h top right bottom left start end header footer gutter space before after line linePitch
  hanging firstLine pos x y hSpace vSpace distance tblpX tblpY
  topFromText rightFromText bottomFromText leftFromText`.split(/\s+/),
);

/** The elements whose "val" is a length. That of others may be a name like "12pt". */
const measured = new Map([
  ["spacing", twips],
  ["trHeight", twips],
  ["defaultTabStop", twips],
  ["hyphenationZone", twips],
  ["sz", halfPoints],
  ["szCs", halfPoints],
  ["kern", halfPoints],
  ["position", halfPoints],
]);

/** The value of an attribute of a Word element. What is no length with a unit stays. */
export function wordLength(element: string, attribute: string, value: string): string {
  const parts = /^(-?[0-9]+(?:\.[0-9]+)?)(mm|cm|in|pt|pc|pi)$/.exec(value);
  const perPoint = attribute === "val" ? measured.get(element) : lengths.has(attribute) && twips;
  if (!parts || !perPoint) return value;
  const [, number, unit] = parts;
  const points = Number(number) * pointsOfUnit.get(unit === "pi" ? "pc" : unit)!;
  return String(Math.round(points * perPoint));
}
