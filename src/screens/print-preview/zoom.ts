// How large the preview shows its pages, in percent.

export const trueSize = 100;

const steps = [25, 33, 50, 67, 75, 90, trueSize, 110, 125, 150, 175, 200, 250, 300, 400];

export const smallest = steps[0]!;
export const largest = steps.at(-1)!;

/** The next size in a direction, or the same at the end. */
export function nextZoom(zoom: number, direction: 1 | -1): number {
  return steps[steps.indexOf(zoom) + direction] ?? zoom;
}
