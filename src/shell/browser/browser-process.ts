// Starts the browser and ends it. It runs in a process group of its own, so that
// Ctrl+C in the terminal reaches only the application, which then ends in order.

import { spawn, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import type { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { userLanguage } from "../../core/model/user-language";
import { findBrowser } from "./find-browser";
import { crashDumps } from "./prepare-profile";
import { Protocol } from "./protocol";

const patience = 3000; // ms that a browser may take to close by itself

/** The browser finds no computer but those that a rule of their own leads to. */
export const findNobody = (...exceptions: string[]) =>
  `--host-resolver-rules=${[...exceptions, "MAP * ~NOTFOUND"].join()}`;

/** The browser talks to nobody, asks nothing and offers nothing of its own. */
export const quietly = [
  findNobody(),
  "--no-proxy-server", // a proxy could resolve names in its place
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-domain-reliability",
  "--disable-sync",
  "--disable-extensions",
  "--disable-default-apps",
  "--disable-print-preview", // the system's own dialog takes its place
  "--disable-breakpad",
  "--disable-quic",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp", // calls would go around the rules above
  "--disable-search-engine-choice-screen",
  "--disable-field-trial-config",
  "--no-pings",
  "--no-first-run",
  "--no-default-browser-check",
  "--no-service-autorun",
  "--hide-crash-restore-bubble",
  "--deny-permission-prompts",
  "--password-store=basic", // the application asks the credential store itself
  "--overscroll-history-navigation=0",
  "--autoplay-policy=no-user-gesture-required",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  // Without it a bar in the window warns of the rules above.
  "--test-type",
  `--disable-features=${[
    "AutofillServerCommunication",
    "DialMediaRouteProvider",
    "GlobalMediaControls",
    "MediaRouter",
    "NetworkTimeServiceQuerying",
    "OptimizationHints",
    // Pages of the address bar. To print, the browser would load them at each start.
    "WebUIOmniboxAimPopup",
    "WebUIOmniboxPopup",
  ].join()}`,
];

export type BrowserProcess = {
  protocol: Protocol;
  /** The end of the process, however it comes. */
  ended: Promise<void>;
  end(): Promise<void>;
};

export function startBrowser(
  profile: string,
  options: string[],
  onGone: () => void,
): BrowserProcess {
  const child = runBrowser(profile, ["--remote-debugging-pipe", ...options], "pipe");
  const [toBrowser, fromBrowser] = child.stdio.slice(3) as [Writable, Readable];
  const ended = new Promise<void>((resolve) => {
    child.once("exit", () => resolve());
    child.once("error", () => resolve());
  });
  const protocol = new Protocol(toBrowser, fromBrowser, onGone);
  return {
    protocol,
    ended,
    async end() {
      protocol.browser.send("Browser.close").catch(() => {});
      await Promise.race([ended, pause(patience, undefined, { ref: false })]);
      killGroup(child, "SIGKILL"); // whatever still runs
      await ended;
    },
  };
}

/** Hands an address to the browser that already runs with this profile, as a window of its own. */
export async function openInRunningBrowser(profile: string, options: string[]) {
  const child = runBrowser(profile, options, "ignore");
  await Promise.race([once(child, "exit"), pause(patience, undefined, { ref: false })]);
}

function runBrowser(profile: string, options: string[], pipe: "pipe" | "ignore") {
  const program = findBrowser();
  if (!program)
    throw new Error(
      process.env.TAMWICK_BROWSER
        ? "TAMWICK_BROWSER names no program. Set it to the path of a browser."
        : "Tamwick Zezavav needs a browser for its window. Install Chromium, Chrome or Edge.",
    );
  // Root, as in a container, can't use the browser's sandbox.
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  // Its fields for dates are in the language of its words, which nobody reads here.
  const LANGUAGE = userLanguage.replace("-", "_");
  return spawn(program, [`--user-data-dir=${profile}`, ...quietly, ...asRoot, ...options], {
    stdio: ["ignore", "ignore", "ignore", pipe, pipe],
    detached: process.platform !== "win32",
    env: {
      ...process.env,
      LANGUAGE,
      // What a page held when it crashed would else lie with the user's own browser.
      BREAKPAD_DUMP_LOCATION: crashDumps(profile),
    },
  });
}

function killGroup(child: ChildProcess, signal: NodeJS.Signals) {
  if (child.pid === undefined) return;
  try {
    if (process.platform === "win32") child.kill(signal);
    else process.kill(-child.pid, signal);
  } catch {
    // All of them have ended.
  }
}
