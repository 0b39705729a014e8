// The spreadsheet editor in a real browser, alone on its page, for tests of what only a
// browser knows: focus, keys in their order, layout, the clipboard.

import path from "node:path";
import { build } from "esbuild";
import type { Page } from "playwright-core";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { launchBrowser } from "../../../testing/launch-browser";
import type { EditorPage } from "./editor-page";

export type SpreadsheetInBrowser = {
  /** Shows a workbook in a new editor on the one page, which `window.editorPage` steers. */
  open(model: WorkbookModel, options?: Parameters<EditorPage["open"]>[1]): Promise<Page>;
  close(): Promise<void>;
};

const fonts = "assets/fonts/liberation-2.1.5";

export async function spreadsheetInBrowser(): Promise<SpreadsheetInBrowser> {
  const [browser, content] = await Promise.all([launchBrowser(), editorPage()]);
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: content }));
  await page.route("**/fonts/*.ttf", (route) =>
    route.fulfill({ path: path.join(fonts, path.basename(route.request().url())) }),
  );
  await page.goto("https://zezavav.test");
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
    close: () => browser.close(),
  };
}

async function editorPage(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: ["src/screens/editors/spreadsheet/testing/editor-page.tsx"],
    outdir: "build",
    write: false,
    bundle: true,
    format: "esm",
    jsx: "automatic",
    loader: { ".woff2": "empty" },
    define: { "process.env.NODE_ENV": '"production"' },
    logLevel: "error",
  });
  const [script, style] = [".js", ".css"].map(
    (extension) => outputFiles.find(({ path }) => path.endsWith(extension))!.text,
  );
  return `<!doctype html><meta charset="utf-8"><style>${style}</style><div id="root"></div>
    <script type="module">${script!.replaceAll("</script", "<\\/script")}</script>`;
}
