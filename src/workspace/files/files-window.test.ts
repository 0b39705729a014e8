// The files section in the real window, with the thread that lists and the helper that moves.

import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { provideDisplay } from "../../shell/testing/display";
import { openApplication, untilItWorks } from "../../testing/open-application";

test("files outlast the end of the application in the middle of a copy", async () => {
  const display = await provideDisplay();
  onTestFinished(display.end);
  const profile = path.join(scratchFolder(), "profile");
  const at = (file: string) => path.join(profile, "Tamwick", file);
  mkdirSync(at("Letters"), { recursive: true });
  for (let number = 0; number < 2_000; number += 1) writeFileSync(at(`Letters/${number}`), "text");

  async function openFiles() {
    const application = await openApplication(profile);
    onTestFinished(application.end);
    const { page } = application;
    const press = (name: string) => page.getByRole("button", { name, exact: true }).last().click();
    await press("Files");
    return {
      ...application,
      press,
      says: (text: string) => page.getByText(text).first().waitFor(),
    };
  }

  const first = await openFiles();
  await first.press("Letters");
  await first.says("1–200 of 2,000 entries");
  await first.press("Up one folder");
  await first.press("Actions for Letters");
  await first.press("Copy saved files");
  await first.press("Copy saved files");
  await untilItWorks(async () => {
    const [container] = readdirSync(at(".")).filter((name) => name.startsWith(".tamwick-fileop-"));
    if (readdirSync(at(`${container}/payload`)).length < 2) throw new Error("It has not begun.");
  });
  await first.kill();

  const second = await openFiles();
  await second.press("Actions for Letters");
  await second.press("Move to Tamwick Trash");
  await second.press("Move to Tamwick Trash");
  await second.says("Moved to Tamwick Trash.");
  expect(existsSync(at("Letters"))).toBe(false);
  await second.press("Trash");
  await second.says("Incomplete copy from an interrupted operation.");
  await second.page.getByRole("button", { name: "Restore" }).first().click();
  await second.press("Restore from Trash");
  await second.says("Restored to local files.");
  expect(existsSync(at("Letters/1999"))).toBe(true);
});
