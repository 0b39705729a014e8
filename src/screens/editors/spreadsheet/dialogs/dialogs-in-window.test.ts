// Every dialog in a real browser, in the smallest window: it has room, its fields have
// names, and the keyboard is in it and returns to the cells.

import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleWorkbook } from "../../../../workbook/testing/sample-workbook";
import { spreadsheetInBrowser, type SpreadsheetInBrowser } from "../testing/spreadsheet-in-browser";

/**
 * The checker is read as text because it has to run inside the page, not in Node. `createRequire`
 * finds the file wherever the package is installed.
 */
const checker = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/**
 * One browser and one page serve all tests of the file, so each test has to leave its dialog
 * closed for the next.
 */
let browser: SpreadsheetInBrowser;
let page: Page;

beforeAll(async () => {
  browser = await spreadsheetInBrowser();
  page = await browser.open(sampleWorkbook());
  await page.setViewportSize({ width: 960, height: 680 });
  await page.emulateMedia({ reducedMotion: "reduce" });
  // Defines the global `axe` in the page. It lasts until the page is loaded anew, so the tests
  // must not navigate.
  await page.evaluate(checker);
  // Puts the keyboard in the cells, the place it has to return to when a dialog closes.
  await page.locator('[data-cell="B2"]').click();
});
// The `?.` matters when starting the browser failed: `browser` is then unset, and a second error
// here would hide the first.
afterAll(() => browser?.close());

// Each row names a ribbon tab, a command on it and the label of the field that must have the
// keyboard once the dialog is open.
test.each([
  ["Home", "Series…", "Series direction"],
  ["Home", "AutoFill…", "AutoFill destination"],
  ["Home", "Row Height…", "Row height in points"],
  ["Home", "Format Cells…", "Format category"],
  ["Insert", "Table", "Table name"],
  ["Insert", "Chart", "Chart title"],
  ["Insert", "Pivot summary", "Summary worksheet name"],
  ["Insert", "New worksheet", "Worksheet name"],
  ["Page Layout", "Page setup", "Worksheet paper"],
  ["Formulas", "Insert function", "Find a function"],
  ["Formulas", "Name Manager", "Defined name"],
  ["Data", "Flash Fill…", "Flash Fill output range"],
  ["Data", "Filter rows", "Rule cell range"],
  ["Data", "Data validation", "Rule cell range"],
  ["Data", "Conditional formatting", "Rule cell range"],
  ["Review", "New note", "Note"],
])("%s, %s", async (tab, command, firstField) => {
  await page.getByRole("button", { name: tab, exact: true }).click();
  await page.locator(".ribbon").getByRole("button", { name: command, exact: true }).click();
  const dialog = page.getByRole("dialog");
  const field = dialog.getByLabel(firstField, { exact: true });
  expect(await field.evaluate((field) => field === document.activeElement)).toBe(true);
  // Sent as a string, since `axe` exists only in the page. Each affected element becomes one
  // "rule: html" line, so a failure shows what to look at; a rule broken by two elements gives two
  // lines.
  const found = await page.evaluate(`axe.run(".modal").then(({ violations }) =>
    violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => id + ": " + html)))`);
  expect(found).toEqual([]);
  // Content wider than the dialog would make `scrollWidth` exceed `clientWidth`, which means
  // scrolling sideways.
  expect(await dialog.evaluate((it) => it.scrollWidth <= it.clientWidth)).toBe(true);
  await page.keyboard.press("Escape");
  // `contains` is also true for the grid itself, so focus on either the grid or a cell in it will
  // do.
  expect(await page.getByRole("grid").evaluate((it) => it.contains(document.activeElement))).toBe(
    true,
  );
});

test("Enter applies a dialog from its lists, and only chooses while one is open", async () => {
  await page.getByRole("button", { name: "Home", exact: true }).click();
  await page.getByRole("button", { name: "Format Cells…" }).click();
  // Works without a click because the category list has the keyboard when the dialog opens. Space
  // opens the list, and the typed letters then move to the entry that starts with them.
  await page.keyboard.press("Space");
  await page.keyboard.type("Perc");
  // This first Enter belongs to the open list. The next line reads the field in the dialog, which
  // would be gone if Enter had also applied it.
  await page.keyboard.press("Enter");
  expect(await page.getByLabel("Format category").inputValue()).toBe("percent");
  // With the list closed, the same key now applies the dialog.
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").waitFor({ state: "hidden" });
  expect(await page.getByRole("combobox", { name: "Number format" }).inputValue()).toBe("percent");
});
