// What only a browser knows of a page: how high its lines are and where its pages begin.

import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { BlockNode, Mark, RichDocument } from "../../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  styled,
  text,
} from "../../../../documents/testing/documents";
import { smallPng } from "../../../../documents/testing/pictures";
import { applyDocumentLineMetrics } from "../../../../print/runtime/line-metrics";
import { sharedPrinter } from "../../../../print/testing/shared-printer";
import { screensInBrowser, type Screens } from "../../../testing/screens-in-browser";

const { printedPages } = sharedPrinter();

let screens: Screens;
let page: Page;

beforeAll(async () => void (screens = await screensInBrowser()));
// A page of its own, which has loaded no fonts yet.
beforeEach(async () => void (page = await screens.open({ width: 1380, height: 900 })));
afterEach(() => page?.close());
afterAll(() => screens?.close());

/** Outside the text, where looking for roles would take seconds. */
const button = (name: string) =>
  page
    .locator(":is(.sidebar, .window-header, .ribbon-tabs, .ribbon):visible")
    .getByRole("button", { name, exact: true });

async function open(model: RichDocument) {
  await page.evaluate(`tamwick.answer({ new() {
    const id = String(tamwick.files.size + 1);
    const view = { id, path: "", name: "Letter " + id + ".docx", model: ${JSON.stringify(model)},
      editable: true, reason: "", imported: false, dirty: false, extension: ".docx",
      macrosPreserved: false, macrosExecuted: false };
    tamwick.files.set(id, view);
    return view;
  } })`);
  await button("Documents").click();
  await button("New document").first().click();
  await surface().waitFor();
}

const surface = () => page.locator(".editor-panel:not([hidden]) .document-content");

const size = (fontSize: string): Mark => ({ type: "textStyle", attrs: { fontSize } });
const change = (type: "insertion" | "deletion"): Mark => ({
  type,
  attrs: { id: 1, author: "Ada", date: "2024-05-31T09:00:00Z" },
});
const words = "Some words that run over more than one line of the page. ".repeat(3);

/** Each rule, with what makes it hard. */
const ruled: BlockNode[] = [
  heading(1, "A heading"),
  paragraph(words),
  ...(["single", "oneAndHalf", "double", "atLeast", "exact", "multiple"] as const).flatMap(
    (lineRule) => [
      styled({ lineRule, lineHeight: 1.3, lineSpacing: 20 }, words),
      styled({ lineRule, lineHeight: 1.3, lineSpacing: 20 }, words, text("big", size("24pt"))),
      styled(
        { lineRule, lineHeight: 1.3, lineSpacing: 20, indentFirst: -18, indentLeft: 18 },
        text("big", size("24pt"), change("deletion")),
        text("small", size("8pt"), change("insertion")),
        words,
        text("2", { type: "superscript" }),
        { type: "footnote", attrs: { text: "note" } },
      ),
    ],
  ),
  { type: "bulletList", content: [item(paragraph(words, text("big", size("24pt"))))] },
  { type: "table", content: [row(cell("narrow"), cell("other"))] },
];

type Lines = { shown: number[][]; expected: number[][] };

/** The lines of the page, and those of a copy that is measured as a whole. */
function readLines(): Promise<Lines> {
  const read = (apply: typeof applyDocumentLineMetrics) => {
    const surface = document.querySelector(".editor-panel:not([hidden]) .document-content")!;
    const paragraphsOf = (root: Element) => [
      ...root.querySelectorAll<HTMLElement>("[data-tamwick-line-rule]"),
    ];
    const shown = paragraphsOf(surface).map(({ style }) =>
      ["height", "offset"].map((name) =>
        Number.parseFloat(style.getPropertyValue(`--tamwick-line-${name}`)),
      ),
    );

    const copy = surface.cloneNode(true) as HTMLElement;
    const place = document.createElement("div");
    place.className = surface.closest(".document-scroll")!.className;
    place.style.cssText = `position: absolute; width: ${surface.clientWidth}px; padding: 0`;
    const { fontFamily, fontSize } = getComputedStyle(surface);
    Object.assign(place.style, { fontFamily, fontSize });
    place.append(copy);
    document.body.append(place);
    for (const { classList } of paragraphsOf(copy)) classList.remove("tamwick-word-line-metrics");
    const { plans = [] } = apply({ root: copy, apply: false });
    const lines = new Map(plans.map(({ paragraph, line, top }) => [paragraph, [line, top]]));
    const expected = paragraphsOf(copy).map((paragraph) => lines.get(paragraph)!);
    place.remove();
    return { shown, expected };
  };
  return page.evaluate(`(${read})(${applyDocumentLineMetrics})`);
}

/** Lines are measured a moment after they changed. */
const eventually = (check: () => Promise<void>) => vi.waitFor(check, 30_000);

async function expectMeasuredLines() {
  await eventually(async () => {
    const { shown, expected } = await readLines();
    expect(shown.length).toBeGreaterThan(0);
    for (const [i, line] of shown.entries())
      for (const [j, length] of line.entries())
        expect(Math.abs(length - expected[i]![j]!), `paragraph ${i}`).toBeLessThan(0.05);
  });
}

test("what is typed before the first frame stands in its order", async () => {
  await open(documentOf(paragraph("Of a file that has loaded the editor.")));
  await page.evaluate(`frames = []; requestAnimationFrame = (frame) => frames.push(frame)`);
  await open(documentOf(paragraph()));
  await page.keyboard.type("Dear");
  expect(await surface().locator("p").allTextContents()).toEqual(["Dear"]);
});

test("lines are as word processors space them, at each zoom and in each review display", async () => {
  await open(documentOf(...ruled));
  await expectMeasuredLines();
  await button("Review").click();
  for (const display of ["final", "original"]) {
    await page.getByLabel("Review display").selectOption(display);
    await expectMeasuredLines();
  }
  await button("View").click();
  for (let i = 0; i < 8; i += 1) await button("Zoom in").click();
  await expectMeasuredLines();
});

type Line = { text: string; y: number }; // points

/** Words that stand at the same height, without the blanks between them. */
function linesOf(words: Line[]): Line[] {
  const lines: Line[] = [];
  for (const { text, y } of words) {
    const word = text.replace(/[\s•]/g, "");
    const line = lines.at(-1);
    if (line && Math.abs(line.y - y) < 4) line.text += word;
    else if (word) lines.push({ text: word, y });
  }
  return lines;
}

function readWords(): Line[] {
  const surface = document.querySelector(".editor-panel:not([hidden]) .document-content")!;
  const words: Line[] = [];
  const texts = document.createTreeWalker(surface, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    for (const { 0: text, index } of node.data.matchAll(/\S+/g)) {
      range.setStart(node, index);
      range.setEnd(node, index + text.length);
      words.push({ text, y: range.getClientRects()[0]!.bottom * 0.75 });
    }
  }
  return words;
}

test("paper has the same lines as the page, as far apart", async () => {
  const model = documentOf(
    heading(2, "A  heading\twith a tab"),
    paragraph(words, text("code", { type: "code" }), words),
    styled({ lineRule: "atLeast", lineSpacing: 20, indentLeft: 20 }, words),
    styled({ lineHeight: 2, spaceBefore: 9 }, "one\ttwo\tthree ", words),
    { type: "codeBlock", content: [text("code\n\tin lines")] },
    { type: "bulletList", content: [item(paragraph(words)), item(paragraph(words))] },
    { type: "blockquote", content: [paragraph(words)] },
    { type: "horizontalRule" },
    { type: "table", content: [row({ type: "tableHeader", content: [paragraph(words)] })] },
    paragraph("the end"),
  );
  const [sheet] = await printedPages(model);
  const printed = linesOf(sheet!.items.sort((a, b) => a.y - b.y || a.x - b.x));
  await open(model);
  await eventually(async () => {
    const shown = linesOf(await page.evaluate(readWords));
    expect(printed.map(({ text }) => text)).toEqual(shown.map(({ text }) => text));
    for (const [i, { text, y }] of shown.entries()) {
      const fromEnd = shown.at(-1)!.y - y;
      // One is the lower end of the letters, the other their baseline.
      expect(Math.abs(printed.at(-1)!.y - printed[i]!.y - fromEnd), text).toBeLessThan(2.5);
    }
  });
});

test("lines are measured again when their font arrives, also in a hidden tab", async () => {
  let release = () => {};
  const arrives = new Promise<void>((resolve) => (release = resolve));
  await page.route("**/LiberationMono-Regular.ttf", async (route) => {
    await arrives;
    return route.fallback();
  });
  await open({
    ...documentOf(styled({ lineHeight: 2 }, "late")),
    layout: { defaultFont: "Tamwick Liberation Mono" },
  });
  await expectMeasuredLines();
  const [[before]] = (await readLines()).shown;

  await open(documentOf(paragraph("another")));
  release();
  await page.evaluate(() => document.fonts.ready);
  await page.locator(".file-tabs button").filter({ hasText: "Letter" }).nth(-2).click();
  await expectMeasuredLines();
  expect((await readLines()).shown[0]![0]).not.toBeCloseTo(before!);
});

/** On which page each marked text stands, by the numbers in the window. */
const pagesOfMarks = () =>
  page.evaluate(() => {
    const surface = document.querySelector(".editor-panel:not([hidden]) .document-content")!;
    const sheet = surface.closest(".document-page")!;
    const { top } = sheet.getBoundingClientRect();
    // Each stands beside the last line of its page, or below it.
    const numbers = [...sheet.querySelectorAll<HTMLElement>(".page-folios > *")].map(
      ({ offsetTop }) => offsetTop + 9,
    );
    return [...surface.querySelectorAll("p, h1, h2, h3")].flatMap((block) => {
      const [, mark] = /^§(\d+)/.exec(block.textContent) ?? [];
      const place = block.getBoundingClientRect().top - top;
      return mark ? `${mark} on ${numbers.filter((end) => end <= place).length + 1}` : [];
    });
  });

const marked = (count: number, make: (mark: string, i: number) => BlockNode[]) =>
  Array.from({ length: count }, (_, i) => make(`§${i} `, i)).flat();
const note = (type: "footnote" | "endnote", text: string) => ({ type, attrs: { text } });
const headingCell = (text: string) => ({
  type: "tableHeader" as const,
  content: [paragraph(text)],
});
const beginningCell = (text: string) => ({
  type: "tableCell" as const,
  content: [styled({ pageBreakBefore: true }, text)],
});
const longer = (i: number) => words.repeat((i * 7) % 5);

const contents: BlockNode = { type: "tableOfContents", attrs: { levels: 3 } };

test.each<[string, BlockNode[], RichDocument["layout"]?]>([
  ["paragraphs", marked(150, (mark, i) => [paragraph(mark, longer(i))])],
  [
    "headings, and paragraphs that stay together",
    marked(120, (mark, i) => [
      i % 4 === 0 ? heading(1, mark) : styled({ keepLines: i % 3 === 0 }, mark, longer(i)),
    ]),
  ],
  [
    "headings above pictures that need a page of their own",
    marked(20, (mark, i) => [
      paragraph(mark, longer(i)),
      heading(2, mark),
      { type: "image", attrs: { src: smallPng, width: 300, height: 850 } },
      styled({ keepNext: true }, mark),
    ]),
  ],
  [
    "notes",
    marked(60, (mark, i) => [
      paragraph(
        mark,
        longer(i),
        ...(i % 3 === 0 ? [note("footnote", `A note. ${words.repeat(i % 2)}`)] : []),
        ...(i % 20 === 5 ? [note("endnote", "The last one.")] : []),
      ),
    ]),
  ],
  [
    "lists and tables",
    marked(60, (mark, i) => [
      { type: "bulletList", content: [item(paragraph(mark, longer(i))), item(paragraph("b"))] },
      { type: "table", content: [row(cell("a"), cell(words)), row(cell("b"), cell("c"))] },
    ]),
  ],
  [
    "a long table with a heading",
    [
      {
        type: "table",
        content: [
          row(headingCell("Name"), headingCell("Words")),
          ...Array.from({ length: 150 }, (_, i) => row(cell(`§${i} `), cell(longer(i) || "none"))),
        ],
      },
      ...marked(9, (_, i) => [paragraph(`§${1000 + i}`)]),
    ],
  ],
  [
    "page breaks",
    marked(30, (mark, i) => [
      styled(i % 7 === 3 ? { pageBreakBefore: true, spaceBefore: 60 } : {}, mark, longer(i)),
      ...(i % 9 === 5 ? [{ type: "pageBreak" } as const] : []),
      // Neither leaves a page empty that nothing after it fits on.
      ...(i % 9 === 5 ? [heading(1, "Long"), styled({ keepLines: true }, words.repeat(40))] : []),
    ]),
  ],
  [
    "lists and rows that begin a page",
    [
      { type: "table", content: [row(cell("a"), beginningCell("§0 "))] },
      ...marked(12, (mark, i): BlockNode[] => [
        {
          type: "bulletList",
          content: [1, 2, 3].map((number) =>
            item(styled({ pageBreakBefore: i % 4 === number }, mark, longer(i))),
          ),
        },
        { type: "table", content: [row(cell("a"), cell(mark)), row(cell(mark), cell("b"))] },
      ]),
      { type: "table", content: [row(cell("a"), beginningCell("§0 "))] },
    ],
  ],
  [
    "contents across the end of a page",
    [
      paragraph("Title"),
      contents,
      ...marked(70, (mark, i) => [heading(1 + (i % 3), mark), paragraph(longer(i))]),
      contents,
      ...marked(9, (mark) => [paragraph(mark)]),
    ],
  ],
  [
    "a row and a paragraph that are longer than a page",
    [
      styled({ keepLines: true }, words.repeat(40)),
      {
        type: "table",
        content: [
          row(cell("Years"), {
            type: "tableCell",
            content: marked(60, (mark, i) => [paragraph(mark, longer(i))]),
          }),
        ],
      },
      ...marked(9, (_, i) => [paragraph(`§${1000 + i}`)]),
    ],
  ],
  ["columns", marked(150, (mark, i) => [paragraph(mark, longer(i))]), { columns: 2 }],
])("the page numbers in the window are those on paper: %s", async (_, content, layout) => {
  const model = {
    ...documentOf(...content),
    layout: { pageNumbers: true, top: 0.75, ...layout },
  };
  const printed = (await printedPages(model)).flatMap(({ text }, page) =>
    [...text.matchAll(/§(\d+)/g)].map(([, mark]) => `${mark} on ${page + 1}`),
  );
  await open(model);
  await eventually(async () => expect(await pagesOfMarks()).toEqual(printed));
});

test("while page numbers show, text after a page break begins on the next page", async () => {
  const pageBreak = { type: "pageBreak" } as const;
  const model = documentOf(
    paragraph(words),
    pageBreak,
    paragraph("page 2"),
    pageBreak,
    pageBreak,
    paragraph("page 4"),
    ...Array.from({ length: 1_100 }, () => paragraph("line")),
    pageBreak,
    paragraph("the last page"),
  );
  await open({ ...model, layout: { pageNumbers: true, top: 0.75 } });
  await button("View").click();
  for (const [zoom, clicks] of [
    [1, 0],
    [1.8, 8],
    [0.5, -5],
  ] as const) {
    await button("Reset zoom").click();
    for (let i = 0; i < Math.abs(clicks); i += 1)
      await button(clicks > 0 ? "Zoom in" : "Zoom out").click();
    await eventually(async () => {
      const [second, fourth, last, end, count] = await page.evaluate((zoom) => {
        const surface = document.querySelector(".editor-panel:not([hidden]) .document-content")!;
        const sheet = surface.closest(".document-page")!;
        const { top, height } = sheet.getBoundingClientRect();
        const texts = ["page 2", "page 4", "the last page"].map((text) => {
          const found = [...surface.children].find(({ textContent }) => textContent === text)!;
          return (found.getBoundingClientRect().top - top) / zoom;
        });
        const numbers = sheet.querySelectorAll(".page-folios > *");
        return [...texts, height / zoom, numbers.length];
      }, zoom);
      expect(Math.abs(second! - 1056 - 72)).toBeLessThan(1.5);
      expect(Math.abs(fourth! - 3 * 1056 - 72)).toBeLessThan(1.5);
      expect(Math.abs(last! - (end! - 1056) - 72)).toBeLessThan(1.5);
      expect(count).toBeGreaterThan(20);
    });
  }
});

test.each([
  0, // the view begins with the page break
  60,
])("line %i stays in view when the page break above it grows for a longer paper", async (n) => {
  const lines = Array.from({ length: 99 }, (_, i) => paragraph(`line ${i}`));
  const model = documentOf(paragraph("title"), { type: "pageBreak" }, ...lines);
  await open({ ...model, layout: { pageNumbers: true } });
  const line = surface().getByText(`line ${n}`, { exact: true });
  await line.click();
  const top = () => line.evaluate((element) => element.getBoundingClientRect().top);
  const before = await top();

  await button("Layout").click();
  await button("Page setup").click();
  await page.getByLabel("Paper").selectOption("Legal");
  await page.keyboard.press("Enter");
  await eventually(async () => {
    const { height } = (await page.locator(".page-break-marker:visible").boundingBox())!;
    expect(height).toBeGreaterThan(1056);
    expect(await top()).toBeCloseTo(before, 0);
  });
});

test("the text in view stays there when full screen ends while another file is in front", async () => {
  await open(documentOf(paragraph("another")));
  await open(documentOf(...Array.from({ length: 99 }, (_, i) => paragraph(`line ${i}`))));
  const line = surface().getByText("line 60", { exact: true });
  await line.click();
  const place = () => line.boundingBox();
  const before = await place();

  await page.evaluate("tamwick.sendStatus({ fullScreen: true })");
  await expect.poll(place).not.toEqual(before);
  const tabs = page.locator(".file-tab > :first-child");
  await tabs.first().dispatchEvent("click");
  await surface().getByText("another").waitFor();
  await page.evaluate("tamwick.sendStatus({ fullScreen: false })");
  await tabs.last().click();
  await expect.poll(place).toEqual(before);
});

test("lines stay in sight below the one that is written, and a click moves nothing", async () => {
  await open(documentOf(...Array.from({ length: 99 }, () => paragraph("line"))));
  const area = page.locator(".document-scroll:visible");
  const { x, y, width, height } = (await area.boundingBox())!;
  const scrolled = () => area.evaluate(({ scrollTop }) => scrollTop);
  const middle = x + width / 2;

  await page.mouse.click(middle, y + height - 40);
  expect(await scrolled()).toBe(0);
  await page.keyboard.type("a");
  await expect.poll(scrolled).toBeGreaterThan(20);
});

test("typing goes on at its place after each dialog, also below a table of contents", async () => {
  const contents = { type: "tableOfContents", attrs: { levels: 3 } } as const;
  await open(documentOf(contents, heading(1, "One"), paragraph("")));
  const last = surface().locator("p").last();
  await last.click();
  for (const [tab, name] of [
    ["Layout", "Page setup"],
    ["File", "Save as template"],
  ] as const) {
    await button(tab).click();
    await button(name).click();
    const dialog = page.getByRole("dialog");
    await dialog.waitFor();
    // For a selection below, the browser would search all of a long text at each drawing.
    expect(
      await page.evaluate("!!getSelection().anchorNode?.parentElement.closest('[inert]')"),
    ).toBe(false);
    await page.keyboard.press("Escape");
    await dialog.waitFor({ state: "detached" });
    await page.keyboard.type(tab);
    await expect.poll(() => last.innerText()).toContain(tab);
  }
});

test("words stand below what is put at the start of a new document", async () => {
  await open(documentOf(paragraph("")));
  await button("Insert").click();
  await button("Horizontal line").click();
  await page.keyboard.type("a");
  expect(await surface().evaluate(({ innerHTML }) => innerHTML)).toMatch(/^<hr.*<p[^>]*>a<\/p>$/);
});

test("a click anywhere on the page writes at the nearest place, and a drag selects only text", async () => {
  const note = { type: "footnote", attrs: { text: "a note" } } as const;
  const last: BlockNode = { type: "table", content: [row(cell("last"))] };
  await open(documentOf(heading(1, "One"), paragraph("Two", note), last));
  const { x, y, width, height } = (await page.locator(".document-page:visible").boundingBox())!;
  const second = (await surface().locator("p").first().boundingBox())!;
  const middle = second.y + second.height / 2;
  const places = {
    "the upper margin": [x + 10, y + 10],
    "the right margin": [x + width - 10, middle],
    "the space above a line": [x + width - 10, second.y - 1],
    "the ground beside the page": [x - 10, middle],
    "the notes": [x + width / 2, (await page.getByText("1. a note").boundingBox())!.y + 5],
    "the empty page": [x + width / 2, y + height / 2],
  };
  for (const [place, [left, top]] of Object.entries(places)) {
    await page.mouse.click(left!, top!);
    await page.keyboard.type(`(${place})`);
  }
  expect(await surface().locator("> *").allInnerTexts()).toEqual([
    "(the upper margin)One",
    "(the ground beside the page)Two1(the right margin)(the space above a line)",
    "last",
    "(the notes)(the empty page)",
  ]);

  await page.mouse.move(x + 10, middle);
  await page.mouse.down();
  await page.mouse.move(x - 100, y + 10, { steps: 3 });
  await page.mouse.up();
  expect(await page.evaluate("String(getSelection()).trim()")).toBe("(the upper margin)One");
});

test("selected text stays where it is dropped on itself, and a drag over cells selects them", async () => {
  const table: BlockNode = { type: "table", content: [row(cell("a"), cell("b"))] };
  await open(documentOf(paragraph("one"), paragraph("two"), table));
  const text = await surface().innerText();
  const drag = async (from: string, to: string, { steps = 30, aside = 3 } = {}) => {
    const [start, end] = await Promise.all(
      [from, to].map((word) => surface().getByText(word, { exact: true }).boundingBox()),
    );
    await page.mouse.move(start!.x + aside, start!.y + 9);
    await page.mouse.down();
    await page.mouse.move(end!.x + aside, end!.y + 9, { steps });
    await page.mouse.up();
    expect(await surface().innerText()).toBe(text);
  };
  await surface().press("Control+a");
  await drag("one", "two");
  await drag("a", "b");
  const slowly = { steps: 150 };
  await drag("b", "a", slowly);
  expect(await surface().locator(".selectedCell").count()).toBe(2);

  await surface().press("Control+a");
  await drag("one", "two", { ...slowly, aside: 300 });
  expect(await page.evaluate("String(getSelection()).trim()")).toBe("two");
});

test.each<[string, BlockNode]>([
  ["lines", { type: "blockquote", content: Array.from({ length: 99 }, () => paragraph("line")) }],
  ["a table", { type: "table", content: Array.from({ length: 99 }, () => row(cell("line"))) }],
])(
  "a selection drawn over %s keeps the mouse in sight, also beyond the window",
  async (_, long) => {
    await open(documentOf(paragraph("above"), long, paragraph("below")));
    const area = page.locator(".document-scroll:visible");
    const scrolled = () => area.evaluate(({ scrollTop }) => scrollTop);
    const { x, y, width, height } = (await area.boundingBox())!;
    const above = (await surface().getByText("above").boundingBox())!;
    await page.mouse.move(x + width / 2, above.y + above.height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2, y + height / 2, { steps: 5 });
    expect(await scrolled()).toBe(0);
    await page.mouse.move(x + width / 2, y + height + 15);
    await expect.poll(scrolled).toBeGreaterThan(height);
    await page.mouse.up();
  },
);

test("the numbers of a list follow when an item goes", async () => {
  const content = ["a", "b", "c"].map((words) => item(paragraph(words)));
  await open(documentOf({ type: "orderedList", content }));
  await surface().getByText("b").click();
  for (const key of ["Home", "Shift+ArrowDown", "Delete"]) await page.keyboard.press(key);
  await expect.poll(() => surface().innerText()).not.toContain("b");
  const drawn = await surface().screenshot();
  await surface().evaluate((text) => {
    text.style.display = "none";
    void text.getBoundingClientRect();
    text.style.display = "";
  });
  expect((await surface().screenshot()).equals(drawn)).toBe(true);
});
