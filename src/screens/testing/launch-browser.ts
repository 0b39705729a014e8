import { chromium, type Browser } from "playwright-core";
import { quietly } from "../../shell/browser/browser-process";
import { findBrowser } from "../../shell/browser/find-browser";

/**
 * The browser that the application uses, out of sight and in the language of the tests. The pages
 * of one site and context share their process, so that only the first has to make the code ready.
 */
export function launchBrowser(): Promise<Browser> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error("Install Chromium to run the tests of the screens.");
  return chromium.launch({
    executablePath,
    // As root, it starts only without its sandbox.
    args: ["--process-per-site", ...quietly, ...(process.getuid?.() === 0 ? ["--no-sandbox"] : [])],
    env: { ...process.env, LANGUAGE: "en_US" },
  });
}
