// Opens a document in the application's window as people do: they have chosen the file as soon
// as the system's dialog stands.

import { chmodSync, mkdirSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { RichDocument } from "../../../src/documents/model/rich-document";
import { writeRichDocument } from "../../../src/documents/word/write-document";
import { openApplication, scratchFolder } from "../../../src/testing/open-application";
import { amount } from "../../lib/trial";

/** `opening` is in milliseconds, from the choice until the text is drawn. */
export async function openDocument(model: RichDocument) {
  const profile = scratchFolder();
  const file = path.join(profile, "document.docx");
  writeFileSync(file, await writeRichDocument(model));
  const dialogs = path.join(profile, "tools", "zenity");
  mkdirSync(path.dirname(dialogs), { recursive: true });
  writeFileSync(
    dialogs,
    `#!/bin/sh\n[ "$1" = --version ] || { touch "${profile}/chosen"; echo "${file}"; }\n`,
  );
  chmodSync(dialogs, 0o755);
  const opened = await openApplication(profile);
  const { page } = opened;
  await page.waitForTimeout(amount(3_000, 0)); // the start itself is over then

  const shown = page.evaluate(untilShown);
  await page.getByRole("button", { name: "Open", exact: true }).click();
  const shownAt = await shown;
  return { ...opened, opening: shownAt - statSync(path.join(profile, "chosen")).mtimeMs };
}

/** Runs in the page. The time of day in milliseconds when the text has been drawn. */
async function untilShown(): Promise<number> {
  do await new Promise((frame) => requestAnimationFrame(frame));
  while (!document.querySelector(".document-content p"));
  await scheduler.postTask(() => {}, { priority: "user-blocking" });
  return performance.timeOrigin + performance.now();
}
