// Long reports in the real window and on paper. Every paragraph, heading and row stands on the
// same page in both, and the printed contents name that page, too. A number after `--` repeats
// one of them, two print those from the first to the last.

import { spawnSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import type {
  BlockNode,
  InlineNode,
  ParagraphAttributes,
  RichDocument,
} from "../../src/documents/model/rich-document";
import { documentOf, item, row } from "../../src/documents/testing/documents";
import { smallPng } from "../../src/documents/testing/pictures";
import { writeRichDocument } from "../../src/documents/word/write-document";
import { createPrintDocument } from "../../src/print/page/create-print-document";
import { printPdf, readPages } from "../../src/print/testing/printed-pages";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, program, scratchFolder } from "../../src/testing/open-application";
import { randomFrom } from "./lib/random";
import { amount } from "../lib/trial";

const count = amount(30);
const words = "Some words that run over more than one line of the page. ";

const shortCell = (text: string, type: "tableCell" | "tableHeader" = "tableCell") => ({
  type,
  content: [{ type: "paragraph" as const, content: [{ type: "text" as const, text }] }],
});

/** Each report has a few things that make its pages hard, and contents anywhere in it. */
function randomReport(seed: number): RichDocument {
  const random = randomFrom(seed);
  const [notes, kept, tables, pictures, lists, breaks, headed] = Array.from({ length: 7 }, () =>
    random.oneIn(2),
  );
  const changing = randomFrom(-seed); // leaves the numbers of the others as they were
  const [changes, endnotes] = [changing.oneIn(3), changing.oneIn(3)];
  const columns = random.oneIn(3) ? 2 + random.below(2) : 1;
  let marks = 0;
  const several = <Item>(least: number, most: number, make: () => Item) =>
    Array.from({ length: least + random.below(most - least + 1) }, make);

  /** Begins with a mark of its own. */
  function marked(text = words.repeat(random.below(14)), ...more: InlineNode[]): InlineNode[] {
    marks += 1;
    return [{ type: "text", text: `§${marks} ${text}` }, ...changed(), ...more];
  }

  /** Which the window and the paper show, or pass over. */
  function changed(): InlineNode[] {
    const notes: InlineNode[] =
      endnotes && changing.oneIn(6) ? [{ type: "endnote", attrs: { text: words } }] : [];
    if (!changes || !changing.oneIn(3)) return notes;
    const type = changing.oneIn(2) ? "insertion" : "deletion";
    const attrs = { id: marks, author: "Ada", date: "2027-01-02T09:00:00Z" };
    const text = words.repeat(1 + changing.below(6));
    return [{ type: "text", text, marks: [{ type, attrs }] }, ...notes];
  }

  function paragraph(): BlockNode {
    const attrs: ParagraphAttributes = {
      ...(kept && random.oneIn(5) && { keepLines: true }),
      ...(kept && random.oneIn(5) && { keepNext: true }),
      ...(breaks && random.oneIn(30) && { pageBreakBefore: true }),
      ...(random.oneIn(12) && { spaceBefore: random.below(40) }),
    };
    const text = `A note. ${words.repeat(random.below(random.oneIn(6) ? 14 : 3))}`;
    const note: InlineNode[] =
      notes && random.oneIn(5) ? [{ type: "footnote", attrs: { text } }] : [];
    return { type: "paragraph", attrs, content: marked(undefined, ...note) };
  }

  /**
   * Now and then with a row that is longer than a page. On paper, each of its cells ends by
   * itself: only one is long, as the window shows one end for all.
   */
  function table(): BlockNode {
    const cell = (most: number) => ({
      type: "tableCell" as const,
      content: several(1, most, () => ({ type: "paragraph" as const, content: marked() })),
    });
    return {
      type: "table",
      attrs: { wordTableGrid: [3_000, 6_000] },
      content: [
        ...(headed
          ? [row(shortCell("Name", "tableHeader"), shortCell("Words", "tableHeader"))]
          : []),
        ...several(1, 12, () =>
          random.oneIn(9) ? row(shortCell("Years"), cell(30)) : row(cell(1), cell(1)),
        ),
      ],
    };
  }

  function block(): BlockNode {
    const kind = random.below(12);
    if (tables && kind === 0) return table();
    if (lists && kind === 1)
      return { type: "bulletList", content: several(1, 9, () => item(paragraph())) };
    if (breaks && kind === 2) return { type: "pageBreak" };
    if (pictures && kind < 5)
      return {
        type: "image",
        attrs: { src: smallPng, width: 50 + random.below(600), height: 50 + random.below(900) },
      };
    return paragraph();
  }

  const headings = 1 + random.below(9); // in a chapter; the contents become as long
  const chapters = several(3, 9, (): BlockNode[] => [
    { type: "heading", attrs: { level: 1 }, content: marked("A chapter") },
    ...several(1, headings, (): BlockNode[] => [
      { type: "heading", attrs: { level: 2 + random.below(2) }, content: marked("A section") },
      ...several(1, 5, block),
    ]).flat(),
  ]);
  if (!random.oneIn(4))
    chapters.splice(random.below(chapters.length + 1), 0, [
      { type: "tableOfContents", attrs: { levels: 1 + random.below(3) } },
    ]);
  return {
    ...documentOf(...several(0, 9, paragraph), ...chapters.flat()),
    layout: { pageNumbers: true, paper: random.oneIn(2) ? "A4" : "Letter", columns },
    review: { display: (["markup", "final", "original"] as const)[changing.below(3)] },
  };
}

type Pages = {
  count: number;
  places: string[]; // each mark with its page, those in the contents too
};

async function onPaper(report: RichDocument): Promise<Pages & { contents: string[] }> {
  const { pdf } = await printPdf(createPrintDocument(report));
  const pages = await readPages(pdf);
  const find = (pattern: RegExp, place: (found: string[], page: number) => string) =>
    pages.flatMap(({ text }, i) => [...text.matchAll(pattern)].map((found) => place(found, i + 1)));
  return {
    count: pages.length,
    places: find(/§(\d+)/g, ([, mark], page) => `${mark} on ${page}`),
    contents: find(
      /§(\d+) A (?:chapter|section) (\d+)$/gm,
      ([, mark, page]) => `${mark} on ${page}`,
    ),
  };
}

/** By the numbers at the ends of its pages, once the paper has told them and all have come to rest. */
async function inWindow(page: Page): Promise<Pages> {
  const told = page.locator(`.page-folios[aria-busy="false"] > *`).filter({ visible: true });
  await told.first().waitFor({ timeout: 0 });
  let before = "";
  for (;;) {
    const now = JSON.stringify(await page.evaluate(readPlaces));
    if (now === before) return JSON.parse(now) as Pages;
    before = now;
    await page.waitForTimeout(700);
  }
}

function readPlaces(): Pages {
  const text = document.querySelector(".editor-panel:not([hidden]) .document-content")!;
  const sheet = text.closest<HTMLElement>(".document-page")!;
  const { top, left } = sheet.getBoundingClientRect();
  const inColumns = text.closest(".in-columns") ?? text;
  const area = inColumns.getBoundingClientRect();
  const look = getComputedStyle(inColumns);
  const columns = Number(look.columnCount) || 1;
  const rowHeight =
    Number.parseFloat(look.getPropertyValue("column-height")) + Number.parseFloat(look.rowGap);

  /** In the order of reading: columns stand in rows below one another. */
  function orderOf(x: number, y: number): number[] {
    const row = columns > 1 ? Math.floor((y + 5 - (area.top - top)) / rowHeight) : 0;
    const column = Math.min(
      columns - 1,
      Math.floor(((x + left - area.left) / area.width) * columns),
    );
    return [row, column, y];
  }
  function isBefore(one: number[], other: number[]): boolean {
    const differing = one.findIndex((value, i) => value !== other[i]);
    return differing >= 0 && one[differing]! < other[differing]!;
  }

  // Each stands beside the last line of its page, or below it.
  const ends = [...sheet.querySelectorAll<HTMLElement>(".page-folios > *")].map(
    ({ offsetTop, offsetLeft, style }) =>
      orderOf(style.left ? offsetLeft - 5 : area.right - left, offsetTop + 9),
  );
  const places = [...text.querySelectorAll("p, h1, h2, h3")].flatMap((block) => {
    const mark = /^§(\d+)/.exec(block.textContent)?.[1];
    const first = block.getClientRects()[0]!;
    const place = orderOf(first.left - left, first.top - top);
    return mark ? `${mark} on ${ends.filter((end) => isBefore(end, place)).length + 1}` : [];
  });
  return { count: ends.length, places };
}

const [from = 1, to = from] = process.argv.slice(2).map(Number);
const last = process.argv[2] ? to : count;
const display = await provideDisplay();
const profile = scratchFolder();
const { page, end } = await openApplication(profile);
let faults = 0;
for (let seed = from; seed <= last; seed += 1) {
  const report = randomReport(seed);
  const file = path.join(profile, `report ${seed}.docx`);
  writeFileSync(file, await writeRichDocument(report));
  spawnSync(process.execPath, [program, `--tamwick-profile=${profile}`, "--tamwick-open", file]);
  await page
    .getByRole("button", { name: path.basename(file) })
    .first()
    .waitFor();
  // Files open with all their changes in sight.
  await page.getByRole("button", { name: "Review", exact: true }).click();
  const tracking = page.getByRole("region", { name: "Tracking" });
  await tracking.getByLabel("Review display").selectOption(report.review!.display!);
  const [shown, printed] = await Promise.all([inWindow(page), onPaper(report)]);

  const differing = shown.places.filter((place) => !printed.places.includes(place));
  const wrong = printed.contents.filter((place) => !shown.places.includes(place));
  if (shown.count === printed.count && differing.length + wrong.length === 0) continue;
  faults += 1;
  console.log(
    `report ${seed}: ${shown.count} pages in the window, ${printed.count} on paper;`,
    `${differing.length} places differ, first ${differing[0]};`,
    `${wrong.length} of ${printed.contents.length} numbers in the contents, first ${wrong[0]}`,
  );
}
console.log(`${last - from + 1} reports in the window and on paper, ${faults} with a fault`);
await end();
display.end();
process.exit(faults > 0 ? 1 : 0);
