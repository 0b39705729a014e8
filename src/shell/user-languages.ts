// The languages that the user has chosen for his system, as in "de-AT".

import { languageOf } from "../core/model/user-language";

type Environment = NodeJS.ProcessEnv;

/** Those that he reads and writes, in the order in which he likes them. English is among them. */
export function userLanguages({ LANGUAGE = "", LC_ALL, LC_MESSAGES, LANG }: Environment): string[] {
  const chosen = [...LANGUAGE.split(":"), LC_ALL || LC_MESSAGES || LANG || "", "en_US"];
  return chosen.flatMap((locale) => languageOf(locale) ?? []);
}
