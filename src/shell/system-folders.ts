// Where the system keeps application data and the user's documents. Both folders
// are made if they are missing, and answered by their real paths: whatever lies
// behind a link would otherwise seem to lie outside.

import { execFileSync } from "node:child_process";
import { readFileSync, realpathSync } from "node:fs";
import { homedir } from "node:os";
import path from "node:path";
import { makeFolder } from "../core/files/make-folder";

export function dataFolder(applicationName: string, chosen?: string): string {
  return realFolder(chosen ?? path.join(applicationDataFolder(), applicationName));
}

export function documentsFolder(): string {
  return realFolder(process.platform === "win32" ? windowsDocuments() : linuxDocuments(), 0o777);
}

function realFolder(folder: string, mode?: number) {
  try {
    makeFolder(folder, mode);
    return realpathSync.native(folder);
  } catch (cause) {
    const reason = whyNoFolder(cause as NodeJS.ErrnoException);
    throw new Error(`The folder “${folder}” can’t be opened. ${reason}`, { cause });
  }
}

function whyNoFolder({ code, path: refused = "" }: NodeJS.ErrnoException): string {
  const elsewhere = "If it is on another drive or computer, connect that first.";
  if (code === "ENOSPC" || code === "EDQUOT")
    return "The disk is full. Free some room and start again.";
  if (code === "EROFS") return "Its disk can only be read.";
  // Also what the place of a drive says while that isn't connected.
  if (code === "EACCES" || code === "EPERM")
    return `You may not make folders in “${path.dirname(refused)}”. ${elsewhere}`;
  return elsewhere;
}

function applicationDataFolder() {
  if (process.platform === "win32")
    return process.env.APPDATA ?? path.join(homedir(), "AppData/Roaming");
  const folder = process.env.XDG_DATA_HOME;
  return folder && path.isAbsolute(folder) ? folder : path.join(homedir(), ".local/share");
}

/** Desktops note the name, which depends on the user's language, in a file of shell variables. */
function linuxDocuments() {
  const settings = path.join(
    process.env.XDG_CONFIG_HOME || path.join(homedir(), ".config"),
    "user-dirs.dirs",
  );
  const line = /^\s*XDG_DOCUMENTS_DIR="((?:[^"\\]|\\.)*)"/gm;
  const named = [...readIfThere(settings).matchAll(line)].at(-1)?.[1];
  const folder = named?.replace(/\\(.)/g, "$1").replace(/^\$HOME(?=\/|$)/, homedir());
  return folder && path.isAbsolute(folder) ? folder : path.join(homedir(), "Documents");
}

function readIfThere(file: string) {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return "";
  }
}

/** Untried: written from the system's documentation. */
function windowsDocuments() {
  const key = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";
  const answer = execFileSync("reg", ["query", key, "/v", "Personal"], { encoding: "utf8" });
  const named = /REG_(?:EXPAND_)?SZ\s+(.+?)\s*$/m.exec(answer)?.[1];
  const folder = named?.replace(/%([^%]+)%/g, (whole, name) => process.env[name] ?? whole);
  return folder ?? path.join(homedir(), "Documents");
}
