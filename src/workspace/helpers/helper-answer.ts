// What the last line of a helper says.

export type HelperAnswer = {
  moved?: boolean;
  removed?: boolean;
  protectedBy?: string;
  /** Where an entry is that was taken from its place and could not be put back. */
  recovery?: string | null;
  error?: string;
  nativeCode?: number;
};

/** Nothing where it can't be read. */
export function helperAnswer(output: unknown): HelperAnswer | undefined {
  try {
    const answer: unknown = JSON.parse(String(output));
    return typeof answer === "object" && answer !== null ? answer : undefined;
  } catch {
    return undefined;
  }
}
