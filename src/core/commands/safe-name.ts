// What no system takes in a file name.
const refusedCharacters = /[<>:"/\\|?*\u0000-\u001f]/g;

/** A name to propose for a file, made from a text that comes from elsewhere. */
export function safeName(
  text: string,
  { replacement, longest, otherwise }: { replacement: string; longest: number; otherwise: string },
): string {
  return text.replace(refusedCharacters, replacement).slice(0, longest) || otherwise;
}
