import { chromium, type Browser } from "playwright-core";
import { findBrowser } from "../../shell/browser/find-browser";

/** The browser that the application uses, out of sight and in the language of the tests. */
export function launchBrowser(): Promise<Browser> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error("Install Chromium to run the tests of the screens.");
  // As root, it starts only without its sandbox.
  const args = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  return chromium.launch({ executablePath, args, env: { ...process.env, LANGUAGE: "en_US" } });
}
