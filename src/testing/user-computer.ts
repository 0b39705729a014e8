// The computer of one user, for as long as a test lasts: a display, a folder for all
// that is on it, and the application, which can be opened again and again.

import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { onTestFinished, vi } from "vitest";
import { scratchFolder } from "../core/files/testing/scratch-folder";
import { provideCredentialStore } from "../shell/testing/credential-store";
import { provideDisplay } from "../shell/testing/display";
import { openApplication } from "./open-application";
import { serverForTest } from "./server/server-for-test";

export async function userComputer() {
  const display = await provideDisplay();
  onTestFinished(display.end);
  const folder = scratchFolder();
  const profile = path.join(folder, "profile");
  const tools = path.join(profile, "tools");
  mkdirSync(tools, { recursive: true });
  return {
    folder,
    profile,
    /** What the user chooses in the system's dialog. */
    choose(...files: string[]) {
      writeFileSync(path.join(tools, "zenity"), `#!/bin/sh\necho "${files.join("//")}"\n`);
      chmodSync(path.join(tools, "zenity"), 0o755);
    },
    async open(...args: string[]) {
      const application = await openApplication(profile, ...args);
      onTestFinished(application.end);
      return application;
    },
  };
}

/** The user's server, which the applications opened from now on trust and can pair with. */
export async function trustedServer(folder: string) {
  const store = await provideCredentialStore(path.join(folder, "store"));
  onTestFinished(store.end);
  const server = await serverForTest();
  vi.stubEnv("NODE_EXTRA_CA_CERTS", server.certificateFile);
  onTestFinished(() => void vi.unstubAllEnvs());
  return server;
}

/** Presses the first button of this name. A text is the whole name. */
export const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).first().click();
