// The languages that the user has chosen for his system, as in "de-AT".

type Environment = NodeJS.ProcessEnv;

/** Those that he reads and writes, in the order in which he likes them. English is among them. */
export function userLanguages({ LANGUAGE = "", LC_ALL, LC_MESSAGES, LANG }: Environment): string[] {
  const chosen = [...LANGUAGE.split(":"), LC_ALL || LC_MESSAGES || LANG || "", "en_US"];
  return chosen.flatMap((locale) => languageOf(locale) ?? []);
}

/** The one in which he writes dates, times and numbers, where the system says it. "C" is none. */
export function formatLanguage({ LC_ALL, LC_TIME, LANG }: Environment): string | undefined {
  return [LC_ALL, LC_TIME, LANG].map(languageOf).find((language) => language !== undefined);
}

function languageOf(locale = ""): string | undefined {
  const language = locale.replace(/[.@].*/, "").replace("_", "-");
  return /^[a-z]{2,3}(-[A-Z]{2})?$/.test(language) ? language : undefined;
}
