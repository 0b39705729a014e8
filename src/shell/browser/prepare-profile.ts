// Makes the browser's profile ready for a start. The caller holds the data directory,
// so a browser that still runs on this profile was left behind by a killed instance;
// it would swallow the new window.

import { createHash } from "node:crypto";
import {
  lstatSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  rmSync,
  rmdirSync,
  writeFileSync,
} from "node:fs";
import { homedir } from "node:os";
import path from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { findBrowser } from "./find-browser";

/**
 * Where the browser keeps its profile for this data directory. Browsers from the snap
 * store see no hidden folders, so theirs lies in the one they are given. Untried.
 */
export function profileFolder(dataFolder: string): string {
  const program = findBrowser();
  if (!program || realpathSync(program) !== "/usr/bin/snap")
    return path.join(dataFolder, "browser");
  const name = shortHash(dataFolder);
  return path.join(homedir(), "snap", path.basename(program), "common", `tamwick-${name}`);
}

/**
 * How the temporary profiles begin with which this instance prints. They lie beside its own:
 * in the system's folder for temporary files, others could take their names.
 */
export function printProfiles(profile: string): string {
  return `${profile}-print-`;
}

/** Where the browser puts what a page held in memory when it crashed. Nobody reads it. */
export const crashDumps = (profile: string) => path.join(profile, "Crashes");

const shortHash = (text: string) => createHash("sha256").update(text).digest("hex").slice(0, 16);

export async function prepareProfile(profile: string) {
  mkdirSync(path.join(profile, "Default"), { recursive: true, mode: 0o700 });
  if (process.platform === "linux") await endOldBrowser(profile);
  removeOldPrintProfiles(profile);
  // The pages of the last time, which nobody will open again, with texts that were typed there.
  rmSync(path.join(profile, "Default", "Sessions"), { recursive: true, force: true });
  rmSync(crashDumps(profile), { recursive: true, force: true });
  changeSettings(path.join(profile, "Default", "Preferences"));
}

async function endOldBrowser(profile: string) {
  const pid = oldBrowser(profile);
  while (pid && isBrowserOf(profile, pid)) {
    process.kill(pid, "SIGKILL");
    await pause(10);
  }
  removeOldSocket(profile);
  // Also names computers: on a moved profile the browser would ask what to do.
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"])
    rmSync(path.join(profile, name), { force: true });
}

/**
 * A killed browser leaves its socket in a folder of its own among the system's temporary ones.
 * Another user may have taken the name since the system tidied up there.
 */
function removeOldSocket(profile: string) {
  try {
    const folder = path.dirname(readlinkSync(path.join(profile, "SingletonSocket")));
    if (lstatSync(folder).uid !== process.getuid?.()) return;
    for (const name of ["SingletonSocket", "SingletonCookie"])
      rmSync(path.join(folder, name), { force: true });
    rmdirSync(folder); // only if nothing else is in it
  } catch {
    return; // it ended in order
  }
}

function removeOldPrintProfiles(profile: string) {
  const folder = path.dirname(profile);
  const beginning = path.basename(printProfiles(profile));
  for (const name of readdirSync(folder))
    if (name.startsWith(beginning))
      rmSync(path.join(folder, name), { recursive: true, force: true });
}

function oldBrowser(profile: string) {
  try {
    return Number(/-(\d+)$/.exec(readlinkSync(path.join(profile, "SingletonLock")))?.[1]);
  } catch {
    return undefined; // it ended in order
  }
}

/** Another program may have its number by now. */
function isBrowserOf(profile: string, pid: number) {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(`--user-data-dir=${profile}`);
  } catch {
    return false;
  }
}

function changeSettings(file: string) {
  const settings = readSettings(file);
  const before = JSON.stringify(settings);
  // Enlarging the page helps for the moment; a slip of the hand shall not last for ever.
  delete settings.partition?.per_host_zoom_levels;
  settings.credentials_enable_service = false; // no offer to keep passwords
  settings.translate = { enabled: false }; // where its own words aren't English, as ours are
  // The pages mark wrong words themselves.
  settings.browser = { ...settings.browser, enable_spellchecking: false };
  const after = JSON.stringify(settings);
  if (after !== before) writeFileSync(file, after, { mode: 0o600 });
}

type Settings = {
  credentials_enable_service?: boolean;
  translate?: { enabled: boolean };
  partition?: { per_host_zoom_levels?: unknown };
  browser?: { enable_spellchecking?: boolean };
};

function readSettings(file: string): Settings {
  try {
    return JSON.parse(readFileSync(file, "utf8")) ?? {};
  } catch {
    return {}; // the first start, or a file that the browser will replace
  }
}
