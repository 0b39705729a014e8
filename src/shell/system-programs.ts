// The programs that the application and its tests need from the system, apart from
// Node. `npm start` and `npm test` ask for this list before they begin.

import { spawnSync } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";
import { findBrowser } from "./browser/find-browser";
import { findProgram } from "./find-program";
import { systemDictionaries } from "./spelling/system-dictionaries";
import { spellChecker } from "./spelling/word-checker";
import { formatLanguage } from "../core/model/user-language";
import { userLanguages } from "./user-languages";

type MissingProgram = {
  /** Of Debian and Ubuntu, and of most others by the same name. */
  package: string;
  /** What to do where it can't be installed for the user. */
  advice: string;
  /** Application and tests start without it. */
  isOptional?: true;
};

const programsOfTests = [
  // a display of their own
  ["Xvfb", "xvfb"],
  // a credential store of their own, which they can lock
  ["dbus-daemon", "dbus"],
  ["gnome-keyring-daemon", "gnome-keyring"],
  // a home network that no other machine sees
  ["ip", "iproute2"],
  // files that are shared with one more person
  ["setfacl", "acl"],
] as const;

export function missingPrograms({ forTests = false } = {}): MissingProgram[] {
  const isThere = (name: string) => findProgram([name]) !== undefined;
  const isLinux = process.platform === "linux";
  const missing: MissingProgram[] = [];
  // A named browser that isn't there is the user's to correct; the start says so.
  if (!findBrowser() && !process.env.TAMWICK_BROWSER)
    missing.push({ package: "chromium", advice: "Install Chromium, Chrome or Edge." });
  if (isLinux && !isThere("zenity") && !isThere("kdialog"))
    missing.push({ package: "zenity", advice: "Install zenity, which shows the dialogs." });
  if (isLinux && !isThere("flock"))
    missing.push({ package: "util-linux", advice: "Install util-linux, which has flock." });
  if (isLinux && !hasPython())
    missing.push({
      package: "python3",
      advice: "Install python3, which moves and removes files safely.",
    });
  if (isLinux && forTests)
    for (const [program, name] of programsOfTests)
      if (!isThere(program))
        missing.push({ package: name, advice: `Install ${name}, which the tests need.` });
  if (isLinux) missing.push(...missingForDates(), ...missingForSpelling());
  return missing;
}

/** Debian's browser comes with American English alone, and its date fields, too. */
function missingForDates(): MissingProgram[] {
  const language = formatLanguage(process.env);
  const browser = findBrowser();
  if (!language || language === "en-US" || (browser && browser !== "/usr/bin/chromium")) return [];
  const locales = "/usr/lib/chromium/locales";
  const isEnglishAlone = (files: string[]) => files.every((name) => name.startsWith("en-US"));
  if (browser && !(existsSync(locales) && isEnglishAlone(readdirSync(locales)))) return [];
  const advice = `To fill in dates as in “${language}”, install chromium-l10n.`;
  return [{ package: "chromium-l10n", advice, isOptional: true }];
}

function missingForSpelling(): MissingProgram[] {
  const missing: MissingProgram[] = [];
  const isOptional = true;
  if (!spellChecker())
    missing.push({
      package: "hunspell",
      advice: "To have wrong words marked, install hunspell.",
      isOptional,
    });
  const nameOf = (language: string) => language.split("-")[0]!;
  const known = systemDictionaries().map(({ language }) => nameOf(language));
  for (const language of userLanguages(process.env).filter((each) => !known.includes(nameOf(each))))
    missing.push({
      package: dictionaryPackage(language),
      advice: `To check the spelling of “${language}”, install its dictionary for hunspell.`,
      isOptional,
    });
  return missing;
}

/** Only languages that differ between countries have a package for each. */
function dictionaryPackage(language: string): string {
  const byCountry = /^(de|en|pt)-/.test(language);
  return `hunspell-${byCountry ? language.toLowerCase() : language.split("-")[0]}`;
}

/** The smallest Python lacks the module that speaks with the system. */
function hasPython(): boolean {
  return spawnSync("/usr/bin/python3", ["-I", "-c", "import ctypes"]).status === 0;
}
