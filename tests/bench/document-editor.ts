// The document editor with a document of some 300 pages, used with keys and mouse in the
// real window, beside the toolkit alone. Needs a display and an installed browser.

import { build } from "esbuild";
import type { Page } from "playwright-core";
import type { BlockNode, Mark, RichDocument } from "../../src/documents/model/rich-document";
import { documentOf, paragraph, text } from "../../src/documents/testing/documents";
import { longDocument } from "../../src/documents/testing/long-document";
import { openBareBrowser, scratchFolder } from "../../src/testing/open-application";
import type { showBareToolkit } from "./lib/bare-toolkit";
import { median, printFigure } from "./lib/figures";
import { needWindow } from "./lib/needs";
import { amount } from "../lib/trial";
import { openDocument as openDocumentAlone } from "./lib/open-document";
import { endBenchmark, sharedInTrial } from "./lib/shared-window";
import { drawnAfter, nineteenOfTwenty, typeKeys } from "./lib/typing";

declare const window: Window & { showBareToolkit: typeof showBareToolkit };

needWindow();
const openDocument = sharedInTrial(openDocumentAlone);

const places = { start: 0, middle: 0.5, end: 1 };
/** In milliseconds. How long a key waits for the next one is chance. */
const frame = 1_000 / 60;

const long = longDocument({ paragraphs: amount(3_900, 50) });
const bare = await bareToolkit(long);
await longDocumentInEditor();
await shortDocumentInEditor();
await replaceAndAccept();
await endBenchmark();

async function longDocumentInEditor() {
  // In turns, so that a machine that changes its pace slows both alike.
  const [openings, alone]: [number[], number[]] = [[], []];
  for (let i = 0; i < amount(9); i += 1)
    for (const [times, open] of [
      [openings, () => openDocument(long)] as const,
      [alone, bare.open] as const,
    ]) {
      const { opening, end } = await open();
      times.push(opening);
      await end();
    }
  printFigure("opening until one can type, beside the toolkit without a file", {
    time: median(openings),
    comparison: median(alone),
    mark: 1.7,
  });
  const { page, end } = await openDocument(long);
  await showReviewPanel(page);
  for (const [place, share] of Object.entries(places)) {
    const times = await typeAt(page, share);
    const alone = bare.typing.get(share)!;
    printFigure(`typing at the ${place}, half of the keys`, {
      time: median(times),
      comparison: Math.min(40, median(alone) + frame),
      mark: 1,
    });
    printFigure(`typing at the ${place}, 19 of 20 keys`, {
      time: nineteenOfTwenty(times),
      comparison: 80,
      mark: 1,
    });
  }
  printFigure("the slowest of the first keys after a pause, while the draft leaves", {
    time: Math.max(...(await typeAfterPauses(page))),
    comparison: 150,
    mark: 1,
  });
  await end();
}

/** Ten pages. */
async function shortDocumentInEditor() {
  const { page, end } = await openDocument({
    ...documentOf(...long.doc.content!.slice(0, 400)),
    review: { ...long.review, comments: long.review!.comments!.slice(0, 20) },
  });
  await showReviewPanel(page);
  const time = median(await typeAt(page, places.middle));
  printFigure("typing in ten pages, half of the keys", { time, comparison: 16, mark: 1 });
  await end();
}

/** Each match becomes one change. */
async function replaceAndAccept() {
  const sentence = "The quick brown fox jumps over the lazy dog. ".repeat(5);
  const { page, end } = await openDocument(
    documentOf(...Array.from({ length: 1_000 }, () => paragraph(sentence))),
  );
  await page.getByRole("button", { name: "Review", exact: true }).click();
  await page.getByRole("checkbox", { name: "Track text changes" }).click();
  printFigure("“Replace all” with 5,000 matches, tracked", {
    time: await replaceAll(page, "fox", "cat"),
    comparison: 1_000,
    mark: 1,
  });
  const acceptAll = page.getByRole("button", { name: "Accept all changes" });
  printFigure("“Accept all” with 5,000 changes", {
    time: await drawnAfter(page, () => acceptAll.click()),
    comparison: 1_000,
    mark: 1,
  });
  await end();
}

async function replaceAll(page: Page, found: string, replacement: string): Promise<number> {
  await page.getByRole("button", { name: "Review", exact: true }).click();
  await page.getByRole("button", { name: "Find / replace" }).click();
  await page.getByLabel("Find", { exact: true }).fill(found);
  await page.getByLabel("Replace with").fill(replacement);
  const button = page.getByRole("button", { name: "Replace all" });
  const time = await drawnAfter(page, () => button.click());
  await page.getByRole("button", { name: "Close" }).last().click();
  return time;
}

// ── The window ───────────────────────────────────────────────────────────────

async function showReviewPanel(page: Page) {
  await page.getByRole("button", { name: "Review", exact: true }).click();
  await page.getByRole("button", { name: "Comments and changes" }).click();
}

/** In a paragraph that a click has put the cursor in. */
async function typeAt(page: Page, share: number): Promise<number[]> {
  const paragraphs = page.locator(".document-content > p");
  const chosen = paragraphs.nth(Math.floor(((await paragraphs.count()) - 20) * share) + 10);
  await chosen.scrollIntoViewIfNeeded();
  await page.waitForTimeout(amount(1_000, 0));
  await chosen.click({ position: { x: 40, y: 10 } });
  await typeKeys(page, 5); // the first ones warm up
  return typeKeys(page, 40);
}

/** The draft leaves some half a second after the last key. */
async function typeAfterPauses(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (let pause = 400; pause <= amount(800, 400); pause += 50) {
    await typeKeys(page, 1, pause);
    times.push(...(await typeKeys(page, 6, 20)));
  }
  return times;
}

// ── The toolkit alone ────────────────────────────────────────────────────────

async function bareToolkit({ doc }: RichDocument) {
  const { outputFiles } = await build({
    entryPoints: ["tests/bench/lib/bare-toolkit.ts"],
    bundle: true,
    write: false,
    define: { "process.env.NODE_ENV": '"production"' },
  });
  const content = { ...doc, content: doc.content!.flatMap(withoutExtras) };
  const open = sharedInTrial(async () => {
    const opened = await openBareBrowser(scratchFolder());
    const { page } = opened;
    await page.addScriptTag({ content: outputFiles[0]!.text });
    const opening = await page.evaluate((doc) => window.showBareToolkit(doc), content);
    return { ...opened, opening };
  });
  const { page, end } = await open();
  const typing = new Map<number, number[]>();
  for (const share of Object.values(places)) typing.set(share, await typeAt(page, share));
  await end();
  return { open, typing };
}

function withoutExtras(block: BlockNode): BlockNode[] {
  if (block.type !== "paragraph" && block.type !== "heading") return [];
  const isPlain = ({ type }: Mark) => type === "bold";
  const content = (block.content ?? []).map((node) =>
    node.type === "text" ? text(node.text, ...(node.marks ?? []).filter(isPlain)) : text("*"),
  );
  return [{ ...block, content }];
}
