// Starts the built application, or a bare browser, and gives its page to a test or a
// measurement, which drives it from outside.

import { spawn, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { chromium, type Page } from "playwright-core";
import { findBrowser } from "../shell/browser/find-browser";

export const program = path.resolve("build/main.js");
export const browser = findBrowser();

export type Opened = {
  page: Page;
  /** Milliseconds from the start of the process to the first content of the page. */
  shownAfter: number;
  end(): Promise<void>;
};

type OpenedApplication = Opened & {
  /** With which it ends, however that comes. 0 means: in order. */
  exitCode: Promise<number | null>;
  /** Ends the application and its browser as a power cut would. */
  kill(): Promise<void>;
};

const scratchFolders: string[] = [];
process.on("exit", () => {
  for (const folder of scratchFolders) rmSync(folder, { recursive: true, force: true });
});

/** A folder that is gone when the script ends. */
export function scratchFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), "tamwick-"));
  scratchFolders.push(folder);
  return folder;
}

export async function openApplication(
  profile: string,
  ...args: string[]
): Promise<OpenedApplication> {
  const tools = path.join(profile, "tools");
  mkdirSync(tools, { recursive: true });
  const startBrowser = path.join(tools, "browser");
  writeFileSync(
    startBrowser,
    `#!/bin/sh\necho $$ > "${tools}/browser-id"\nexec "${browser}" --remote-debugging-port=0 "$@"\n`,
  );
  chmodSync(startBrowser, 0o755);
  const { child, ...opened } = await open(
    browserProfileOf(profile),
    "text=Settings & connection",
    [process.execPath, program, `--tamwick-profile=${profile}`, ...args],
    { TAMWICK_BROWSER: startBrowser, PATH: `${tools}:${process.env.PATH}` },
  );
  return {
    ...opened,
    exitCode: once(child, "exit").then(([code]) => code),
    kill() {
      process.kill(Number(readFileSync(path.join(tools, "browser-id"), "utf8")), "SIGKILL");
      return ended(child, "SIGKILL");
    },
  };
}

export async function openBareBrowser(profile: string): Promise<Opened> {
  return open(profile, "text=Empty", [
    browser!,
    "--remote-debugging-port=0",
    `--user-data-dir=${profile}`,
    "--no-first-run",
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    "--app=data:text/html,<p>Empty",
  ]);
}

/** `browserProfile` is the folder in which the browser keeps its data. */
async function open(
  browserProfile: string,
  content: string,
  [command, ...args]: string[],
  environment: NodeJS.ProcessEnv = {},
): Promise<Opened & { child: ChildProcess }> {
  rmSync(portFileIn(browserProfile), { force: true }); // of the last start
  const started = Date.now();
  const child = spawn(command, args, {
    stdio: "ignore",
    env: { ...process.env, ...environment },
  });
  const connected = await untilItWorks(() => connect(browserProfile));
  const page = await untilItWorks(async () => {
    const [first] = connected.contexts()[0].pages();
    await first.waitForSelector(content, { timeout: 1_000 });
    return first;
  });
  // What stands in the page may not be drawn yet.
  const shown = await untilItWorks(() =>
    page.evaluate(
      () =>
        performance.timeOrigin +
        performance.getEntriesByName("first-contentful-paint")[0].startTime,
    ),
  );
  return { child, page, shownAfter: shown - started, end: () => ended(child, "SIGTERM") };
}

const portFileIn = (browserProfile: string) => path.join(browserProfile, "DevToolsActivePort");

function connect(browserProfile: string) {
  const [port] = readFileSync(portFileIn(browserProfile), "utf8").split("\n");
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
}

/** Of an application that is open, for who has left it alone for a while. */
export async function connectedPage(profile: string): Promise<Page> {
  const connected = await connect(browserProfileOf(profile));
  return connected.contexts()[0].pages()[0]!;
}

const browserProfileOf = (profile: string) => path.join(profile, "shell", "browser");

export async function untilItWorks<Result>(
  attempt: () => Result | Promise<Result>,
): Promise<Result> {
  for (const giveUp = Date.now() + 30_000; ;) {
    try {
      return await attempt();
    } catch (error) {
      if (Date.now() > giveUp) throw error;
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }
}

function ended(child: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  return new Promise((resolve) => {
    if (child.exitCode !== null || child.signalCode !== null) return resolve();
    child.on("exit", () => resolve());
    child.kill(signal);
  });
}
