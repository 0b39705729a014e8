// `npm run check`: types of each kind of code, formatting, lint. All run at once,
// and each one's findings are printed together.

import { spawn } from "node:child_process";

const binary = (name) => `node_modules/.bin/${name}`;

const checks = {
  "types: anywhere": [binary("tsc"), "-p", "tsconfig.anywhere.json"],
  "types: node": [binary("tsc"), "-p", "tsconfig.node.json"],
  "types: page": [binary("tsc"), "-p", "tsconfig.page.json"],
  "types: tests": [binary("tsc"), "-p", "tsconfig.tests.json"],
  formatting: [binary("prettier"), "--check", "--log-level=warn", "."],
  lint: [binary("eslint"), "."],
};

function run([program, ...options]) {
  return new Promise((resolve) => {
    const child = spawn(program, options, { shell: process.platform === "win32" });
    let output = "";
    child.stdout.on("data", (text) => (output += text));
    child.stderr.on("data", (text) => (output += text));
    child.on("close", (code) => resolve({ passed: code === 0, output }));
  });
}

const results = await Promise.all(
  Object.entries(checks).map(async ([name, command]) => {
    const { passed, output } = await run(command);
    console.log(`${passed ? "ok    " : "FAILED"} ${name}${passed ? "" : `\n${output}`}`);
    return passed;
  }),
);
process.exitCode = results.every(Boolean) ? 0 : 1;
