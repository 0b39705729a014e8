/** How many points each unit has. */
export const pointsOfUnit: ReadonlyMap<string, number> = new Map([
  ["pt", 1],
  ["px", 0.75],
  ["pc", 12],
  ["in", 72],
  ["cm", 72 / 2.54],
  ["mm", 72 / 25.4],
]);
