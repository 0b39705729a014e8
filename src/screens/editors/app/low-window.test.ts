// A small screen whose user needs everything twice as large.

import { expect, onTestFinished, test } from "vitest";
import { screensInBrowser } from "../../testing/screens-in-browser";

test("the first cells of a worksheet are in sight below all commands", async () => {
  const screens = await screensInBrowser();
  onTestFinished(() => screens.close());
  const page = await screens.open({ width: 683, height: 350 });
  await page.getByRole("button", { name: "Spreadsheets" }).click();
  await page.getByRole("button", { name: "New spreadsheet" }).first().click();
  const cell = (await page.locator("[data-cell=B2]").boundingBox())!;
  const tabs = (await page.locator(".sheet-tabs").boundingBox())!;
  expect(cell.y + cell.height).toBeLessThan(tabs.y);
  expect(tabs.y + tabs.height).toBeLessThanOrEqual(350);
});
