// Runs every script of a folder, one after the other: `npm run bench` those that
// measure speed, `npm run compare` those that need a second program. A word after
// `--` picks the scripts whose name holds it, and words after that one are for them, such as a
// folder. `npm run server` starts just one.

import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import path from "node:path";
import { prepare } from "./preparation.js";

const [folder, word = "", ...args] = process.argv.slice(2);
prepare(); // most of them open the application
const { bundledScripts } = await import("./bundled-scripts.js");
const scripts = readdirSync(folder)
  .filter((name) => name.endsWith(".ts") && name.includes(word))
  .map((name) => path.join(folder, name));
let failed = 0;

for (const [script, program] of await bundledScripts(scripts)) {
  console.log(`\n# ${path.basename(script, ".ts")}`);
  const { status } = spawnSync(process.execPath, [...program, ...args], { stdio: "inherit" });
  if (status !== 0) failed += 1;
}
process.exitCode = failed ? 1 : 0;
