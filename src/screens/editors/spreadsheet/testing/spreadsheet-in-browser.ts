// The spreadsheet editor in a real browser, alone on its page, for tests of what only a
// browser knows: focus, keys in their order, layout, the clipboard.

import { chromium, type Page } from "playwright-core";
import { createServer } from "vite";
import { findBrowser } from "../../../../shell/browser/find-browser";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { EditorPage } from "./editor-page";

export type SpreadsheetInBrowser = {
  /** Shows a workbook in a new editor on the one page, which `window.editorPage` steers. */
  open(model: WorkbookModel, options?: Parameters<EditorPage["open"]>[1]): Promise<Page>;
  close(): Promise<void>;
};

export async function spreadsheetInBrowser(): Promise<SpreadsheetInBrowser> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error("Install Chromium to run the tests of the screens.");
  const server = await createServer({
    logLevel: "error",
    server: { port: 0, hmr: false, watch: null },
  });
  await server.listen();
  const address = `${server.resolvedUrls!.local[0]}editors/spreadsheet/testing/index.html`;
  const browser = await chromium.launch({
    executablePath,
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  });
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await page.goto(address);
  await page.getByRole("grid").waitFor();

  return {
    async open(model, options = {}) {
      await page.evaluate(([model, options]) => window.editorPage.open(model, options), [
        model,
        options,
      ] as const);
      await page.getByRole("grid", { name: `${model.sheets[0]!.name} spreadsheet` }).waitFor();
      return page;
    },
    async close() {
      await browser.close();
      await server.close();
    },
  };
}
