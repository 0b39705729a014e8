// Macros of Office files in the real window, from the file to the saved file.

import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import { macroProjectBytes } from "../../../core/office/macros/macro-project";
import { partText } from "../../../core/office/testing/package-of";
import { readOfficeArchive } from "../../../core/office/zip/read-archive";
import { provideDisplay, type Display } from "../../../shell/testing/display";
import { openApplication } from "../../../testing/open-application";
import { makeMacroFile, makeVbaProject } from "../../../vba/testing/macro-project";

let display: Display;
beforeAll(async () => {
  display = await provideDisplay();
});
afterAll(() => display.end());

const letters =
  'ActiveDocument.Content.InsertBefore "Dear Ada, "\nActiveDocument.Content.Font.Bold = True';
const sums = 'Range("B1:B2").Value = 21\nRange("B3").FormulaR1C1 = "=SUM(R[-2]C:R[-1]C)"';

test.each([
  ["docm", letters, ".document-content", "Dear Ada, Hello", "word/document.xml", "Dear Ada, "],
  ["xlsm", sums, '[role="grid"]', "42", "xl/worksheets/sheet1.xml", "SUM(B1:B2)"],
] as const)(
  "a macro of a %s file changes it, until Undo or for good",
  async (extension, statements, place, shown, part, stored) => {
    const profile = path.join(scratchFolder(), "profile");
    const file = path.join(profile, "Tamwick", `file.${extension}`);
    mkdirSync(path.dirname(file), { recursive: true });
    const module = { name: "Main", source: `Sub Go()\r\n${statements}\r\nEnd Sub\r\n` };
    const original = makeMacroFile(extension, makeVbaProject([module]));
    writeFileSync(file, original);
    const application = await openApplication(profile);
    onTestFinished(application.end);
    const { page } = application;
    const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
    const content = page.locator(place);

    await press("Files");
    await page.getByText(`file.${extension}`).click();
    await press("Developer");
    await press("Macros");
    await page.getByText("1 runnable macro found.").waitFor();
    await press("Run");
    await page.getByText("Macro completed. Use Undo").waitFor();
    await page.keyboard.press("Escape");
    await expect.poll(() => content.innerText()).toContain(shown);
    await page.keyboard.press("Control+z");
    await expect.poll(() => content.innerText()).not.toContain(shown);

    // The list of macros has the keyboard, and Enter runs the chosen one.
    await press("Macros");
    await page.getByText("1 runnable macro found.").waitFor();
    await page.keyboard.press("Enter");
    await page.getByText("Macro completed. Use Undo").waitFor();
    await page.keyboard.press("Escape");
    await page.keyboard.press("Control+s");
    const savedPart = () =>
      partText(readOfficeArchive(readFileSync(file), { allowMacros: true }), part);
    await expect.poll(savedPart).toContain(stored);
    const project = macroProjectBytes(readFileSync(file), extension);
    expect(project).toEqual(macroProjectBytes(original, extension));
  },
);
