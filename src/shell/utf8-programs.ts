// Names of files and our sentences go to other programs as UTF-8. Where the system has no
// language, or one that isn't installed, they would read ASCII alone: the browser then loses
// its own files below a folder "Müller" and stands still, and dialogs don't open.

import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { formatLanguage } from "../core/model/user-language";

/** For all programs that are started later. */
export async function letProgramsReadUtf8() {
  if (process.platform !== "linux") return;
  const known = promisify(execFile)("locale", ["charmap"]);
  const { stdout } = await known.catch(() => ({ stdout: "" })); // without it there is no other
  if (!stdout || stdout.trim() === "UTF-8") return;
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  process.env.LANGUAGE = LANGUAGE || LC_ALL || LC_MESSAGES || LANG || ""; // in which they speak
  // In these our own threads calculate.
  for (const category of ["LC_TIME", "LC_NUMERIC"] as const)
    process.env[category] = formatLanguage(process.env, category) ?? "";
  process.env.LC_ALL = "C.UTF-8";
}
