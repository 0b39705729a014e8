import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { provideDisplay, type Display } from "../src/shell/testing/display";
import { startApplication } from "./testing/running-application";

let display: Display;
let folder: string;

beforeAll(async () => {
  display = await provideDisplay();
  folder = mkdtempSync(path.join(tmpdir(), "recover-"));
});
afterAll(() => {
  display?.end();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 }); // the killed browser still writes
});

test("typed text survives a power cut and is saved as the only change", async () => {
  const profile = path.join(folder, "profile");
  const file = path.join(folder, "letter.txt");
  writeFileSync(file, "Dear Zoë,\r\n\r\nsee you on 😀day.\r\n");

  const first = await startApplication(profile, "--tamwick-open", file);
  const text = first.page.locator("textarea");
  await text.press("Control+Home");
  await text.pressSequentially("My ");
  await vi.waitFor(
    () => {
      const recovery = path.join(profile, "recovery");
      const draft = readdirSync(recovery).find((name) => name.endsWith(".json"))!;
      expect(readFileSync(path.join(recovery, draft), "utf8")).toContain("My Dear Zoë");
    },
    { timeout: 10_000 },
  );
  await first.kill();

  const second = await startApplication(profile);
  await second.page.getByRole("button", { name: "letter.txt" }).click();
  await vi.waitFor(async () =>
    expect(await second.page.locator("textarea").inputValue()).toMatch(/^My Dear Zoë,/),
  );
  await second.page.locator("textarea").press("Control+s");
  await vi.waitFor(
    () => expect(readFileSync(file, "utf8")).toBe("My Dear Zoë,\r\n\r\nsee you on 😀day.\r\n"),
    { timeout: 10_000 },
  );
  await second.end();
}, 90_000);
