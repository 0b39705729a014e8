// The built application in a real window, as a person has it.

import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, readdirSync, readlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "./core/files/testing/scratch-folder";
import { provideCredentialStore } from "./shell/testing/credential-store";
import { provideDisplay, type Display } from "./shell/testing/display";
import { openApplication, program } from "./testing/open-application";

let display: Display;
beforeAll(async () => {
  display = await provideDisplay();
});
afterAll(() => display.end());

test("what was typed survives a power cut, and is saved", async () => {
  const profile = scratchFolder();
  const start = async (...args: string[]) => {
    const application = await openApplication(profile, ...args);
    onTestFinished(application.end);
    return application;
  };
  const file = path.join(profile, "note.txt");
  writeFileSync(file, "First line\r\nSecond 😀\r\n");

  const before = await start("--tamwick-open", file);
  await before.page.locator(".text-editor .cm-content").press("Control+End");
  await before.page.keyboard.type("typed");
  const recovery = path.join(profile, "recovery");
  await expect.poll(() => drafts(recovery)).toContain("typed");
  const socket = readlinkSync(path.join(profile, "shell", "browser", "SingletonSocket"));
  await before.kill();
  expect(readFileSync(file, "utf8")).toBe("First line\r\nSecond 😀\r\n");

  const after = await start();
  // Of the killed browser nothing is left among the system's temporary files.
  expect(existsSync(path.dirname(socket))).toBe(false);
  await after.page.getByRole("button", { name: /note\.txt/ }).click();
  await after.page.locator(".text-editor .cm-content").press("Control+s");
  await expect.poll(() => readFileSync(file, "utf8")).toBe("First line\r\nSecond 😀\r\ntyped");
  await expect.poll(() => drafts(recovery)).toBe("");

  // A second start gives its file to this window.
  const second = path.join(profile, "second.txt");
  writeFileSync(second, "Another file");
  const { status } = spawnSync(process.execPath, [
    program,
    `--tamwick-profile=${profile}`,
    "--tamwick-open",
    second,
  ]);
  expect(status).toBe(0);
  await after.page.getByRole("heading", { name: "second.txt" }).waitFor();
});

test("other commands show while text is selected", async () => {
  const { page, end } = await openApplication(scratchFolder());
  onTestFinished(end);
  await page.getByRole("button", { name: "New document" }).click();
  await page.getByRole("textbox", { name: "Document content" }).fill("Dear Ada");
  await page.keyboard.press("Control+a");
  // The browser itself once failed here, and only where movement isn't reduced.
  await page.getByRole("button", { name: "Layout", exact: true }).click();
  await page.getByRole("button", { name: "Home", exact: true }).click();
  await page.getByRole("button", { name: "Bold" }).click();
  await page.locator("strong", { hasText: "Dear Ada" }).waitFor();
});

test("the application ends in order when its page fails again and again", async () => {
  const { exitCode, page, end } = await openApplication(scratchFolder());
  onTestFinished(end);
  const browser = await page.context().newCDPSession(page);
  const crashing = setInterval(() => void browser.send("Page.crash").catch(() => {}), 100);
  onTestFinished(() => clearInterval(crashing));
  expect(await exitCode).toBe(0);
});

test("the application ends while the credential store waits for a password", async () => {
  const store = await provideCredentialStore(path.join(scratchFolder(), "store"));
  onTestFinished(store.end);
  await store.lockWithDialog();
  const { exitCode, page, end } = await openApplication(scratchFolder());
  await page.getByRole("button", { name: "Settings & connection" }).click();
  await page.getByLabel("Trusted HTTPS server address").fill("https://home.example");
  await page.getByLabel("One-use pairing code").fill("ABCD");
  await page.getByRole("button", { name: "Pair and enable sync" }).click();
  await expect.poll(store.isWaiting).toBe(true);
  await end();
  await exitCode;
});

function drafts(folder: string): string {
  return readdirSync(folder)
    .filter((name) => name.endsWith(".json"))
    .map((name) => readFileSync(path.join(folder, name), "utf8"))
    .join("");
}
