// Benchmarks and comparisons are judged by people. Here each shows that it can still run.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { readdirSync } from "node:fs";
import path from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, expect, test } from "vitest";
import { bundledScripts } from "../scripts/bundled-scripts.js";
import { provideDisplay } from "../src/shell/testing/display";

const scripts = ["tests/bench", "tests/compare"].flatMap((folder) =>
  readdirSync(folder)
    .filter((name) => name.endsWith(".ts"))
    .map((name) => path.join(folder, name)),
);

const display = await provideDisplay();
afterAll(display.end);

const programs: [script: string, startedBy: string[]][] = await bundledScripts(scripts);

test.concurrent.each(programs)("%s can run", async (_, startedBy) => {
  const child = spawn(process.execPath, startedBy, {
    env: { ...process.env, TRIAL: "1" },
  });
  const [[status], ...printed] = await Promise.all([
    once(child, "exit"),
    text(child.stdout),
    text(child.stderr),
  ]);
  expect(status, printed.join("\n")).toBe(0);
});
