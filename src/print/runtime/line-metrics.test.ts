// In a real browser, where the function runs from its own text as in a print window.

import { readFileSync } from "node:fs";
import { chromium, type Browser, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { paragraphLineCss } from "../../documents/model/line-spacing";
import { findBrowser } from "../../shell/browser/find-browser";
import { applyDocumentLineMetrics } from "./line-metrics";

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const args = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  browser = await chromium.launch({ executablePath: findBrowser(), args });
  page = await browser.newPage({ viewport: { width: 600, height: 600 } });
});
afterAll(() => browser?.close());

/** The same on every machine, whatever fonts it has. */
const font = readFileSync("assets/fonts/liberation-2.1.5/LiberationSans-Regular.ttf", "base64");
const fontFace = `@font-face { font-family: Arial; src: url(data:font/ttf;base64,${font}) }`;

async function show(body: string): Promise<string> {
  const css = `${fontFace} * { margin: 0 } body { font: 11pt Arial } ${paragraphLineCss}`;
  await page.setContent(`<!doctype html><style>${css}</style><p>Before</p>${body}`);
  await page.evaluate(() => document.fonts.load("11pt Arial"));
  return page.content();
}

/** Of the first marked paragraph: its two lines, and its first baseline from where it began. */
function readLine() {
  const paragraph = document.querySelector<HTMLElement>("[data-tamwick-line-rule]")!;
  const offset = Number.parseFloat(paragraph.style.getPropertyValue("--tamwick-line-offset"));
  const top = paragraph.getBoundingClientRect().top - offset;
  const place = document.createElement("span");
  place.style.cssText = "display: inline-block; vertical-align: baseline !important";
  paragraph.querySelector("b, sup")?.before(place);
  if (!place.isConnected) paragraph.prepend(place);
  return {
    line: paragraph.getBoundingClientRect().height / 2,
    baseline: place.getBoundingClientRect().bottom - top,
  };
}

const pixels = (points: number) => (points * 4) / 3;
const arial = { leading: 1.15, baseline: 1921 / 2048 };
const small = pixels(11);
const big = pixels(20);
const bigWord = `<b style="font-weight: normal"><span style="font-size: 20pt">big</span></b>`;
const hiddenText = `<span style="font-size: 20pt"><del hidden>gone</del></span>`;

test.each([
  ["single", "1", "text", small * arial.leading, small * arial.baseline],
  ["oneAndHalf", "1.5", "text", small * arial.leading * 1.5, small * arial.baseline],
  ["double", "2", "text", small * arial.leading * 2, small * arial.baseline],
  ["multiple", ".9", "text", small * arial.leading * 0.9, small * arial.baseline],
  ["multiple", "1.15", `text ${bigWord}`, big * arial.leading * 1.15, big * arial.baseline],
  ["exact", "12pt", `text ${bigWord}`, 16, 12.8],
  ["atLeast", "max(1.15em, 30pt)", "text", 40, 32],
  ["atLeast", "max(1.15em, 2pt)", `text ${bigWord}`, big * arial.leading, big * arial.baseline],
  // What a review display hides has no say in the lines.
  ["double", "2", `${hiddenText}text`, small * arial.leading * 2, small * arial.baseline],
  ["single", "1", "", small * arial.leading, small * arial.baseline],
  // The baseline is that of the line, not of what is raised at its beginning.
  ["double", "2", "<sup>2</sup>text", small * arial.leading * 2, small * arial.baseline],
])("lines of the rule %s with %s around “%s”", async (rule, height, text, line, baseline) => {
  const lines = `${text}<br>${text}<br>`;
  await show(`<p data-tamwick-line-rule="${rule}" style="line-height: ${height}">${lines}</p>`);
  const result = await page.evaluate(applyDocumentLineMetrics, {});
  expect(result).toMatchObject({ adjusted: 1, fontFacesMeasured: 1 });
  const found = await page.evaluate(readLine);
  expect(found.line).toBeCloseTo(line, 1);
  expect(Math.abs(found.baseline - baseline)).toBeLessThan(0.1);
});

test.each(["single", "double", "exact", "atLeast"])(
  "raised and lowered text leaves lines of the rule %s as they are",
  async (rule) => {
    const points = rule === "exact" || rule === "atLeast" ? "15pt" : "1";
    const style = `line-height: ${points}`;
    const text = "text<br>text<br>text";
    await show(
      `<p data-tamwick-line-rule="${rule}" style="${style}">${text}</p>
      <p data-tamwick-line-rule="${rule}" style="${style}">${text.replaceAll("ex", "<sup>e</sup><sub>x</sub>")}</p>`,
    );
    await page.evaluate(applyDocumentLineMetrics, {});
    const heights = await page.$$eval("[data-tamwick-line-rule]", (paragraphs) =>
      paragraphs.map((paragraph) => paragraph.getBoundingClientRect().height),
    );
    expect(heights[1]).toBeCloseTo(heights[0]!);
  },
);

test.each(["single", "double", "exact", "atLeast"])(
  "text of another size stands on the same baseline in lines of the rule %s",
  async (rule) => {
    const height = rule === "exact" || rule === "atLeast" ? "20pt" : "1";
    const text = `small ${bigWord}`;
    await show(`<p data-tamwick-line-rule="${rule}" style="line-height: ${height}">${text}</p>`);
    await page.evaluate(applyDocumentLineMetrics, {});
    const [beside, within] = await page.$eval("b span", (word) =>
      [word.parentElement!, word.firstChild!].map((before) => {
        const place = document.createElement("i");
        place.style.cssText = "display: inline-block; vertical-align: baseline !important";
        before.parentElement!.insertBefore(place, before);
        return place.getBoundingClientRect().bottom;
      }),
    );
    expect(within).toBeCloseTo(beside!);
  },
);

test("a paragraph in an unknown font has the lines of its highest text", async () => {
  const style = "line-height: 1.5; font-family: Georgia";
  const big = "font-size: 30pt";
  await show(
    `<p data-tamwick-line-rule="multiple" style="${style}; ${big}">a<br>a</p>
    <p data-tamwick-line-rule="multiple" style="${style}"><span style="${big}">a<br>a</span></p>`,
  );
  await page.evaluate(applyDocumentLineMetrics, {});
  const [all, part] = await page.$$eval("[data-tamwick-line-rule]", (paragraphs) =>
    paragraphs.map((paragraph) => {
      const text = document.createRange();
      text.selectNodeContents(paragraph.querySelector("span") ?? paragraph);
      const { height } = paragraph.getBoundingClientRect();
      const offset = Number.parseFloat(paragraph.style.getPropertyValue("--tamwick-line-offset"));
      const top = paragraph.getBoundingClientRect().top - offset;
      return { height, text: text.getClientRects()[0]!.top - top };
    }),
  );
  expect(part!.height).toBeCloseTo(all!.height);
  expect(Math.abs(part!.text - all!.text)).toBeLessThan(1); // the browser rounds baselines
});

test("fonts with unknown baselines share their extra height above and below", async () => {
  await show(
    `<h2 data-tamwick-line-rule="double" style="line-height: 2; font-family: Georgia">a</h2>`,
  );
  await page.evaluate(applyDocumentLineMetrics, {});
  const [line, offset] = await page.$eval("h2", ({ style }) =>
    ["height", "offset"].map((name) =>
      Number.parseFloat(style.getPropertyValue(`--tamwick-line-${name}`)),
    ),
  );
  expect(offset).toBeCloseTo(-line! / 4);
});

test.each([
  ["no paragraph with a rule", "<p>text</p>"],
  ["lines of at least some height in an unknown font", ruled("atLeast", "12pt", "Calibri")],
  ["a multiple with a unit", ruled("multiple", "12pt")],
  ["a multiple without a height", ruled("multiple", "")],
])("%s leaves the page alone", async (_, body) => {
  const before = await show(body);
  expect(await page.evaluate(applyDocumentLineMetrics, {})).toMatchObject({ adjusted: 0 });
  expect(await page.content()).toBe(before);
});

function ruled(rule: string, height: string, font = "Arial") {
  const style = `line-height: ${height}; font-family: ${font}`;
  return `<p data-tamwick-line-rule="${rule}" style="${style}">text</p>`;
}

test.each([
  ["Invalid paragraph line multiple.", ruled("single", "1") + ruled("multiple", "12")],
  [
    "The document exceeds the font-layout limit. Print a smaller selection.",
    Array.from({ length: 257 }, (_, i) => ruled("single", "1", `Font${i}`)).join(""),
  ],
])("fails with “%s” and leaves the page alone", async (sentence, body) => {
  const before = await show(body);
  await expect(page.evaluate(applyDocumentLineMetrics, {})).rejects.toThrow(sentence);
  expect(await page.content()).toBe(before);
});

test("measuring alone changes nothing, and applying again gives the same", async () => {
  const before = await show(ruled("double", "2"));
  const plans = () =>
    page.evaluate(`(${applyDocumentLineMetrics})({ apply: false }).plans
      .map(({ paragraph, ...line }) => ({ ...line, tag: paragraph.tagName }))`);
  const measured = await plans();
  expect(measured).toMatchObject([{ tag: "P" }]);
  expect(await page.content()).toBe(before);

  await page.evaluate(applyDocumentLineMetrics, {});
  const applied = await page.content();
  expect(await plans()).toEqual(measured);
  expect(await page.content()).toBe(applied);
});
