/** The beginning of a text, in UTF-16 units, without half a character at its end. */
export function cutText(text: string, longest: number): string {
  return text.length <= longest ? text : text.slice(0, longest).replace(/\p{Surrogate}$/u, "");
}
