// What only a browser knows of a review: input methods, the keyboard, and what a checker
// of accessibility finds.

import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { documentRevisions } from "../../../../documents/review/tracked-changes";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { screensInBrowser, type Screens } from "../../../testing/screens-in-browser";

/**
 * Drives the screens in a real browser and checks the model that the document hands over as its
 * draft. The tests share one page and one letter, opened in beforeAll, so they depend on their
 * order: the first two end by taking their changes back, and later ones find the plain "word"
 * again. Input goes through the keyboard or the browser's own input method commands, then `draft`
 * polls until the model has caught up. The script read here is put into the page by `faults`,
 * which lists what it finds in one part of the window.
 */
const checker = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");
/**
 * Tracking is on from the start, so the first edit is already recorded. The author is expected
 * again on the comment, and the content is what undo has to restore.
 */
const letter = { ...documentOf(paragraph("word")), review: { enabled: true, author: "Ada" } };

let screens: Screens;
let page: Page;

beforeAll(async () => {
  screens = await screensInBrowser();
  page = await screens.open({ width: 960, height: 680 });
  // The code in the string runs in the page and cannot see variables of the test, so the letter is
  // written into it as JSON. The view is stored under id "1", where `draft` looks for it.
  await page.evaluate(`tamwick.answer({ new() {
    const view = { id: "1", path: "", name: "Letter.docx", model: ${JSON.stringify(letter)},
      editable: true, reason: "", imported: false, dirty: false, extension: ".docx",
      macrosPreserved: false, macrosExecuted: false };
    tamwick.files.set(view.id, view);
    return view;
  } })`);
  await button("Documents").click();
  await button("New document").first().click();
  // Opens the Review tab of the ribbon, where the tests find the display list and the buttons for
  // comments and changes.
  await button("Review").click();
});
// `screens` is still undefined when beforeAll failed early. The `?.` keeps that first failure from
// being followed by a second one.
afterAll(() => screens?.close());

/**
 * Without `exact` a name matches as part of a longer one: "Review" would also find "Review
 * author".
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * A click goes to the middle of an element by default, which in a wide paragraph with one short
 * word is blank. Nine pixels from the corner hits the word.
 */
const selectWord = () => page.locator(".document-content p").dblclick({ position: { x: 9, y: 9 } });

/** The last draft, once it has what is waited for. */
async function draft(isReady: (model: RichDocument) => boolean): Promise<RichDocument> {
  const read = () => page.evaluate("tamwick.files.get('1').model") as Promise<RichDocument>;
  // The model follows an edit with some delay, so a single read could still see the state before
  // it.
  await expect.poll(async () => isReady(await read())).toBe(true);
  // This is a second read, so the model returned may be newer than the one that passed the check.
  return read();
}

async function show(display: string) {
  await page.getByRole("combobox", { name: "Review display" }).selectOption(display);
  // Waits until the text is drawn in the new display. Keys pressed earlier would act on what the
  // old one shows.
  await page.locator(`.review-display-${display}`).waitFor();
}

// Runs once for each display. The second run needs the letter as it was, which the undo at the end
// of the first provides.
test.each(["final", "markup"])("composed over a selection in %s: one change", async (shown) => {
  await show(shown);
  await selectWord();
  const input = await page.context().newCDPSession(page);
  // Each composition replaces the one before it, as when a syllable is typed in Latin letters.
  // None of these in-between texts may remain as a change of its own.
  for (const text of ["k", "か", "かn"])
    await input.send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  await input.send("Input.insertText", { text: "かん" });
  const { doc } = await draft((model) =>
    documentRevisions(model.doc).some(({ text }) => text === "かん"),
  );
  const revisions = documentRevisions(doc);
  // The id may come from either half. Both expectations then ask for the same one, because the new
  // text and the word it replaces must be accepted or rejected together.
  const { id } = revisions[0]!;
  expect(revisions).toContainEqual(
    expect.objectContaining({ type: "insertion", text: "かん", id }),
  );
  expect(revisions).toContainEqual(expect.objectContaining({ type: "deletion", text: "word", id }));

  // A single undo has to take back the whole composition, with the deletion of the word, and leave
  // no mark behind.
  await page.keyboard.press("Control+Z");
  const undone = await draft((model) => documentRevisions(model.doc).length === 0);
  expect(undone.doc.content).toEqual(letter.doc.content);
});

test("keys write and delete what each review display shows", async () => {
  // Waits until the changed texts, in document order, are exactly these. Without arguments both
  // sides join to an empty text, so it waits until no change is left.
  const changes = (...texts: string[]) =>
    draft(
      ({ doc }) =>
        documentRevisions(doc)
          .map(({ text }) => text)
          .join() === texts.join(),
    );
  await selectWord();
  await show("original");
  await page.keyboard.press("End");
  await page.keyboard.type("abc");
  // "abc" is an insertion, which the original display leaves out, so Backspace takes the letter in
  // front of it: "d" becomes a deletion and "abc" stays whole.
  await page.keyboard.press("Backspace");
  await changes("d", "abc");
  await show("final");
  await page.keyboard.press("Home");
  // The caret stands before "w", and two presses strike "w" and "o". They make one entry, "wo",
  // ahead of the earlier "d" and "abc".
  for (let i = 0; i < 2; i += 1) await page.keyboard.press("Delete");
  await changes("wo", "d", "abc");
  await show("markup");
  await page.keyboard.press("End");
  // Markup shows deleted and inserted text alike, so the word behind the caret is "wordabc". The
  // inserted "abc" goes away altogether, "r" joins "wo" to make "wor", and "d" keeps its own
  // entry.
  await page.keyboard.press("Control+Backspace");
  await changes("wor", "d");
  // Rejecting brings back the struck letters, which leaves "word" for the tests that follow.
  await button("Reject all changes").click();
  await changes();
});

test("a comment is written, linked and answered with the keyboard", async () => {
  await selectWord();
  await button("New comment").click();
  // Nothing is clicked first: the dialog has to put the keyboard into its text field when it
  // opens.
  await page.keyboard.type("See");
  // No text is selected yet, so the shortcut can only answer with a hint. Typing on must still
  // reach the comment, and the hint must be gone afterwards.
  await page.keyboard.press("Control+K");
  await page.getByText("Select comment text to add a link.").waitFor();
  await page.keyboard.type(" here");
  expect(await page.locator(".modal").getByRole("alert").count()).toBe(0);
  // Four steps back select "here", the last word of "See here".
  for (let i = 0; i < 4; i += 1) await page.keyboard.press("Shift+ArrowLeft");
  await page.keyboard.press("Control+K");
  // Escape may close the link entry but not the dialog, and the selection has to survive, since
  // the shortcut is pressed again without selecting anew.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Control+K");
  await page.keyboard.type("https://example.org");
  await page.keyboard.press("Enter");
  expect(await faults(".modal")).toEqual([]);
  await button("Apply comment").click();
  await button("Reply").click();
  await page.keyboard.type("I did.");
  // The keyboard alone leads from the text field to the button that applies the reply.
  for (const key of ["Tab", "Tab", "Enter"]) await page.keyboard.press(key); // on "Apply comment"

  const { review } = await draft((model) => model.review?.comments?.length === 2);
  const [root, reply] = review!.comments!;
  expect(root).toMatchObject({ text: "See here", author: "Ada" });
  // The address is typed without a closing slash and kept with one, so it is stored in its parsed
  // form.
  expect(JSON.stringify(root!.body)).toContain(`"https://example.org/"`);
  expect(reply).toMatchObject({ text: "I did.", parentId: root!.id });
  // The panel is checked with the thread resolved, when its entry has another class and its Reply
  // button is disabled.
  await button("Resolve").click();
  expect(await faults(".review-panel")).toEqual([]);
});

test("a syllable behind a commented word is one insertion, and the word stays as it is", async () => {
  await selectWord();
  await button("New comment").click();
  await page.keyboard.type("Why?");
  // Applies the comment from within its text field, without a way through the buttons.
  await page.keyboard.press("Control+Enter");
  await page.locator(".review-comment", { hasText: "word" }).first().waitFor();
  await page.keyboard.press("End");
  const input = await page.context().newCDPSession(page);
  // A Korean input method takes a syllable back as it ends, and writes it as if typed.
  for (const text of ["ㅎ", "한", ""])
    await input.send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  await input.send("Input.insertText", { text: "한" });
  const { doc } = await draft(({ doc }) =>
    documentRevisions(doc).some(({ text }) => text.endsWith("한")),
  );
  // For arrays toMatchObject also compares the length, so a deletion of "word" or a second
  // insertion would fail here.
  expect(documentRevisions(doc)).toMatchObject([{ type: "insertion", text: "한" }]);
});

test("a list that is closed without a choice leaves the keyboard in the text", async () => {
  await page.locator(".document-content").focus();
  await page.getByLabel("Review display").click();
  await page.keyboard.press("Escape");
  const hasKeyboard = () => page.evaluate("document.activeElement.className");
  // The question is repeated because the focus may return only a moment after the list has closed.
  await expect.poll(hasKeyboard).toContain("document-content");
});

test("the comments in sight stay there while the file is in the background", async () => {
  // Enough comments that number 150 lies far below the window and is reached only by scrolling.
  // Ids start at 1, so the id and the number in the text agree.
  const comments = Array.from({ length: 200 }, (_, i) => ({
    id: i + 1,
    text: `Comment ${i + 1}`,
    author: "Ada",
    date: "2024-05-31T09:00:00Z",
    resolved: false,
  }));
  // A second document takes over the fields of the first and replaces id, name and model. Its
  // review holds nothing but the comments.
  await page.evaluate(
    `tamwick.handOver({ kind: "documents", session: { ...tamwick.files.get("1"), id: "2", dirty: false,
      name: "Report.docx", model: ${JSON.stringify({ ...letter, review: { comments } })} } })`,
  );
  await page.getByRole("heading", { name: "Report.docx" }).waitFor();
  await button("Review").click();
  await button("Comments and changes").click();
  const comment = page.getByText("Comment 150", { exact: true });
  // More than one document can be open, each with a panel in the page. Only the list in sight is
  // to be scrolled.
  const lists = page.locator(".review-lists").filter({ visible: true });
  await expect
    .poll(async () => {
      // The list is lazy, so the comment may not be in the page yet. Each round of the poll looks
      // first and scrolls by 500 pixels only when it is not there.
      if (await comment.isVisible()) return true;
      await lists.evaluate((element) => element.scrollBy({ top: 500 }));
      return false;
    })
    .toBe(true);
  // The box is measured before leaving. The same box afterwards means that the list came back at
  // its old scroll position.
  const before = await comment.boundingBox();
  await button("Spreadsheets").click();
  await comment.waitFor({ state: "hidden" });
  await button("Report.docx").click();
  await comment.waitFor();
  expect(await comment.boundingBox()).toEqual(before);
});

/** In the part of the window that the selector names. */
async function faults(part: string): Promise<string[]> {
  // The script and the call are evaluated as one text, and the promise at its end is waited for.
  // Each violation becomes its rule and the elements concerned, so a failed comparison with an
  // empty list says what is wrong and where.
  return (await page.evaluate(`${checker}; axe.run('${part}').then(({ violations }) =>
    violations.map(({ id, nodes }) => id + ": " + nodes.map(({ target }) => target).join(", ")))`)) as string[];
}
