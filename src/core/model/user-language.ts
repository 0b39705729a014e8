// The language in which this user writes dates and numbers, and by which his texts are put in order.
// All processes go by the same one: whoever calculates a workbook gives its formulas the same values.

type Environment = Readonly<Record<string, string | undefined>>;

/** As in "de-AT", where the system says one. "C" is none. */
export function formatLanguage({ LC_ALL, LC_TIME, LANG }: Environment): string | undefined {
  return [LC_ALL, LC_TIME, LANG].map(languageOf).find((language) => language !== undefined);
}

export function languageOf(locale = ""): string | undefined {
  const language = locale.replace(/[.@].*/, "").replace("_", "-");
  return /^[a-z]{2,3}(-[A-Z]{2})?$/.test(language) ? language : undefined;
}

/** Pages have no environment. The shell makes this language their own. */
const { process } = globalThis as { process?: { env?: Environment } };

export const userLanguage: string =
  formatLanguage(process?.env ?? {}) ?? new Intl.DateTimeFormat().resolvedOptions().locale;
