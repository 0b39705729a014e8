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
const { bundledScript } = await import("./bundled-script.js");
const scripts = readdirSync(folder).filter((name) => name.endsWith(".ts") && name.includes(word));
let failed = 0;

for (const name of scripts) {
  console.log(`\n# ${path.basename(name, ".ts")}`);
  const program = await bundledScript(path.join(folder, name));
  const { status } = spawnSync(process.execPath, [...program, ...args], { stdio: "inherit" });
  if (status !== 0) failed += 1;
}
process.exitCode = failed ? 1 : 0;
