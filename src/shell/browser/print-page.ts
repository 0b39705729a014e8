// A page that no one sees, in a browser process of its own: only such a page can be
// printed to PDF. Nothing of it is kept.

import { mkdtemp, rm } from "node:fs/promises";
import type { PrintPage, PrintPageOptions } from "../shell";
import { answerRequests } from "./answer-requests";
import { startBrowser } from "./browser-process";
import { toLoadable } from "./private-addresses";
import { BrowserGone, type Session } from "./protocol";

/** `beginning` is that of the temporary profile's path. */
export async function openPrintPage(
  beginning: string,
  options: PrintPageOptions,
): Promise<PrintPage> {
  const profile = await mkdtemp(beginning);
  const running = startBrowser(
    profile,
    ["--headless", `--window-size=${options.width},${options.height}`, "about:blank"],
    () => {},
  );
  const { browser } = running.protocol;
  let ending: Promise<void> | undefined;
  let home = "";

  async function end() {
    await running.end();
    await rm(profile, { recursive: true, force: true });
  }
  const close = () => (ending ??= end());
  const gone = () => Promise.reject(new BrowserGone());
  const whileItRuns = <Event>(event: Promise<Event>) =>
    Promise.race([event, running.ended.then(gone)]);

  async function attach(): Promise<Session> {
    const attached = new Promise<string>((resolve) => {
      browser.on<{ sessionId: string; targetInfo: { type: string } }>(
        "Target.attachedToTarget",
        ({ sessionId, targetInfo }) => targetInfo.type === "page" && resolve(sessionId),
      );
    });
    await Promise.all([
      answerRequests(browser, {
        handlerOf: () => options.answerAddresses,
        mayLoad: async (url, { isDocument }) => !isDocument || url === home,
      }),
      browser.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
      }),
    ]);
    const page = running.protocol.session(await whileItRuns(attached));
    page.on("Inspector.targetCrashed", () => void close());
    await Promise.all(["Page", "Runtime", "Inspector"].map((part) => page.send(`${part}.enable`)));
    return page;
  }

  const page = await attach().catch(async (error) => {
    await close();
    throw error;
  });

  return {
    async load(address) {
      home = toLoadable(address);
      const loaded = new Promise((resolve) => page.on("Page.loadEventFired", resolve));
      const { errorText } = await page.send<{ errorText?: string }>("Page.navigate", { url: home });
      if (errorText) {
        await page.send("Runtime.evaluate", { expression: "0" }); // tells whether the page is gone
        throw new Error(`The page to print could not be loaded (${errorText}).`);
      }
      await whileItRuns(loaded);
    },

    async run(expression) {
      // Older browsers forget an answer that nothing else holds while the page is busy.
      const held = `globalThis.answer = ${expression}`;
      const { result, exceptionDetails } = await page.send<{
        result: { value?: unknown };
        exceptionDetails?: { text: string; exception?: Thrown };
      }>("Runtime.evaluate", { expression: held, awaitPromise: true, returnByValue: true });
      if (exceptionDetails) throw new Error(thrownMessage(exceptionDetails));
      return result.value;
    },

    async printToPdf(options) {
      const { pageSize, margins, ...others } = options;
      const { data } = await page.send<{ data: string }>("Page.printToPDF", {
        landscape: others.landscape,
        printBackground: others.printBackground,
        displayHeaderFooter: others.displayHeaderFooter,
        headerTemplate: others.headerTemplate,
        footerTemplate: others.footerTemplate,
        generateTaggedPDF: others.generateTaggedPDF,
        generateDocumentOutline: true,
        preferCSSPageSize: others.preferCSSPageSize ?? false,
        paperWidth: pageSize.width,
        paperHeight: pageSize.height,
        marginTop: margins.top,
        marginRight: margins.right,
        marginBottom: margins.bottom,
        marginLeft: margins.left,
      });
      return Buffer.from(data, "base64");
    },

    close,
  };
}

type Thrown = { value?: unknown; description?: string; preview?: { properties: Property[] } };
type Property = { name: string; value: string };

/** The message alone, without the name of the error and the places it came through. */
function thrownMessage({ text, exception }: { text: string; exception?: Thrown }) {
  const described = exception?.description?.replace(/\n\s+at [\s\S]*$/, "");
  return described?.replace(/^\w*Error: /, "") ?? String(exception?.value ?? text);
}
