// The editor in a real browser: keys, clicks, focus and the clipboard as people use them.

import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { WorkbookModel, WorksheetModel } from "../../../workbook/model/workbook-model";
import { spreadsheetInBrowser, type SpreadsheetInBrowser } from "./testing/spreadsheet-in-browser";

let browser: SpreadsheetInBrowser;
beforeAll(async () => void (browser = await spreadsheetInBrowser()));
afterAll(() => browser?.close());

const workbook = (sheet: Partial<WorksheetModel> = {}): WorkbookModel => ({
  kind: "workbook",
  sheets: [
    { name: "One", cells: {}, ...sheet },
    { name: "Two", cells: {} },
  ],
});

const cell = (page: Page, address: string) => page.locator(`[data-cell="${address}"]`);

/** The contents that the window has once everything is accepted. */
async function stored(page: Page): Promise<Record<string, unknown>> {
  return page.evaluate(async () => {
    await window.editorPage.flush!();
    const { sheets } = window.editorPage.file.model as WorkbookModel;
    const cells = Object.entries(sheets[0]!.cells);
    return Object.fromEntries(cells.map(([id, { formula, value }]) => [id, formula ?? value]));
  });
}

async function press(page: Page, ...keys: string[]) {
  for (const key of keys)
    if (/^[A-Z]\w+(\+\w)?$/.test(key)) await page.keyboard.press(key);
    else await page.keyboard.type(key);
}

test("fast typing over slow checks fills exactly the cells that were meant", async () => {
  const page = await browser.open(workbook());
  await page.evaluate(() => void (window.editorPage.delay = 150));
  await cell(page, "B2").click();
  await press(page, "1", "Tab", "two", "Tab", "=B2*2", "Enter", "4", "ArrowLeft", "0", "Enter");
  await press(page, "ArrowLeft", "ArrowLeft", "left", "Enter");
  await cell(page, "A1").click();
  await press(page, "top", "Tab");
  await cell(page, "C6").dblclick();
  await press(page, "in the cell");
  await cell(page, "A8").click();
  await press(page, "Delete", "last");
  expect(await stored(page)).toEqual({
    A1: "top",
    A8: "last",
    B2: "1",
    C2: "two",
    D2: "=B2*2",
    D3: "04", // the arrow moves in the text that is being typed
    B4: "left",
    C6: "in the cell",
  });
});

test("a refused text is in its editor again and has the keyboard", async () => {
  const page = await browser.open(workbook());
  await cell(page, "A1").click();
  await page.evaluate(() => Object.assign(window.editorPage, { delay: 60_000, refusal: "No." }));
  await press(page, "bad", "Enter", "behind", "Enter", "half");
  await page.evaluate(() => Object.assign(window.editorPage, { delay: 0, refusal: "" }));
  const editor = page.getByRole("textbox", { name: "Edit One A1" });
  expect(await editor.inputValue()).toBe("bad");
  await press(page, "Backspace", "ger", "Enter");
  expect(await stored(page)).toEqual({ A1: "bager" });
  expect(await page.evaluate(() => window.editorPage.messages)).toEqual(["No.", ""]);
});

test("a text shows while it is typed, in merged cells and in a row that the filter hides by now", async () => {
  const page = await browser.open(
    workbook({
      cells: { B1: { value: "State" }, B2: { value: "open" }, B3: { value: "open" } },
      autoFilter: { ref: "A1:C3", columns: [{ column: 1, operator: "equal", values: ["open"] }] },
    }),
  );
  await cell(page, "A5").click();
  await cell(page, "C5").click({ modifiers: ["Shift"] });
  await page.getByRole("button", { name: "Merge cells" }).click();
  await press(page, "heading", "Enter");

  await cell(page, "B2").click();
  await press(page, "done", "Tab", "tod");
  const editor = page.getByRole("textbox", { name: "Edit One C2" });
  expect(await editor.inputValue()).toBe("tod");
  await press(page, "ay", "Enter");
  expect(await stored(page)).toEqual({
    A5: "heading",
    B1: "State",
    B2: "done",
    B3: "open",
    C2: "today",
  });
  expect(await cell(page, "C2").count()).toBe(0);
});

test("both editors keep line breaks, and leaving them keeps the cell as it was", async () => {
  const page = await browser.open(workbook({ cells: { A1: { value: "one\ntwo", type: "text" } } }));
  const bar = page.getByRole("textbox", { name: "Formula bar" });
  expect(await bar.inputValue()).toBe("one\ntwo");
  await bar.press("End");
  await bar.pressSequentially("!");
  await bar.press("Enter");
  await cell(page, "A1").dblclick();
  await press(page, "?", "Escape", "ArrowDown", "below", "Enter");
  await press(page, "first");
  await page.keyboard.press("Alt+Enter");
  await press(page, "second", "Enter");
  const cells = await stored(page);
  expect([cells.A1, cells.A2, cells.A3]).toEqual([
    expect.stringMatching(/^one!?\ntwo!?$/),
    "below",
    "first\nsecond",
  ]);
  expect(cells.A1).toHaveLength(8);
});

test("a click takes a text from the formula bar into its cell, and back", async () => {
  const page = await browser.open(workbook());
  const bar = page.getByRole("textbox", { name: "Formula bar" });
  await bar.click();
  await press(page, "hello world");
  await page.getByRole("textbox", { name: "Edit One A1" }).click();
  await press(page, "End", "!", "Enter", "=1+");
  await bar.click();
  await press(page, "2", "Enter", "below", "Enter");
  expect(await stored(page)).toEqual({ A1: "hello world!", A2: "=1+2", A3: "below" });
});

test("a text goes on after a look into another window", async () => {
  const page = await browser.open(workbook());
  await press(page, "Total for ");
  // The page stays as it is, and its element with the keyboard is told that this is gone.
  await page.evaluate(() =>
    document.activeElement!.dispatchEvent(new FocusEvent("focusout", { bubbles: true })),
  );
  await press(page, "march", "Enter");
  expect(await stored(page)).toEqual({ A1: "Total for march" });
});

test.each(["Control+Shift+Z", "Control+y"])(
  "the keyboard is in the grid after commands, undo goes back step by step, and %s on again",
  async (redo) => {
    const page = await browser.open(workbook());
    await cell(page, "A1").click();
    await press(page, "1", "Enter", "2");
    await page.getByRole("button", { name: "Two" }).click();
    await press(page, "on two", "Enter");
    await page.getByRole("button", { name: "One" }).click();
    await page.keyboard.press("Control+z");
    await page.keyboard.press("Control+z");
    expect(await stored(page)).toEqual({ A1: "1" });
    await page.keyboard.press(redo);
    expect(await stored(page)).toEqual({ A1: "1", A2: "2" });
  },
);

test("copied cells keep their values, number formats and lines; a picture changes none", async () => {
  const page = await browser.open(
    workbook({
      cells: {
        A1: { value: 0.5, type: "number", format: { numberFormat: "percent" } },
        B1: { value: "one\ntwo", type: "text" },
        A2: { formula: "=A1*2" },
        B2: { value: "007", type: "text", format: { bold: true } },
      },
    }),
  );
  await cell(page, "A1").click();
  await cell(page, "B2").click({ modifiers: ["Shift"] });
  await page.keyboard.press("Control+c");
  await cell(page, "D4").click();
  await page.keyboard.press("Control+v");
  await page.evaluate(() => window.editorPage.flush!());
  const cells = await page.evaluate(
    () => (window.editorPage.file.model as WorkbookModel).sheets[0]!.cells,
  );
  expect([cells.D4, cells.E4, cells.D5, cells.E5]).toEqual([
    { value: 0.5, type: "number", format: { numberFormat: "percent" } },
    { value: "one\ntwo", type: "text" },
    { value: 1, type: "number" },
    { value: "007", type: "text" },
  ]);

  await cell(page, "A1").click();
  await page.evaluate(() => {
    const picture = new DataTransfer();
    picture.items.add(new File(["<svg/>"], "picture.svg", { type: "image/svg+xml" }));
    const options = { clipboardData: picture, bubbles: true, cancelable: true };
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", options));
  });
  expect(await stored(page)).toMatchObject({ A1: 0.5 });

  await cell(page, "G1").dblclick();
  await page.keyboard.press("Control+v");
  const editor = page.getByRole("textbox", { name: "Edit One G1" });
  expect(await editor.inputValue()).toBe(`50.00%\t"one\ntwo"\n1\t007`);
});

test("Ctrl+Shift+V enters cells anew, as they show", async () => {
  const money = { numberFormat: "currency" } as const;
  const page = await browser.open(
    workbook({
      cells: {
        A1: { value: 12.5, type: "number", format: money },
        A2: { formula: "=1/3", value: "", format: money },
      },
    }),
  );
  await cell(page, "A1").click();
  await cell(page, "A2").click({ modifiers: ["Shift"] });
  await page.keyboard.press("Control+c");
  await cell(page, "C1").click();
  await page.keyboard.press("Control+Shift+v");
  expect(await stored(page)).toMatchObject({ C1: 12.5, C2: 0.33 });
});

test("cells of other programs are read as if their text was typed", async () => {
  const page = await browser.open(workbook());
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", 'Tea\t 1,234.57 \r\n"two\nlines"\t12/31/2026\r\n');
    clipboardData.setData("text/html", "<table><tr><td>hidden<td>Tea<td>1,234.5678</table>");
    const options = { clipboardData, bubbles: true, cancelable: true };
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", options));
  });
  expect(await stored(page)).toEqual({ A1: "Tea", B1: 1234.57, A2: "two\nlines", B2: 46_387 });
});

test("accents and composed syllables stand in cells as they were typed", async () => {
  const page = await browser.open(workbook());
  const keyboard = await page.context().newCDPSession(page);
  // Input methods show each step. Some take a syllable back and write it anew once it is complete.
  const compose = async (...steps: string[]) => {
    for (const text of [...steps, ""]) {
      const end = text.length;
      await keyboard.send("Input.imeSetComposition", {
        text,
        selectionStart: end,
        selectionEnd: end,
      });
    }
    await keyboard.send("Input.insertText", { text: steps.at(-1)! });
  };
  await cell(page, "A1").click();
  for (const start of ["ê", "â"]) {
    // Behind a dead key, the key says less than what it types.
    const letter = { key: "e", code: "KeyE", windowsVirtualKeyCode: 69 };
    await keyboard.send("Input.dispatchKeyEvent", { type: "keyDown", text: start, ...letter });
    await keyboard.send("Input.dispatchKeyEvent", { type: "keyUp", ...letter });
    await press(page, "tre", "Enter");
  }
  for (let word = 0; word < 2; word += 1) {
    await compose("ㅎ", "하", "한");
    await compose("ㄱ", "글");
    await press(page, "1", "Enter");
  }
  await compose("に", "日本");
  await cell(page, "B1").click();
  await press(page, "2", "Enter");
  expect(await stored(page)).toEqual({
    ...{ A1: "être", A2: "âtre", A3: "한글1", A4: "한글1", A5: "日本" },
    B1: "2",
  });
});

test("the keyboard stays in one place from cell to cell, where no dead key is lost", async () => {
  const page = await browser.open(workbook());
  await cell(page, "A1").click();
  await page.evaluate(() => {
    const moves: string[] = [];
    addEventListener("focusout", ({ target }) => moves.push((target as Element).outerHTML));
    Object.assign(window, { moves });
  });
  await press(page, "one", "Enter", "two", "Tab", "three", "Escape", "four");
  await cell(page, "C3").click();
  await press(page, "five", "Enter");
  expect(await stored(page)).toEqual({ A1: "one", A2: "two", B2: "four", C3: "five" });
  expect(await page.evaluate("moves")).toEqual([]);
});

test("an arrow key behind a value goes on to the next cell, and in a formula it doesn't", async () => {
  const page = await browser.open(workbook({ cells: { C3: { value: 7 } } }));
  await press(page, "120", "ArrowDown", "250", "ArrowRight", "3", "ArrowUp", "x", "ArrowDown");
  await press(
    page,
    "ArrowDown",
    "ArrowRight",
    "ArrowDown",
    "=",
    "ArrowUp",
    "ArrowRight",
    "C3*2",
    "Enter",
    "=C3",
    "ArrowRight",
    "+1",
    "Enter",
  );
  expect(await stored(page)).toEqual({
    A1: "120",
    A2: "250",
    B2: "3",
    B1: "x",
    C3: 7,
    C4: "=C3*2",
    C5: "=C3+1",
  });
});

test("→ held down to the end of a mended text stays there, and overwrites no neighbour", async () => {
  const page = await browser.open(workbook({ cells: { B1: { value: 5 }, C1: { value: 6 } } }));
  await press(page, "rnt", "ArrowLeft", "ArrowLeft", "e");
  for (let times = 0; times < 5; times++) await page.keyboard.down("ArrowRight");
  await page.keyboard.up("ArrowRight");
  await press(page, " in May", "Enter");
  expect(await stored(page)).toEqual({ A1: "rent in May", B1: 5, C1: 6 });
});

test("an arrow key in a text that was opened again stays there, and overwrites no neighbour", async () => {
  const page = await browser.open(workbook({ cells: { A1: { value: 5 }, A2: { value: 7 } } }));
  await cell(page, "A2").dblclick();
  await press(page, "ArrowDown", "0", "ArrowUp", "1", "Enter");
  await cell(page, "B1").dblclick(); // where nothing stood
  await press(page, "8", "ArrowDown", "9", "Enter");
  expect(await stored(page)).toEqual({ A1: 5, A2: "170", B1: "8", B2: "9" });
});

test("↑ in a long text reaches the line above, and not the neighbour", async () => {
  const page = await browser.open(workbook({ cells: { A1: { value: 5 } } }));
  const remark = "The tenant pays for water and heating ".repeat(4);
  await cell(page, "A2").click();
  await press(page, remark, "ArrowUp", "Home", "!", "End", "ArrowDown", "End", "ArrowDown", "6");
  await press(page, "Enter");
  const { A1, A2, A3 } = await stored(page);
  expect([A1, String(A2).replace("!", "").trim(), A3]).toEqual([5, remark.trim(), "6"]);
});

test("while a text is typed, undo and redo stay within it", async () => {
  const page = await browser.open(workbook());
  await press(page, "ab", "Enter", "c", "Control+z", "Control+z", "Control+z", "Control+y");
  await press(page, "Enter", "ArrowUp", "ArrowUp");
  await cell(page, "A1").dblclick();
  await press(page, "Control+y", "Control+z", "d", "Control+z", "e", "Enter");
  expect(await stored(page)).toEqual({ A1: "abe", A2: "c" });
});

test.each([
  ["brings a deleted text back", ["abc", "Control+a", "Delete", "Control+z"], "abc"],
  ["leaves what a letter was typed over", ["x", "Control+z", "Control+z"], "old"],
  ["… until the next one", ["x", "Control+z", "new"], "new"],
  ["goes on at its place", ["aab", "ArrowLeft", "a", "Control+z", "c"], "aacb"],
  ["can be undone", ["ab", "Control+z", "Control+z", "Control+y", "Control+y", "c"], "abc"],
])("undo in a cell %s", async (_, keys, expected) => {
  const page = await browser.open(workbook({ cells: { A1: { value: "old" } } }));
  await cell(page, "A1").click();
  await press(page, ...keys, "Enter");
  expect(await stored(page)).toEqual({ A1: expected });
});

test("undo finds its place in a text with the line ends of another system", async () => {
  const page = await browser.open(workbook({ cells: { A1: { value: "one\r\ntwo\r\nthree" } } }));
  await cell(page, "A1").dblclick();
  await press(page, "ArrowUp", "ArrowUp", "Home", "a", "Control+z", "b", "Enter");
  expect(await stored(page)).toEqual({ A1: "bone\ntwo\nthree" });
});

test("cutting and pasting moves a cell, and its formulas follow", async () => {
  const page = await browser.open(
    workbook({ cells: { A1: { value: 5 }, B1: { formula: "=A1*2" } } }),
  );
  await cell(page, "A1").click();
  await page.keyboard.press("Control+x");
  expect(await cell(page, "A1").getAttribute("aria-description")).toBe("5: cut");
  await cell(page, "C3").click();
  await page.keyboard.press("Control+v");
  expect(await stored(page)).toEqual({ B1: "=C3*2", C3: 5 });
});

test("keys lead to search, a range and other worksheets, and back to the cells", async () => {
  const page = await browser.open(workbook({ cells: { C50: { value: "Pears" } } }));
  const activeCell = () => page.locator(".formula-bar strong").textContent();
  await press(page, "first", "Enter"); // a new editor has the keyboard
  await page.keyboard.press("Control+f");
  await press(page, "pear", "Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await activeCell()).toBe("C50");
  await press(page, "ArrowRight", "beside", "Enter");

  await page.getByRole("textbox", { name: "Selected range" }).fill("b300:c301");
  await press(page, "Enter", "far", "Enter");
  expect(await cell(page, "B300").isVisible()).toBe(true);

  await press(page, "down", "Enter");
  await page.keyboard.press("Control+PageDown");
  await press(page, "on two", "Enter");
  await page.keyboard.press("Control+PageUp");
  await press(page, "ArrowDown", "on one", "Enter");
  expect(await stored(page)).toEqual({
    A1: "first",
    A2: "on one",
    B300: "far",
    B301: "down",
    C50: "Pears",
    D50: "beside",
  });
});

test("a command with nothing more to do gives the keyboard back to the cells", async () => {
  const page = await browser.open(workbook());
  await press(page, "typed", "Enter");
  await page.getByRole("button", { name: "Undo" }).press("Enter");
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest("[role=grid]") != null))
    .toBe(true);
});

test("a closed workbook leaves the memory", async () => {
  const page = await browser.open(workbook({ cells: { A1: { value: "First" } } }));
  const first = await page.evaluateHandle(() => new WeakRef(window.editorPage.file.model));
  await press(page, "typed", "Enter");
  for (const value of ["Second", "Third"])
    await browser.open(workbook({ cells: { A1: { value } } }));
  const tools = await page.context().newCDPSession(page);
  await expect
    .poll(async () => {
      await tools.send("HeapProfiler.collectGarbage");
      return first.evaluate((model) => model.deref() === undefined);
    })
    .toBe(true);
});

test("a formula that can't be calculated says why, on the screen and to screen readers", async () => {
  const page = await browser.open(workbook({ cells: { A1: { formula: "=COUNT(B:B)" } } }));
  const reason = "Name the cells, such as A1:A500.";
  await cell(page, "A1").click();
  expect(await cell(page, "A1").getAttribute("aria-description")).toBe(`#ERROR!: ${reason}`);
  await page.locator(".formula-bar").getByText(reason).waitFor();
  await cell(page, "A2").click();
  expect(await page.locator(".formula-bar").getByText(reason).count()).toBe(0);
  await press(page, "=COUNT(C:C)", "Enter");
  await page.locator(".formula-bar").getByText(`A2: ${reason}`).waitFor();
});

test("a column grows for a date that is typed there", async () => {
  const page = await browser.open(workbook({ defaultColumnWidth: 6 }));
  await cell(page, "A1").click();
  await press(page, "9/30/2026", "Enter");
  expect(await cell(page, "A1").innerText()).toBe("9/30/2026");
});

test("who leaves a list of rents open overnight reads the next day's numbers", async () => {
  const { clock } = await browser.open(workbook());
  await clock.install({ time: "2027-01-08T23:50" });
  const days = { value: "", formula: "=DATE(2027,1,10)-TODAY()" };
  const page = await browser.open(workbook({ cells: { A1: days } }));
  await expect.poll(() => cell(page, "A1").innerText()).toBe("2");
  await page.evaluate(() => document.fonts.ready.then(() => {})); // they redraw the cells, too
  await clock.fastForward("10:30:00");
  await expect.poll(() => cell(page, "A1").innerText()).toBe("1");
});
