// The one sentence for a part of the application that this version has not got.
// Commands refuse with it and sections show it, so that nothing looks broken.

/** `part` begins the sentence: "Mail", "Macros". */
export function notAvailable(part: string): string {
  return `${part} can’t be used in this version yet.`;
}
