// Gives the browser the system's dictionaries. It would load its own from the network, which
// it doesn't have here, and reads only files of its own format.

import { execFile } from "node:child_process";
import { linkSync, mkdirSync, renameSync, rmSync, statSync, utimesSync } from "node:fs";
import path from "node:path";
import { promisify } from "node:util";
import { findProgram } from "../find-program";
import type { Dictionary } from "./system-dictionaries";

/** Debian's name first; others keep it among the tools of its library. */
const converters = [
  "convert-bdic",
  "qwebengine_convert_dict",
  "/usr/lib/qt6/libexec/qwebengine_convert_dict",
  "/usr/lib64/qt6/libexec/qwebengine_convert_dict",
  "/usr/lib/qt6/qwebengine_convert_dict",
];

export const dictionaryConverter = () => findProgram(converters);

/** Answers the languages that the browser can check from now on. */
export async function giveDictionaries(
  profile: string,
  dictionaries: Dictionary[],
): Promise<string[]> {
  const folder = path.join(profile, "Dictionaries");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const given = await Promise.all(
    dictionaries.map(async (dictionary) =>
      (await give(folder, dictionary)) ? [dictionary.language] : [],
    ),
  );
  return given.flat();
}

async function give(folder: string, { language, path: source }: Dictionary): Promise<boolean> {
  const target = path.join(folder, `${language}.bdic`);
  try {
    const { mtime } = statSync(`${source}.dic`);
    if (statSync(target, { throwIfNoEntry: false })?.mtimeMs === mtime.getTime()) return true;
    const converter = dictionaryConverter();
    if (!converter) return false;
    const unfinished = `${target}.new`;
    await promisify(execFile)(converter, [`${source}.dic`, unfinished]);
    for (const name of namesFor(language)) {
      rmSync(path.join(folder, name), { force: true });
      linkSync(unfinished, path.join(folder, name));
    }
    utimesSync(unfinished, mtime, mtime);
    renameSync(unfinished, target);
    return true;
  } catch (error) {
    // The application starts without it.
    console.error(`The dictionary for “${language}” can’t be used: ${String(error)}`);
    return false;
  }
}

/**
 * A browser looks for a certain version, which depends on the language and on the browser. To
 * a language without a country it adds one.
 */
function namesFor(language: string): string[] {
  const { region } = new Intl.Locale(language).maximize();
  const languages = language.includes("-") ? [language] : [language, `${language}-${region}`];
  const versions = Array.from({ length: 48 }, (_, i) => `${1 + (i >> 2)}-${i & 3}`);
  return languages.flatMap((each) => versions.map((version) => `${each}-${version}.bdic`));
}
