// Pairs the opened application with a test's server, as its user would.

import type { Page } from "playwright-core";
import type { TestServer } from "./server/test-server";

export async function pairInWindow(page: Page, server: TestServer): Promise<void> {
  await page.getByRole("button", { name: "Settings & connection" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("Trusted HTTPS server address").fill(server.origin);
  await dialog.getByLabel("Automatic sync").selectOption("Any network");
  await dialog.getByLabel("One-use pairing code").fill(server.pairing.code());
  await dialog.getByRole("button", { name: "Pair and enable sync" }).click();
  await dialog.getByText("Access: Tamwick Zezavav").first().waitFor();
  await page.keyboard.press("Escape");
}
