// The built application in a real window, with a hand on its page. `npm test` builds
// it first.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { chromium, type Page } from "playwright-core";
import { vi } from "vitest";
import { findBrowser } from "../../src/shell/browser/find-browser";

const patience = { timeout: 30_000, interval: 50 }; // ms; other tests may keep the machine busy

export type RunningApplication = {
  page: Page;
  /** Kills the application and its browser at once, as a power cut would. */
  kill(): Promise<void>;
  /** Ends it as Ctrl+C does. */
  end(): Promise<void>;
};

/** `folder` keeps the application's data between starts. */
export async function startApplication(
  folder: string,
  ...options: string[]
): Promise<RunningApplication> {
  const profile = path.join(folder, "shell/browser");
  const portFile = path.join(profile, "DevToolsActivePort");
  rmSync(portFile, { force: true });

  const application = spawn(
    process.execPath,
    [path.resolve("build/main.js"), `--tamwick-profile=${folder}`, ...options],
    { stdio: "inherit", env: { ...process.env, TAMWICK_BROWSER: browserWithPort(folder) } },
  );
  const ended = once(application, "exit");

  const port = await vi.waitFor(() => /^\d+/.exec(readFileSync(portFile, "utf8"))![0], patience);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = await vi.waitFor(() => browser.contexts()[0]!.pages()[0]!, patience);
  await page.getByRole("navigation").first().waitFor();

  return {
    page,
    async kill() {
      const browserProcess = /\d+$/.exec(readlinkSync(path.join(profile, "SingletonLock")))![0];
      process.kill(-Number(browserProcess), "SIGKILL"); // its whole group
      application.kill("SIGKILL");
      await ended;
    },
    async end() {
      application.kill("SIGINT");
      await ended;
    },
  };
}

/** A browser that also listens to tests. */
function browserWithPort(folder: string) {
  const script = path.join(folder, "browser-with-port");
  mkdirSync(folder, { recursive: true });
  writeFileSync(script, `#!/bin/sh\nexec "${findBrowser()}" "$@" --remote-debugging-port=0\n`);
  chmodSync(script, 0o755);
  return script;
}
