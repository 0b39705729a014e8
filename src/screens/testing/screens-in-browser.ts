// The built pages in a real browser, with the fake main process behind them: for
// tests of what only a browser knows, such as focus, layout and colours. The pages
// come under the policy that the application gives them.

import { build as bundle } from "esbuild";
import type { Page } from "playwright-core";
import { isBuilt } from "../../../scripts/sources.js";
import { handleAppProtocol } from "../../core/app/private-addresses";
import type { Services } from "../../core/services/services";
import { launchBrowser } from "./launch-browser";

export type Screens = {
  /** A window of this size, as it stands after the start. */
  open(size: { width: number; height: number }): Promise<Page>;
  close(): Promise<void>;
};

const origin = "https://zezavav.test";

export async function screensInBrowser(): Promise<Screens> {
  if (!isBuilt()) throw new Error("The pages are older than their sources: npm run build");
  const [browser, fake] = await Promise.all([
    launchBrowser(),
    bundle({
      entryPoints: ["src/screens/testing/install-fake-tamwick.ts"],
      bundle: true,
      write: false,
    }),
  ]);
  const answer = handleAppProtocol({} as Services, "build/pages");
  const context = await browser.newContext({ reducedMotion: "reduce" });
  await context.route("**", async (route) => {
    const answered = await answer({
      address: route.request().url().replace(origin, "tamwick://zezavav"),
      method: route.request().method(),
      headers: new Map(),
      signal: new AbortController().signal,
    });
    if (answered === "refused") return route.abort();
    const { status, headers = {}, body = "" } = answered;
    return route.fulfill({ status, headers, body: Buffer.from(body as Uint8Array) });
  });
  // Keeps the process, and with it the code, from one page to the next.
  const empty = await context.newPage();
  await empty.goto(`${origin}/empty`);
  await context.addInitScript({ content: fake.outputFiles[0]!.text });

  return {
    async open(viewport) {
      await empty.evaluate(() => localStorage.clear());
      const page = await context.newPage();
      await page.setViewportSize(viewport);
      await page.goto(`${origin}/index.html`);
      await page.getByRole("navigation", { name: "Tamwick applications" }).waitFor();
      return page;
    },
    close: () => browser.close(),
  };
}
