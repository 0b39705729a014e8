// Installs the packages that the lock file names, when they aren't there yet.
// Runs in plain Node, before any package exists.

import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";

export function installPackages() {
  if (isInstalled()) return;

  console.log("Installing packages…");
  // npm tells its own program file to the scripts it runs; a plain `node` start has to find it.
  const npm = process.env.npm_execpath;
  const options = ["ci", "--no-audit", "--no-fund"];
  const { status } = npm
    ? spawnSync(process.execPath, [npm, ...options], { stdio: "inherit" })
    : spawnSync("npm", options, { stdio: "inherit", shell: process.platform === "win32" });
  if (status === 0) return;
  console.error("The packages could not be installed. Check the connection and start again.");
  process.exit(1);
}

/** npm notes inside `node_modules` what it has put there. */
function isInstalled() {
  try {
    const wanted = readPackages("package-lock.json");
    const installed = readPackages("node_modules/.package-lock.json");
    return Object.entries(wanted).every(
      ([name, { version, optional }]) =>
        name === "" || optional || installed[name]?.version === version,
    );
  } catch {
    return false;
  }
}

const readPackages = (file) => JSON.parse(readFileSync(file, "utf8")).packages;
