// In a real browser: the keys and the pointer do what they do in every other field, though the
// library behind this one was made for code.

import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { screensInBrowser, type Screens } from "../../testing/screens-in-browser";

let screens: Screens;
beforeAll(async () => {
  screens = await screensInBrowser();
});
afterAll(() => screens.close());

const twoLines = ["Shift+ArrowDown", "Shift+ArrowDown"];
const row = "m".repeat(40); // a second one doesn't fit beside it

const cases: [what: string, text: string, keys: string[], expected: string][] = [
  ["Backspace takes one space of many", "    a", ["ArrowLeft", "Backspace"], "   a"],
  ["Home leads before them", "    a", ["Home", "x"], "x    a"],
  ["a word ends where its language ends it", "日本語を書く", ["Control+Backspace"], "日本語を"],
  ["a word may hold a sign", "I don't", ["Control+Backspace"], "I "],
  ["signs are a word of their own", "a...", ["Control+Backspace"], "a"],
  ["a word may stand behind an emoji", "a 👍", ["Control+ArrowLeft", "b"], "a b👍"],
  ["a double click takes the last one", "日本語を書く", ["doubleClick", "b"], "日本語をb"],
  ["a selection is dragged as a whole", "ab", ["Home", "Shift+ArrowRight", "drag"], "ba"],
  ["the cursor leaves what is selected", "a\nbc", ["Shift+ArrowLeft", "ArrowUp", "d"], "ad\nbc"],
  [
    "End leaves it as it was",
    "a\n\nb",
    ["Control+Home", "x", "Shift+ArrowDown", "End", "y"],
    "xa\ny\nb",
  ],
  ["↑ begins where it ends", "a\nb\nc", ["Control+Home", ...twoLines, "ArrowUp", "x"], "a\nxb\nc"],
  [
    "End leads on from the beginning of a row",
    `${row} ${row}`,
    ["Control+Home", "ArrowDown", "x", "Backspace", "End", "!"],
    `${row} ${row}!`,
  ],
  ["Enter adds none", "    a", ["Enter", "b"], "    a\nb"],
  ["a cut without a selection takes nothing", "a\nb", ["Control+x"], "a\nb"],
  ["undo takes back a word", "", ["a", "Space", "b", "c", "Control+z"], "a "],
  ["what is pasted is undone by itself", "", ["a", "Control+v", "b", "Control+z"], "apasted"],
  ["F6 leads back into it", "a", ["F6", "Shift+F6", "b"], "ab"],
  ["a click behind a line leads to its end", "a שלום", ["click", "!"], "a שלום!"],
];

test("a text is written as in any field", async () => {
  const page = await screens.open({ width: 960, height: 680 });
  await page.keyboard.press("Control+o");
  const text = page.getByRole("textbox", { name: "Plain text document" });
  await text.waitFor();
  await copy(page, "pasted");
  for (const [what, before, keys, expected] of cases) {
    await page.keyboard.press("Control+a");
    await page.keyboard.press("Delete");
    await page.keyboard.insertText(before);
    for (const key of keys)
      if (key === "click") await text.click({ position: { x: 700, y: 40 } });
      else if (key === "doubleClick") await text.dblclick({ position: { x: 700, y: 40 } });
      else if (key === "drag") await dragToEnd(page, text.locator(".cm-line"));
      else await page.keyboard.press(key);
    expect((await text.locator(".cm-line").allTextContents()).join("\n"), what).toBe(expected);
  }
});

test("code keeps its indentation, and the keyboard of those who write", async () => {
  const page = await screens.open({ width: 960, height: 680 });
  await page.keyboard.press("Control+n");
  for (const name of ["Developer", "Macros"]) await page.getByRole("button", { name }).click();
  const code = page.getByRole("textbox", { name: "VBA source" });
  const before = await code.innerText();
  await code.focus();
  for (const key of ["ArrowDown", "Tab", "Shift+Tab", "Shift+Tab"]) await page.keyboard.press(key);
  await page.getByLabel("Macro source").and(page.locator(":focus")).waitFor();
  expect(await code.innerText()).toBe(before); // who only passes leaves it as it is

  await code.click();
  await page.keyboard.press("Control+a");
  for (const key of ["a", "Enter", "Tab", "b", "Enter", "c", "Enter", "Shift+Tab", "d"])
    await page.keyboard.press(key);
  expect(await code.locator(".cm-line").allTextContents()).toEqual(["a", "    b", "    c", "d"]);
});

async function dragToEnd(page: Page, line: Locator) {
  const { x, y } = (await line.boundingBox())!;
  await page.mouse.move(x + 3, y + 9);
  await page.mouse.down();
  for (const far of [300, 310]) await page.mouse.move(x + far, y + 9);
  await page.mouse.up();
}

async function copy(page: Page, words: string) {
  await page.keyboard.press("Control+a");
  await page.keyboard.insertText(words);
  for (const key of ["Control+a", "Control+c"]) await page.keyboard.press(key);
}
