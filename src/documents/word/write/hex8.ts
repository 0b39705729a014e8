/** Eight upper-case hexadecimal digits, as Word writes its ids. */
export function hex8(number: number): string {
  return (number >>> 0).toString(16).toUpperCase().padStart(8, "0");
}
