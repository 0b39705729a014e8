// Installs the packages that the lock file names, when they aren't there yet.
// Runs in plain Node, before any package exists.

import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";

const lockFile = "package-lock.json";
const installedLock = "node_modules/.installed-lock";

export function installPackages() {
  const wanted = createHash("sha256").update(readFileSync(lockFile)).digest("hex");
  if (existsSync(installedLock) && readFileSync(installedLock, "utf8") === wanted) return;

  console.log("Installing packages…");
  // npm tells its own program file to the scripts it runs; a plain `node` start has to find it.
  const npm = process.env.npm_execpath;
  const options = ["ci", "--no-audit", "--no-fund"];
  const { status } = npm
    ? spawnSync(process.execPath, [npm, ...options], { stdio: "inherit" })
    : spawnSync("npm", options, { stdio: "inherit", shell: process.platform === "win32" });
  if (status !== 0) {
    console.error("The packages could not be installed. Check the connection and start again.");
    process.exit(1);
  }
  writeFileSync(installedLock, wanted);
}
