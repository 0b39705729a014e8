/** What somebody typed as a range, the way cells are named. */
export function rangeText(typed: string): string {
  return typed.trim().toUpperCase();
}
