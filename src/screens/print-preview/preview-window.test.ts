// The preview in the real window, with programs in place of dialogs and printer.

import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { documentOf, paragraph } from "../../documents/testing/documents";
import { writeRichDocument } from "../../documents/word/write-document";
import { provideDisplay } from "../../shell/testing/display";
import { openApplication, untilItWorks } from "../../testing/open-application";

test("a preview zooms, exports, prints and closes", async () => {
  const display = await provideDisplay();
  onTestFinished(display.end);
  const profile = path.join(scratchFolder(), "profile");
  const at = (name: string) => path.join(profile, name);
  mkdirSync(at("tools"), { recursive: true });
  const standIn = (name: string, script: string) => {
    writeFileSync(at(`tools/${name}`), `#!/bin/sh\n${script}\n`);
    chmodSync(at(`tools/${name}`), 0o755);
  };
  standIn("lpstat", "echo Hall");
  standIn("lp", `cat > "${at("printed")}"`);
  standIn("zenity", `case "$*" in *--list*) echo Hall;; *) echo "${at("letter.pdf")}";; esac`);
  writeFileSync(at("letter.docx"), await writeRichDocument(documentOf(paragraph("Dear Ada,"))));

  const application = await openApplication(profile, "--tamwick-open", at("letter.docx"));
  onTestFinished(application.end);
  const { page } = application;
  await page.getByRole("button", { name: "File", exact: true }).click();
  const opened = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "Print preview" }).click();
  const preview = await opened;
  await preview.getByText("Preparing the pages…").waitFor();
  const press = (name: string) => preview.getByRole("button", { name }).click();

  await press("Zoom in");
  await preview.getByText("110%").waitFor();
  await press("Export PDF…");
  await untilItWorks(async () => readFileSync(at("letter.pdf")));
  await press("Print…");
  await untilItWorks(async () => {
    if (!readFileSync(at("printed")).equals(readFileSync(at("letter.pdf")))) throw new Error();
  });
  const closed = preview.waitForEvent("close");
  await press("Close preview").catch(() => {}); // its window may be gone before the click has ended
  await closed;
});
