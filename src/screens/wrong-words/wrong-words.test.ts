// In a real browser, which draws the marks. Words with an x are wrong.

import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { BlockNode, Mark } from "../../documents/model/rich-document";
import { documentOf, paragraph, text } from "../../documents/testing/documents";
import { screensInBrowser, type Screens } from "../testing/screens-in-browser";

let screens: Screens;
let page: Page;

beforeAll(async () => void (screens = await screensInBrowser()));
beforeEach(async () => {
  page = await screens.open({ width: 960, height: 680 });
  await page.evaluate(
    "tamwick.answer({ wrongWords: ({ words }) => words.filter((word) => word.includes('x')) })",
  );
});
afterAll(() => screens?.close());

async function openDocument(...blocks: BlockNode[]) {
  await page.evaluate(`tamwick.answer({ new() {
    const view = { id: "1", path: "", name: "Letter.docx", model: ${JSON.stringify(documentOf(...blocks))},
      editable: true, reason: "", imported: false, dirty: false, extension: ".docx",
      macrosPreserved: false, macrosExecuted: false };
    tamwick.files.set(view.id, view);
    return view;
  } })`);
  await page.getByRole("button", { name: "Documents", exact: true }).click();
  await page.getByRole("button", { name: "New document" }).first().click();
}

/** Those of fields don't tell their text, so `field` is its own. */
const marked = (field = "") =>
  page.evaluate((field) => {
    const marks = [...(CSS.highlights.get("wrong-word") ?? [])] as AbstractRange[];
    return marks.map((mark) =>
      mark instanceof Range ? mark.toString() : field.slice(mark.startOffset, mark.endOffset),
    );
  }, field);

test("marks follow what is opened, typed and undone", async () => {
  const bold: Mark = { type: "bold" };
  const deletion: Mark = {
    type: "deletion",
    attrs: { id: 1, author: "Ada", date: "2027-01-01T00:00:00.000Z" },
  };
  await openDocument(
    paragraph("An ax", text("e", bold), " and", { type: "hardBreak" }, "an ox"),
    paragraph("ta", text("x", deletion), "sk", { type: "footnote", attrs: { text: "x" } }, "xy"),
  );
  await expect.poll(marked).toEqual(["axe", "ox", "xy"]);

  await page.keyboard.type("fox");
  await page.waitForTimeout(600); // is nothing marked?
  expect(await marked()).toEqual(["axe", "ox", "xy"]);
  await page.keyboard.type(" ");
  await expect.poll(marked).toEqual(["fox", "axe", "ox", "xy"]);
  await page.keyboard.press("Control+z");
  await expect.poll(marked).toEqual(["axe", "ox", "xy"]);
  await page.getByRole("button", { name: "Review", exact: true }).click();
  await page.getByRole("checkbox", { name: "Spell check" }).click();
  await expect.poll(marked).toEqual([]);
});

test("of a long text, only what is in sight has marks", async () => {
  await openDocument(
    ...Array.from({ length: 1_000 }, (_, i) => paragraph("x".repeat(9), text(` ${i}`))),
  );
  await expect.poll(async () => (await marked()).length).toBeGreaterThan(10);
  expect((await marked()).length).toBeLessThan(100);
  await page.keyboard.press("Control+End");
  const last = page.locator(".document-content > p").last();
  const isMarked = () =>
    last.evaluate((line) =>
      [...CSS.highlights.get("wrong-word")!].some((mark) =>
        line.contains((mark as Range).startContainer),
      ),
    );
  await expect.poll(isMarked).toBe(true);
});

test("a letter is marked before it has the keyboard, but for its addresses", async ({ skip }) => {
  const canMarkFields = await page.evaluate(
    () => "createValueRange" in HTMLTextAreaElement.prototype,
  );
  skip(!canMarkFields, "this browser is too old to mark words in fields");
  await page.getByRole("button", { name: "Mail", exact: true }).click();
  await page.getByRole("button", { name: "New message" }).click();
  const body = "An ox, written by a script";
  await page.getByRole("textbox", { name: "To" }).fill("Max <max@ox.example>");
  await page.getByRole("textbox", { name: "Message" }).fill(body);
  await page.getByRole("textbox", { name: "Cc", exact: true }).click();
  await expect.poll(() => marked(body)).toEqual(["ox"]);
});
