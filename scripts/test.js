// `npm test`: everything that a fresh machine needs, then all tests. Closes with
// a line that counts them. Options after `--` go to the test runner.

import { spawnSync } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { prepare } from "./preparation.js";

prepare();
// Dates and numbers are expected as Americans write them, whoever runs the tests. So they need no
// programs for his language.
for (const name of ["LANGUAGE", "LC_ALL", "LC_TIME", "LC_NUMERIC"]) delete process.env[name];
process.env.LANG = "C.UTF-8";
// Tests know nothing of the session that the user works in. Their windows would take the keyboard
// from him and from each other, and the application would keep a key in his credential store.
for (const name of [
  "DISPLAY",
  "WAYLAND_DISPLAY",
  "XDG_SESSION_TYPE",
  "XDG_RUNTIME_DIR",
  "DBUS_SESSION_BUS_ADDRESS",
])
  delete process.env[name];
const { provideSystemPrograms } = await import("./provide-system-programs.js");
await provideSystemPrograms({ forTests: true });

const report = "build/test-report.json";
rmSync(report, { force: true });
const { status } = spawnSync(
  process.execPath,
  [
    "node_modules/vitest/vitest.mjs",
    "run",
    "--reporter=default",
    "--reporter=json",
    `--outputFile.json=${report}`,
    ...process.argv.slice(2),
  ],
  // Building the pages leaves the variable at "production", where React can't be tested.
  { stdio: "inherit", env: { ...process.env, NODE_ENV: "test" } },
);
const { numPassedTests, numFailedTests, numFailedTestSuites } = readReport();
// A file that fails to load runs no test, and still is a failure.
const failed = numFailedTests || (status === 0 ? 0 : Math.max(1, numFailedTestSuites));
console.log(`${numPassedTests} passed, ${failed} failed`);
process.exitCode = status ?? 1;

function readReport() {
  try {
    return JSON.parse(readFileSync(report, "utf8"));
  } catch {
    return { numPassedTests: 0, numFailedTests: 0, numFailedTestSuites: 1 };
  }
}
