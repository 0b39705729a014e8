// The languages in which this user writes dates and numbers. Texts are put in order by that of dates.
// All processes go by the same ones: whoever calculates a workbook gives its formulas the same values.

type Environment = Readonly<Record<string, string | undefined>>;

/**
 * Those in which every browser can write and sort. Node knows some more, in which it would give
 * other values than the window.
 */
export const languagesOfBrowsers = new Set(
  (
    "af am ar bg bn ca cs da de el en es et fa fi fil fr gu he hi hr hu id it ja kn ko lt lv ml " +
    "mr ms nb nl no pl pt ro ru sk sl sr sv sw ta te th tr uk ur vi zh"
  ).split(" "),
);

/** As in "de-AT", where the system says one. "C" is none. */
export function formatLanguage(
  environment: Environment,
  category: "LC_TIME" | "LC_NUMERIC" = "LC_TIME",
): string | undefined {
  const given = ["LC_ALL", category, "LANG"]
    .map((name) => languageOf(environment[name]))
    .find((language) => language !== undefined);
  return given && knownToBrowsers(given);
}

export function languageOf(locale = ""): string | undefined {
  const language = locale.replace(/[.@].*/, "").replace("_", "-");
  return /^[a-z]{2,3}(-[A-Z]{2})?$/.test(language) ? language : undefined;
}

/**
 * Instead of any other, the one that most people speak in the same country: Spanish for Basques.
 * Days come before months nearly everywhere, where there is none.
 */
function knownToBrowsers(given: string): string {
  const { language, region } = new Intl.Locale(given);
  if (languagesOfBrowsers.has(language)) return given;
  if (!region) return "en-US";
  const spoken = new Intl.Locale(`und-${region}`).maximize().language;
  return languagesOfBrowsers.has(spoken) ? `${spoken}-${region}` : "en-GB";
}

/** Pages have no environment. The shell makes the language of dates their own, and tells that of numbers. */
const { process, languageOfNumbers } = globalThis as {
  process?: { env?: Environment };
  languageOfNumbers?: string;
};
const environment = process?.env ?? {};

export const userLanguage: string = formatLanguage(environment) ?? systemLanguage();

export const numberLanguage: string =
  languageOfNumbers ?? formatLanguage(environment, "LC_NUMERIC") ?? systemLanguage();

function systemLanguage(): string {
  // Of all that know the language of the system, this is made in the shortest time.
  return knownToBrowsers(new Intl.PluralRules().resolvedOptions().locale);
}
