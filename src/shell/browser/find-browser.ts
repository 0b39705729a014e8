// Finds the program that draws the windows.

import path from "node:path";
import { findProgram } from "../find-program";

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
