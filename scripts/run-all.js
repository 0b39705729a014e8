// Runs every script of a folder, one after the other: `npm run bench` those that
// measure speed, `npm run compare` those that need a second program. A word after
// `--` picks the scripts whose name holds it, and words after that one are for them, such as a
// folder. `npm run server` starts just one.

import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import path from "node:path";
import { build } from "esbuild";

const [folder, word = "", ...args] = process.argv.slice(2);
const scripts = readdirSync(folder).filter((name) => name.endsWith(".ts") && name.includes(word));
let failed = 0;

for (const name of scripts) {
  console.log(`\n# ${path.basename(name, ".ts")}`);
  const program = path.resolve("build", folder, `${name}.mjs`);
  await build({
    entryPoints: [path.join(folder, name)],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    sourcemap: "inline",
    logLevel: "warning",
  });
  const { status } = spawnSync(process.execPath, ["--enable-source-maps", program, ...args], {
    stdio: "inherit",
  });
  if (status !== 0) failed += 1;
}
process.exitCode = failed ? 1 : 0;
