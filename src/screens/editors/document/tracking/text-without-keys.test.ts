// Input methods, dictation, emoji pickers and the spelling menu write without a key press.
// What they leave of comments, tracked changes and links only a browser tells.

import type { CDPSession, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { BlockNode, Mark } from "../../../../documents/model/rich-document";
import { cell, documentOf, paragraph, row, text } from "../../../../documents/testing/documents";
import { screensInBrowser, type Screens } from "../../../testing/screens-in-browser";

const date = "2024-05-31T09:00:00Z";
const link: Mark = { type: "link", attrs: { href: "https://example.org/" } };
const comment: Mark = { type: "comment", attrs: { id: 1 } };
const deletion: Mark = { type: "deletion", attrs: { id: 2, author: "Bob", date } };
const insertion: Mark = { type: "insertion", attrs: { id: 3, author: "Bob", date } };

const linked = [paragraph("an ", text("example", link))];
const reviewed = [
  paragraph("one two"),
  paragraph("a b ", text("c", comment), text("d", deletion), text("e", insertion)),
];
const listed: BlockNode[] = [
  paragraph("one"),
  {
    type: "bulletList",
    content: [{ type: "listItem", content: [paragraph("three"), paragraph("four")] }],
  },
];

const cells: BlockNode[] = [
  { type: "table", content: [row(cell("one"), cell("two")), row(cell("three"), cell("four"))] },
];

type Write = (input: CDPSession, page: Page) => Promise<unknown>;

const compose: Write = async (input) => {
  for (const composed of ["に", "にほ", "日本"])
    await input.send("Input.imeSetComposition", {
      text: composed,
      selectionStart: composed.length,
      selectionEnd: composed.length,
    });
  await input.send("Input.insertText", { text: "日本" });
};
const composeOverCells: Write = async (input, page) => {
  const cell = page.locator(".document-content td");
  await cell.nth(0).dragTo(cell.nth(1));
  await compose(input, page);
};
const dictate: Write = (input) => input.send("Input.insertText", { text: "X" });
const correct: Write = (_, page) =>
  page.locator(".document-content").evaluate((owner) => {
    const targetRanges = [new StaticRange(getSelection()!.getRangeAt(0))];
    const inputType = "insertReplacementText";
    const init = { inputType, data: "sample", targetRanges, bubbles: true, cancelable: true };
    owner.dispatchEvent(new InputEvent("beforeinput", init));
  });

let screens: Screens;
beforeAll(async () => {
  screens = await screensInBrowser();
});
afterAll(() => screens?.close());

test.each<[string, boolean, BlockNode[], from: number, to: number, Write, written: string]>([
  // The browser takes the edge of a link for a place outside it.
  [
    "composed in a link",
    true,
    linked,
    7,
    7,
    compose,
    `link("exa"), link(insertion("日本")), link("mple")`,
  ],
  ["corrected in a link", false, linked, 4, 11, correct, `link("sample")`],
  [
    "dictated over two paragraphs",
    false,
    reviewed,
    5,
    12,
    dictate,
    `"one Xb ", comment("c"), deletion("d"), insertion("e")`,
  ],
  [
    "composed over two paragraphs",
    false,
    reviewed,
    5,
    12,
    compose,
    `"one 日本b ", comment("c"), deletion("d"), insertion("e")`,
  ],
  [
    "composed over a line",
    false,
    listed,
    1,
    8,
    compose,
    `(bulletList(listItem(paragraph("日本three")`,
  ],
  ["composed from a text into a list", false, listed, 3, 10, compose, `paragraph("on日本ree")`],
  [
    "composed over cells",
    false,
    cells,
    4,
    4,
    composeOverCells,
    `tableCell(paragraph("日本"))), tableRow`,
  ],
])("%s", async (_, enabled, blocks, from, to, write, written) => {
  const page = await screens.open({ width: 960, height: 680 });
  const comments = [{ id: 1, text: "Why?", author: "Bob", date, resolved: false }];
  const model = { ...documentOf(...blocks), review: { enabled, author: "Ada", comments } };
  await page.evaluate(`tamwick.answer({ new() {
    const view = { id: "1", path: "", name: "Letter.docx", model: ${JSON.stringify(model)},
      editable: true, reason: "", imported: false, dirty: false, extension: ".docx",
      macrosPreserved: false, macrosExecuted: false };
    tamwick.files.set(view.id, view);
    return view;
  } })`);
  await page.getByRole("button", { name: "Documents", exact: true }).click();
  await page.getByRole("button", { name: "New document", exact: true }).first().click();
  await page.locator(".document-content").focus();
  const editor = `document.querySelector(".document-content").editor`;
  const content = () => page.evaluate(`String(${editor}.state.doc)`);
  const before = await content();
  await page.evaluate(`${editor}.commands.setTextSelection({ from: ${from}, to: ${to} })`);
  await write(await page.context().newCDPSession(page), page);
  await expect.poll(content).toContain(written);
  await page.keyboard.press("Control+z");
  await expect.poll(content).toBe(before);
  await page.close();
});
