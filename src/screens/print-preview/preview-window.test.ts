// The preview in the real window, with a program in place of the dialogs for files.

import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Browser } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { documentOf, paragraph } from "../../documents/testing/documents";
import { writeRichDocument } from "../../documents/word/write-document";
import { provideDisplay } from "../../shell/testing/display";
import { X11Connection } from "../../shell/x11/x11-connection";
import { openApplication, untilItWorks } from "../../testing/open-application";

/** With a program in place of the dialogs, which writes down what they say. */
async function openPreview() {
  const display = await provideDisplay();
  onTestFinished(display.end);
  const profile = path.join(scratchFolder(), "profile");
  const at = (name: string) => path.join(profile, name);
  mkdirSync(at("tools"), { recursive: true });
  const standIn = (name: string, script: string) => {
    writeFileSync(at(`tools/${name}`), `#!/bin/sh\n${script}\n`);
    chmodSync(at(`tools/${name}`), 0o755);
  };
  standIn("zenity", `echo "$@" >> "${at("dialogs")}"; echo "${at("letter.pdf")}"`);
  const letter = documentOf(paragraph("Dear Ada,"));
  letter.layout = { paper: "A3", landscape: true };
  writeFileSync(at("letter.docx"), await writeRichDocument(letter));

  const application = await openApplication(profile, "--tamwick-open", at("letter.docx"));
  onTestFinished(application.end);
  const { page } = application;
  await page.getByRole("button", { name: "File", exact: true }).click();
  const opened = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "Print preview" }).click();
  const preview = await opened;
  await preview.getByTitle("Pages").waitFor();
  return { preview, at };
}

test("a preview zooms, exports, prints and closes", async () => {
  const { preview, at } = await openPreview();
  // Below a mouse that rests, a button shows its hint: one more window.
  const press = (name: string) => preview.getByRole("button", { name }).dispatchEvent("click");

  const pdf = await untilItWorks(() => preview.context().newCDPSession(preview.frames()[3]!));
  const pageWidth = async () => {
    const expression = "parseInt(document.querySelector('div').style.width || 0) / innerWidth";
    return (await pdf.send("Runtime.evaluate", { expression })).result.value as number;
  };
  await expect.poll(pageWidth).toBeGreaterThan(0);
  const whole = await pageWidth();
  expect(whole).toBeLessThanOrEqual(1);

  // The pages have the keyboard, to be turned, and pass shortcuts on.
  await expect.poll(() => preview.evaluate("document.activeElement.title")).toBe("Pages");
  await preview.keyboard.press("Control+=");
  await expect.poll(pageWidth).toBeCloseTo(whole * 1.25, 2);
  await press("Export PDF…");
  await untilItWorks(async () => readFileSync(at("letter.pdf")));

  const server = await X11Connection.open();
  onTestFinished(() => server.close());
  const windows = async () => (await server.visibleWindows()).length;
  const before = await windows();
  await press("Print…");
  await expect.poll(windows).toBe(before + 1);

  const closed = preview.waitForEvent("close");
  await press("Close preview").catch(() => {}); // its window may be gone before the click has ended
  await closed;
});

test("a preview whose PDF the browser gives up says so", async () => {
  const { preview, at } = await openPreview();
  const browser = preview.context().browser()!;
  await untilItWorks(() => preview.context().newCDPSession(preview.frames()[3]!)); // it is shown
  const pdf = await untilItWorks(() => pdfProcess(browser));
  // Only the connection: the driver can fail when a part of a page goes, even after the test.
  await browser.close();
  process.kill(pdf, "SIGKILL");
  await untilItWorks(() => expect(readFileSync(at("dialogs"), "utf8")).toContain("given up"));
});

/** Of the browser, in which it draws a PDF. */
async function pdfProcess(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  const isForPdf = ({ id }: { id: number }) =>
    readFileSync(`/proc/${id}/cmdline`, "utf8").includes("--pdf-renderer");
  const found = processInfo.find(isForPdf);
  if (!found) throw new Error("No PDF is shown yet.");
  return found.id;
}
