// What becomes of a letter on its way into its frame, in the browser that will show it.

import { build } from "esbuild";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { launchBrowser } from "../../../testing/launch-browser";

type Message = typeof import("./mail-frame-document") &
  typeof import("./mail-links") &
  typeof import("./remote-images");

const privateAddress = `tamwick://zezavav/mail-image/${"0a-f".repeat(9)}`;
const loadable = `https://zezavav.test/mail-image/${"0a-f".repeat(9)}`;

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "" }));
  await page.goto("https://zezavav.test/");
  const files = ["mail-frame-document", "mail-links", "remote-images"];
  const { outputFiles } = await build({
    stdin: {
      contents: files.map((file) => `export * from "./${file}"`).join(";"),
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    write: false,
    format: "iife",
    globalName: "message",
  });
  await page.addScriptTag({ content: outputFiles[0]!.text });
});

afterAll(() => browser.close());

/** The body of the frame's document. */
async function shown(html: string, sources: Record<string, string> = {}): Promise<string> {
  const whole = await page.evaluate(
    ([html, sources]) =>
      (globalThis as unknown as { message: Message }).message.mailFrameDocument(html, sources),
    [html, sources] as const,
  );
  return /<body>([^]*)<\/body>/.exec(whole)![1]!;
}

test.each([
  [
    "a style at the beginning",
    "<style>p{color:red}</style><p>x</p>",
    "<style>p{color:red}</style><p>x</p>",
  ],
  [
    "accents on one letter, a few in each element",
    `e<i>${"\u0301".repeat(15)}</i><b>${"\u0301".repeat(15)}</b>n`,
    `e<i>${"\u0301".repeat(15)}</i><b>${"\u0301".repeat(5)}</b>n`,
  ],
  [
    "a style that old browsers take for a comment",
    "<style><!-- p{color:red} --></style>",
    "<style> p{color:red} </style>",
  ],
  [
    "the background that the whole letter has",
    '<html><body bgcolor=red style="color:white">x</body></html>',
    '<div bgcolor="red" style="color:white">x</div>',
  ],
  [
    "a link",
    '<a href="https://a.example" target="_top" class="b" style="color:red" title="t"><b>x</b></a>',
    '<span style="color:red" class="b" title="t"><b>x</b></span>',
  ],
  [
    "a link that is styled as a button",
    '<style>@keyframes a{to{left:0}} .b>a:link, abbr, a.c{color:red;animation:a} /* { */ u{}</style><a href="https://a.example">x</a>',
    '<style>@keyframes a{to{left:0}} .b>span:where([data-link])[data-link], abbr, span:where([data-link]).c{color:red;animation:a} /* { */ u{}</style><span data-link="">x</span>',
  ],
  [
    "links in the server's own writing",
    '<p data-mail-presentation="native"><a href="https://a.example" class="b" ping="https://a.example">x</a><a href="mailto:a@b">y</a></p>',
    '<p data-mail-presentation="native"><a class="b" aria-disabled="true">x</a><span>y</span></p>',
  ],
  [
    "pictures that nobody has asked for",
    '<img data-remote-src="https://a.example/1" alt="A lake"><img data-remote-src="https://a.example/2"><img src="">',
    '<span class="mail-image-placeholder">A lake</span><span class="mail-image-placeholder">Image</span><span class="mail-image-placeholder">Image</span>',
  ],
  [
    "an area that scrolls",
    '<div style="overflow: hidden auto; height: 9px">x</div><p style="overflow-y: hidden">y</p>',
    '<div style="overflow: visible !important; height: auto !important; max-height: none !important;">x</div><p style="overflow-y: hidden">y</p>',
  ],
  [
    "areas that scroll by a rule within another",
    "<style>@media screen { .a { overflow: scroll } .b { overflow: hidden } }</style>",
    "<style>@media screen { .a { overflow: scroll ;overflow:visible!important;height:auto!important;max-height:none!important} .b { overflow: hidden } }</style>",
  ],
])("%s", async (_, html, expected) => {
  expect(await shown(html)).toBe(expected);
});

test("remote pictures show by the addresses that the letter has for them", async () => {
  const [picture, background] = ["HTTPS://a.example/%7Ea", "https://A.example/b c"];
  const html = `<img data-remote-src="${picture}">
    <div data-mail-images='["http://a.example/no",${JSON.stringify(background)}]' style="background: var(--tamwick-mail-image-1)"></div>
    <style>p { background: var(--tamwick-mail-image-0), var( --tamwick-mail-image-1 ), var(--tamwick-mail-image-100) }</style>`;
  const asked = await page.evaluate(
    (html) => (globalThis as unknown as { message: Message }).message.remoteImageUrls(html),
    html,
  );
  expect(asked).toEqual([picture, background]);

  const body = await shown(html, { [picture]: privateAddress, [background]: privateAddress });
  expect(body).toContain(`src="${loadable}" referrerpolicy="no-referrer" loading="lazy"`);
  expect(body).toContain(`style="background: url(&quot;${loadable}&quot;)"`);
  expect(body).toContain(`p { background: none, url("${loadable}"), none }`);
  expect(await shown(html, { [picture]: "https://a.example/tracked" })).not.toContain("tracked");
});

test("web links are listed once, each with its host", async () => {
  const links = await page.evaluate(
    (html) => (globalThis as unknown as { message: Message }).message.messageLinks(html),
    `<a href="https://a.example/x">Press <b>here</b></a><a href="https://A.example/x">again</a>
     <a href="http://b.example"><img></a><a href="mailto:a@b.example">mail</a>
     <a href="https://a.example@c.example">a.example</a><a href="javascript:x">x</a>`,
  );
  expect(links).toEqual([
    { address: "https://a.example/x", label: "Press here", host: "a.example" },
    { address: "http://b.example/", label: "http://b.example/", host: "b.example" },
  ]);
});
