// The longest time without a frame that commands leave the window in, in documents of 20,000
// nodes and in large workbooks. Needs a display and an installed browser.

import { writeFileSync } from "node:fs";
import path from "node:path";
import { cell, documentOf, paragraph, row, text } from "../../src/documents/testing/documents";
import { longDocument } from "../../src/documents/testing/long-document";
import { connectedPage, openApplication, scratchFolder } from "../../src/testing/open-application";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { printFigure } from "./lib/figures";
import { longBalance, workbookWithFormulas } from "./lib/large-workbook";
import { needWindow } from "./lib/needs";
import { amount, isTrial } from "../lib/trial";
import { openDocument as openDocumentAlone } from "./lib/open-document";
import { endBenchmark, sharedInTrial } from "./lib/shared-window";

needWindow();

const quiet = amount(1_000, 50); // ms
const sentence = "The quick brown fox jumps over the lazy dog.";
const paragraphs = documentOf(
  ...Array.from({ length: amount(5_000) }, () => paragraph(text(sentence))),
);
const cells = Array.from({ length: 5 }, () => cell("cell"));
const table = documentOf({
  type: "table",
  content: Array.from({ length: amount(700) }, () => row(...cells)),
});
const line = `<p style="margin: 0 0 8pt"><span style="font: 11pt Arial">${sentence}</span></p>`;
const long = longDocument({ paragraphs: amount(3_900, 5) });
const untracked = { ...long, review: { ...long.review!, enabled: false } };

const openDocument = sharedInTrial(openDocumentAlone);
const openWorkbook = sharedInTrial(openWorkbookAlone);
if (isTrial) {
  // One document for all parts, with what each of them needs.
  const content = [paragraphs, untracked, table].flatMap(({ doc }) => doc.content!);
  await openDocument({ ...untracked, doc: { type: "doc", content } });
}

let { page, end } = await openDocument(paragraphs);
await selectAll();
await pause("“Heading 1” for 5,000 paragraphs", choose("Paragraph style", "Heading 1"));
await pause("its undo", press("Control+z"));
await pause("bullets for them", click("Bullets"));
await pause("no bullets again", click("Bullets"));
await pause("numbers for them", click("Numbering"));
await pause("no formatting", click("Clear formatting"));
await pause("its undo", press("Control+z"));
await pause("the undo of the numbers", press("Control+z"));
await click("Layout")();
await pause("two columns", await columns(2));
await pause("one column", await columns(1));
await click("Home")(); // where the next part begins, if it shares the window
await end();

({ page, end } = await openDocument(untracked));
await selectAll();
await pause("another font for 20,000 nodes", choose("Document font", "Georgia"));
await pause("its undo", press("Control+z"));
await pause("copying them", press("Control+c"));
await pause("deleting them", press("Delete"));
await pause("its undo", press("Control+z"));
await click("Review")();
await pause("accepting all changes", click("Accept all changes"));
await click("Find / replace")();
await page.getByLabel("Find", { exact: true }).fill("e");
await page.getByLabel("Replace with").fill("é");
await pause("replacing a letter everywhere", click("Replace all"));
await page.keyboard.press("Escape");
await pause("a new document", press("Control+n"));
await pause("pasting 20,000 nodes", press("Control+v"));
await pause("the other tab", () => page.locator(".file-tab button").first().click());
await click("Home")();
await end();

({ page, end } = await openDocument(table));
await page.click("td:visible >> nth=0");
await page.click("td:visible >> nth=-1", { modifiers: ["Shift"] });
await pause("bullets for 3,500 cells", click("Bullets"));
await pause("numbers for them", click("Numbering"));
await pause("no numbers again", click("Numbering"));
await selectAll();
await pause(
  "pasting 4,900 paragraphs of a web page over them",
  pasteHtml(line.repeat(amount(4_900))),
);
await end();

({ page, end } = await openWorkbook(workbookWithFormulas()));
await selectCells("A1:J1800");
await pause("bold for 18,000 cells", click("Bold"));
await pause("its undo", press("Control+z"));
await pause("copying them", press("Control+c"));
await pause("deleting them", press("Delete"));
await pause("its undo", press("Control+z"));
await pause("cutting them", press("Control+x"));
await selectCells("C3");
await pause("moving them", press("Control+v"));
await pause("its undo", press("Control+z"));
await click("Home")();
await selectCells("A1:I1800"); // formulas are not sorted
await click("Data")();
await pause("sorting by a column", click("Sort A–Z"));
await pause("its undo", press("Control+z"));
await page.locator('[data-cell="B2"]').click();
await click("Insert")();
await pause("a new row", click("Insert rows above"));
await pause("its undo", press("Control+z"));
await click("Home")();
await end();

const balance = await openWorkbook(longBalance());
({ page, end } = balance);
await selectCells("F1");
await click("Formulas")();
await click("Insert function")();
const formula = page.getByRole("dialog").getByLabel("Formula", { exact: true });
await formula.evaluate((field: HTMLInputElement) => Object.assign(window, { field }));
await unwatchedPause("trying out a formula behind 60,000 others", balance.profile, () => {
  const { field } = window as unknown as { field: HTMLInputElement };
  field.select();
  field.setRangeText("=Sheet4!D5000");
  field.dispatchEvent(new Event("input", { bubbles: true }));
});
await page.getByText(`Result in F1: ${amount(821226450, 0)}`).waitFor();
await end();
await endBenchmark();

function press(keys: string) {
  return () => page.keyboard.press(keys);
}

function click(name: string) {
  return () =>
    page.getByRole("button", { name, exact: true }).filter({ visible: true }).first().click();
}

function choose(list: string, label: string) {
  return () => page.getByLabel(list, { exact: true }).selectOption({ label });
}

async function selectAll() {
  await page.locator(".document-content:visible").click();
  await page.keyboard.press("Control+a");
}

function pasteHtml(html: string) {
  return () =>
    page.locator(".document-content:visible").evaluate((content, html) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/html", html);
      content.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
    }, html);
}

async function selectCells(range: string) {
  await page.getByLabel("Range").fill(range);
  await page.keyboard.press("Enter");
}

async function openWorkbookAlone(model: WorkbookModel) {
  const profile = scratchFolder();
  const file = path.join(profile, "workbook.xlsx");
  writeFileSync(file, await writeWorkbook(model));
  const opened = await openApplication(profile, "--tamwick-open", file);
  await opened.page.getByText("Saved on this computer").waitFor();
  return { ...opened, profile };
}

/** What is left to do is one click. */
async function columns(count: number) {
  await click("Page setup")();
  await page.getByLabel("Columns", { exact: true }).selectOption(String(count));
  return click("Apply page setup");
}

async function pause(command: string, run: () => Promise<unknown>) {
  const longest = page.evaluate(longestPause, quiet);
  await run();
  printPause(command, await longest);
}

/**
 * `run` runs in the page when nobody is connected: for those who are, the browser notes the whole
 * call stack with each signal that a long chain of formulas throws, which takes longer than the
 * chain itself.
 */
async function unwatchedPause(command: string, profile: string, run: () => void) {
  await page.evaluate(`setTimeout(async () => {
    const longest = (${longestPause})(${quiet});
    (${run})();
    document.documentElement.dataset.longest = await longest;
  }, 1_000)`);
  await page.context().browser()!.close();
  await new Promise((resolve) => setTimeout(resolve, amount(12_000, 3_000)));
  page = await connectedPage(profile);
  const longest = page.locator("html[data-longest]");
  printPause(command, Number(await longest.getAttribute("data-longest")));
}

function printPause(command: string, time: number) {
  printFigure(`the longest pause of ${command}`, { time, comparison: 1_000, mark: 1 });
}

/** Runs in the page, until it has been quiet for so long, and for ten seconds at the most. */
async function longestPause(quiet: number): Promise<number> {
  let longest = 0;
  const start = performance.now();
  let last = start;
  for (let noticed = last; last - noticed < quiet && last - start < 10_000;) {
    const now = await new Promise<number>((frame) => requestAnimationFrame(frame));
    if (now - last > 100) noticed = now;
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}
