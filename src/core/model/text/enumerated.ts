const english = new Intl.ListFormat("en-GB");

/** "A1, B2 and C3", in English on every system. */
export function enumerated(names: readonly string[]): string {
  return english.format(names);
}
