// Runs the tests with each version of Node that people may have. Words pick versions and test
// files, such as `npm run compare -- node-versions 24 26 src/shell`.

import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import { endWithout, isTrial } from "../lib/trial";

const supported = ["20", "22", "24", "26"];
const folder = path.resolve("build/node-versions");

if (isTrial) endWithout("some minutes and a package registry");

const words = process.argv.slice(2);
const files = words.filter((word) => !supported.includes(word));
const chosen = supported.filter((version) => words.includes(version));
const versions = chosen.length ? chosen : supported;

const packages = versions.map(
  (version) => `node-${version}@npm:node-${process.platform}-${process.arch}@${version}`,
);
const { status } = spawnSync(
  "npm",
  ["install", "--no-audit", "--no-fund", "--no-bin-links", `--prefix=${folder}`, ...packages],
  { stdio: "inherit" },
);
if (status !== 0) endWithout(`the packages ${packages.join(", ")}`);

const results: string[] = [];
for (const version of versions) results.push(`Node ${version}: ${await runTests(version)}`);
console.log(`\n${results.join("\n")}`);

/** Answers the line that closes them. */
async function runTests(version: string): Promise<string> {
  const programs = path.join(folder, `node_modules/node-${version}/bin`);
  const tests = spawn(path.join(programs, "node"), ["scripts/test.js", ...files], {
    stdio: ["inherit", "pipe", "inherit"],
    // Tests start other programs of Node, too.
    env: { ...process.env, PATH: `${programs}${path.delimiter}${process.env.PATH}` },
  });
  let printed = "";
  tests.stdout.setEncoding("utf8").on("data", (text: string) => {
    process.stdout.write(text);
    printed += text;
  });
  const [code] = (await once(tests, "close")) as [number | null];
  if (code !== 0) process.exitCode = 1;
  return printed.trimEnd().split("\n").at(-1)!;
}
