// How large the preview shows its pages, in percent.

/** A wide page begins smaller, to be seen from edge to edge. The size below is small enough for it. */
export const trueSize = 100;

const steps = [25, 33, 50, 60, trueSize, 110, 125, 150, 175, 200, 250, 300, 400];

export const smallest = steps[0]!;
export const largest = steps.at(-1)!;

/** The next size in a direction, or the same at the end. */
export function nextZoom(zoom: number, direction: 1 | -1): number {
  return steps[steps.indexOf(zoom) + direction] ?? zoom;
}
