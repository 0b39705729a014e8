/** For steps whose failure changes nothing that matters. */
export function quietly(step: () => void): void {
  try {
    step();
  } catch {
    return;
  }
}
