// The icon sets that conditional formats offer, in the order in which dialogs list
// them. Files use the same keys.

import type { IconSetName, VisualThreshold } from "../model/data-rules";

export const worksheetIconSets: ReadonlyMap<IconSetName, string> = new Map<IconSetName, string>([
  ["3Arrows", "Three colored arrows"],
  ["3ArrowsGray", "Three gray arrows"],
  ["3Flags", "Three flags"],
  ["3TrafficLights1", "Three traffic lights"],
  ["3TrafficLights2", "Three framed traffic lights"],
  ["3Signs", "Three signs"],
  ["3Symbols", "Three circled symbols"],
  ["3Symbols2", "Three symbols"],
  ["4Arrows", "Four colored arrows"],
  ["4ArrowsGray", "Four gray arrows"],
  ["4RedToBlack", "Four red-to-black circles"],
  ["4Rating", "Four rating bars"],
  ["4TrafficLights", "Four traffic lights"],
  ["5Arrows", "Five colored arrows"],
  ["5ArrowsGray", "Five gray arrows"],
  ["5Rating", "Five rating bars"],
  ["5Quarters", "Five quarter circles"],
]);

/** Throws for a name that is no icon set, whatever it is: rules arrive unchecked. */
export function iconCount(name: unknown): number {
  if (!worksheetIconSets.has(name as IconSetName)) throw new Error("Choose a supported icon set.");
  return Number((name as string)[0]);
}

/** Even steps, so that three icons begin at 0, 33 and 67 percent. */
export function defaultIconThresholds(name: unknown): VisualThreshold[] {
  const count = iconCount(name);
  return Array.from({ length: count }, (_, icon) => ({
    type: "percent",
    value: Math.round((100 * icon) / count),
  }));
}
