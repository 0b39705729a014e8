// In the real window, because marks, spellings and the clipboard come from the system.

import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { systemDictionaries } from "../../shell/spelling/system-dictionaries";
import { spellChecker } from "../../shell/spelling/word-checker";
import { press, userComputer } from "../../testing/user-computer";

const canCheck = spellChecker() && systemDictionaries().length > 0;

/** Marks are drawn in red, and nothing else there is. */
async function redPixels(element: Locator): Promise<number> {
  const { data } = await sharp(await element.screenshot())
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  let count = 0;
  for (let i = 0; i < data.length; i += 3)
    if (data[i]! > 200 && data[i + 1]! < 120 && data[i + 2]! < 120) count += 1;
  return count;
}

const choose = (page: Page, name: string) =>
  page.getByRole("menu").getByRole("menuitem", { name }).click();

// A system may refuse to install what it takes.
test.runIf(canCheck)("wrong words are marked, and the menu has other spellings", async () => {
  const { page } = await (await userComputer()).open();
  await press(page, /^Blank document/);
  const text = page.locator(".document-content p");
  await text.waitFor();
  await page.keyboard.type("A wrold of wonders. ");
  await expect.poll(() => redPixels(text)).toBeGreaterThan(20);

  await text.click({ button: "right", position: { x: 30, y: 8 } });
  await choose(page, "world");
  await expect.poll(() => text.innerText()).toContain("A world of wonders.");
});

test("cut, copy and paste take what is selected with its format, and typing goes on", async () => {
  const { page } = await (await userComputer()).open();
  await press(page, /^Blank document/);
  const text = page.locator(".document-content p").first();
  await text.waitFor();
  await page.keyboard.press("Control+b");
  await page.keyboard.type("Bold");
  await text.dblclick({ position: { x: 10, y: 8 } });
  await text.click({ button: "right", position: { x: 10, y: 8 } });
  await choose(page, "Cut");
  await expect.poll(() => text.innerText()).not.toContain("Bold");
  await text.click({ button: "right" });
  await choose(page, "Paste");
  await expect.poll(() => text.locator("strong").allInnerTexts()).toEqual(["Bold"]);

  await press(page, "Spreadsheets");
  await press(page, "New spreadsheet");
  const cell = (address: string) => page.locator(`[data-cell=${address}]`);
  await cell("B2").click();
  await page.keyboard.type("half ");
  const typed = page.getByRole("textbox", { name: "Edit Sheet1 B2" });
  await typed.click({ button: "right" });
  await choose(page, "Paste"); // the cell is still being typed
  await expect.poll(() => typed.inputValue()).toBe("half Bold");
  await page.keyboard.type("!\n");
  await expect.poll(() => cell("B2").innerText()).toBe("half Bold!");
  await cell("B2").click({ button: "right" });
  await choose(page, "Copy");
  await cell("C3").click({ button: "right" });
  await choose(page, "Paste");
  await expect.poll(() => cell("C3").innerText()).toBe("half Bold!");
});
