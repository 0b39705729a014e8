// What `npm start` and `npm test` need before anything else: a Node.js that is new enough, the
// packages that the lock file names, and the bundles of today's sources. Runs in plain Node,
// also in one that is too old, before any package exists.

import { spawnSync } from "node:child_process";
import fs from "node:fs";
import { fileURLToPath } from "node:url";
import { isBuilt } from "./sources.js";

/** Also makes the project the current folder. */
export function prepare() {
  process.chdir(fileURLToPath(new URL("..", import.meta.url)));
  requireNode();
  if (!isInstalled()) {
    console.log("Installing packages…");
    run(npm("ci", "--no-audit", "--no-fund"), "The packages could not be installed.");
  }
  if (!isBuilt()) {
    console.log("Preparing the application…");
    // In a process of its own, whose memory is free again afterwards.
    run([process.execPath, "scripts/build.js"], "The application could not be prepared.");
  }
}

function requireNode() {
  const oldest = readJson("package.json").engines.node.replace(">=", "");
  const [[major, minor], [wantedMajor, wantedMinor]] = [process.versions.node, oldest].map(
    (version) => version.split(".").map(Number),
  );
  if (major > wantedMajor || (major === wantedMajor && minor >= wantedMinor)) return;
  console.error(
    `Tamwick Zezavav needs Node.js ${oldest} or later, and this is ${process.versions.node}. Install a newer one from https://nodejs.org and start again.`,
  );
  process.exit(1);
}

/** npm notes inside `node_modules` what it has put there. */
function isInstalled() {
  try {
    const wanted = readJson("package-lock.json").packages;
    const installed = readJson("node_modules/.package-lock.json").packages;
    return Object.entries(wanted).every(
      ([name, { version, optional }]) =>
        name === "" || optional || installed[name]?.version === version,
    );
  } catch {
    return false;
  }
}

const readJson = (file) => JSON.parse(fs.readFileSync(file, "utf8"));

/** npm tells its own program file to the scripts it runs; a plain `node` start has to find it. */
function npm(...options) {
  const program = process.env.npm_execpath;
  return program ? [process.execPath, program, ...options] : ["npm", ...options];
}

function run([program, ...options], failure) {
  const { status } = spawnSync(program, options, {
    stdio: "inherit",
    shell: program === "npm" && process.platform === "win32",
  });
  if (status === 0) return;
  console.error(`${failure} ${advice()}`);
  process.exit(1);
}

function advice() {
  const folder = process.cwd();
  try {
    fs.accessSync(folder, fs.constants.W_OK);
  } catch {
    return `The folder “${folder}” can’t be written. Copy it to a place where you may write, and start there.`;
  }
  const { bavail, bsize } = fs.statfsSync(folder);
  if (bavail * bsize < 50 * 1024 * 1024)
    return "The disk is full. Free 1 GB on it and start again.";
  return "The lines above say why. Check the connection, if it is that, and start again.";
}
