// Typing, opening, replacing and accepting in the document editor, done with keys and
// mouse in the real window, beside the bare toolkit. Needs a display and an installed
// browser.

import { spawnSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import path from "node:path";
import { build } from "esbuild";
import type { Page } from "playwright-core";
import type { BlockNode, Mark, RichDocument } from "../../src/documents/model/rich-document";
import { documentOf, paragraph, text } from "../../src/documents/testing/documents";
import { longDocument } from "../../src/documents/testing/long-document";
import { writeRichDocument } from "../../src/documents/word/write-document";
import {
  browser,
  openApplication,
  openBareBrowser,
  scratchFolder,
} from "../../src/testing/open-application";
import { median, nineteenOfTwenty, typeKeys } from "./lib/typing";
import type { showBareToolkit } from "./lib/bare-toolkit";

declare const window: Window & { showBareToolkit: typeof showBareToolkit };

if (!browser || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) {
  console.error("This needs a display and Chromium, Chrome or Edge.");
  process.exit(1);
}
spawnSync(process.execPath, ["scripts/build.js"], { stdio: "inherit" });

const places = ["start", "middle", "end"] as const;
type Place = (typeof places)[number];

const bare = await bareToolkit(longDocument());
const long = await openDocument(longDocument());
await showReviewPanel(long.page);
for (const place of places) {
  const times = await typeAt(long.page, place);
  report(`typing at the ${place}`, times, bare.typing[place]);
}
const atPause = await typeAroundPause(long.page);
console.log(`first keys after a pause: longest ${Math.max(...atPause).toFixed(1)} ms (mark 150)`);
await long.end();
process.exit();

function report(scenario: string, times: number[], compared: number[]) {
  const figures = [times, compared].map(
    (list) => `${median(list).toFixed(1)} ms (19 of 20 under ${nineteenOfTwenty(list).toFixed(1)})`,
  );
  console.log(`${scenario}: ${figures.join(", bare toolkit ")}`);
}

async function openDocument(model: RichDocument) {
  const profile = scratchFolder();
  const file = path.join(profile, "document.docx");
  writeFileSync(file, await writeRichDocument(model));
  const opened = await openApplication(profile, "--tamwick-open", file);
  await opened.page.waitForSelector(".document-content", { timeout: 60_000 });
  return opened;
}

async function showReviewPanel(page: Page) {
  await page.getByRole("button", { name: "Review", exact: true }).click();
  await page.getByRole("button", { name: "Comments and changes" }).click();
}

/** The cursor goes to a paragraph of plain text by a click. */
async function typeAt(page: Page, place: Place): Promise<number[]> {
  const share = places.indexOf(place) / 2;
  await page.evaluate((share) => {
    const paragraphs = document.querySelectorAll(".document-content > p");
    paragraphs[Math.floor((paragraphs.length - 20) * share) + 10]!.scrollIntoView({
      block: "center",
    });
  }, share);
  await page.waitForTimeout(1_000);
  const { x, y } = await page.evaluate((share) => {
    const paragraphs = document.querySelectorAll(".document-content > p");
    const box =
      paragraphs[Math.floor((paragraphs.length - 20) * share) + 10]!.getBoundingClientRect();
    return { x: box.x + 40, y: box.y + 10 };
  }, share);
  await page.mouse.click(x, y);
  await typeKeys(page, 5); // the first ones warm up
  return typeKeys(page, 40);
}

/** The draft leaves some half a second after the last key. */
async function typeAroundPause(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (let pause = 400; pause <= 800; pause += 100) {
    await typeKeys(page, 1);
    await page.waitForTimeout(pause);
    times.push(...(await typeKeys(page, 6, 20)));
  }
  return times;
}

async function bareToolkit(model: RichDocument) {
  const { outputFiles } = await build({
    entryPoints: ["tests/bench/lib/bare-toolkit.ts"],
    bundle: true,
    write: false,
    define: { "process.env.NODE_ENV": '"production"' },
  });
  const { page, end } = await openBareBrowser(scratchFolder());
  await page.addScriptTag({ content: outputFiles[0]!.text });
  const content = { type: "doc", content: model.doc.content!.flatMap(withoutExtras) };
  const opening = await page.evaluate((content) => window.showBareToolkit(content), content);
  const typing = {} as Record<Place, number[]>;
  for (const place of places) typing[place] = await typeAt(page, place);
  await end();
  return { opening, typing };
}

function withoutExtras(block: BlockNode): BlockNode[] {
  if (block.type !== "paragraph" && block.type !== "heading") return [];
  const isPlain = ({ type }: Mark) => type === "bold";
  const content = (block.content ?? []).map((node) =>
    node.type === "text" ? text(node.text, ...(node.marks ?? []).filter(isPlain)) : text("*"),
  );
  return [{ ...block, content }];
}
