// Finds the program that draws the windows.

import { accessSync, constants, statSync } from "node:fs";
import path from "node:path";

const linuxNames = [
  "chromium",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
  "chromium-browser",
];

/** Untried: written from the systems' documentation. */
const windowsPlaces = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Chromium\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
];

/** `TAMWICK_BROWSER` names it; without it the usual places are searched. */
export function findBrowser(): string | undefined {
  if (process.env.TAMWICK_BROWSER) return findProgram([process.env.TAMWICK_BROWSER]);
  if (process.platform !== "win32") return findProgram(linuxNames);
  const folders = ["PROGRAMFILES", "PROGRAMFILES(X86)", "LOCALAPPDATA"]
    .map((name) => process.env[name])
    .filter((folder) => folder !== undefined);
  return findProgram(windowsPlaces.flatMap((place) => folders.map((f) => path.join(f, place))));
}

/** The first of these programs that is installed. A name without a folder is looked up. */
export function findProgram(names: string[]): string | undefined {
  const folders = (process.env.PATH ?? "").split(path.delimiter).filter(Boolean);
  return names
    .flatMap((name) =>
      path.basename(name) === name
        ? folders.map((folder) => path.join(folder, name))
        : [path.resolve(name)],
    )
    .find(isProgram);
}

function isProgram(file: string) {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
