import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { WorksheetModel } from "../../../../workbook/model/workbook-model";
import { spreadsheetInBrowser, type SpreadsheetInBrowser } from "../testing/spreadsheet-in-browser";

let browser: SpreadsheetInBrowser;
beforeAll(async () => void (browser = await spreadsheetInBrowser()));
afterAll(() => browser.close());

const open = (sheet: Partial<WorksheetModel>) =>
  browser.open({ kind: "workbook", sheets: [{ name: "Sheet1", cells: {}, ...sheet }] });
const cell = (page: Page, address: string) => page.locator(`[data-cell="${address}"]`);

const stored = (page: Page) =>
  page.evaluate(() => window.editorPage.file.model.sheets[0] as WorksheetModel);

async function scrollTo(page: Page, top: number, left = 0) {
  const grid = page.getByRole("grid");
  await grid.evaluate((element, [top, left]) => element.scrollTo({ top, left }), [top, left]);
  await page.evaluate(() => new Promise(requestAnimationFrame));
}

/** What lies on top in the middle of the cell: the cell itself, unless something covers it. */
const isInSight = (page: Page, address: string) =>
  cell(page, address).evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });

test("keys keep the active cell in sight and tell where it is", async () => {
  const page = await open({
    cells: { A1: { value: "Kind" }, B5: { value: 7, type: "number" } },
    freezeTopRow: true,
    rowHeights: { 1: 90, 15: 300 },
  });
  await cell(page, "B1").click();
  const walk = [...Array<string>(20).fill("ArrowDown"), ...Array<string>(16).fill("ArrowUp")];
  for (const key of walk) {
    await page.keyboard.press(key);
    await page.evaluate(() => new Promise(requestAnimationFrame));
    const address = await page.locator(".formula-bar strong").textContent();
    expect([address, await isInSight(page, address!)]).toEqual([address, true]);
  }
  const active = await page.getByRole("grid").getAttribute("aria-activedescendant");
  const read = await page.evaluate((id) => {
    const element = document.getElementById(id!)!;
    const row = element.closest("[aria-rowindex]")!;
    const { ariaLabel, ariaColIndex } = element;
    const description = element.getAttribute("aria-description");
    // Screen readers count the cells of both rows to find the letter above one.
    const cellsOf = (row: Element) => [...row.querySelectorAll("[role$=header], [role=gridcell]")];
    const letter = cellsOf(document.querySelector("thead")!)[cellsOf(row).indexOf(element)];
    return [letter?.textContent, ariaLabel, row.ariaRowIndex, ariaColIndex, description];
  }, active);
  expect(read).toEqual(["B", "Sheet1 B5", "5", "2", "7"]);
});

test("a number, date or time shows all of its characters or none, but for free decimals", async () => {
  const wrap = { wrap: true };
  const page = await open({
    cells: {
      A1: { value: "1234567890", type: "number" }, // reaches into the padding at the right
      A2: { value: "12345678901", type: "number" },
      A3: { value: "12345678901", type: "number", format: wrap },
      A4: { formula: "=10^10+1" },
      A5: { value: "45000", type: "number", format: { numberFormat: "date", size: 20 } },
      A6: { value: "12345678901", type: "text" },
      A7: { value: "12345678901", type: "number" },
      A8: { value: "12345678901", type: "number", format: { font: "Times New Roman" } }, // narrow
      A9: { formula: "=20/3" },
      A10: { formula: "=20/3", format: { numberFormat: "custom", formatCode: "0.000000000" } },
      A11: { formula: '="a text of some length"', value: "1", type: "number" }, // held a number
      A12: { formula: "=C1*3000" }, // takes thousands separators, if there is room
      C1: { value: 2500.5, type: "number", format: { numberFormat: "accounting" } },
    },
    columnWidths: { A: 10 },
    merges: ["A7:B7"],
  });
  const column = ["A1", "A2", "A3", "A4", "A5", "A6", "A7", "A8", "A9", "A10", "A11", "A12"];
  const shown = () => Promise.all(column.map((address) => cell(page, address).textContent()));
  const number = "12345678901";
  const expected = [
    ...["1234567890", "####", "####", "####", "####", number, number, number],
    ...["6.66666667", "####", "a text of some length", "7501500"],
  ];
  await expect.poll(shown).toEqual(expected); // once its font has arrived
  expect(await cell(page, "A2").getAttribute("aria-description")).toBe(number);
});

test("the first and the last row of a full worksheet can be reached and edited", async () => {
  const page = await open({
    cells: { A1: { value: "First" }, A1048576: { value: "Last" } },
    defaultRowHeight: 60,
  });
  await scrollTo(page, 1e9);
  await cell(page, "A1048576").click();
  await page.keyboard.type("End\n");
  await page.keyboard.press("ArrowUp");
  expect(await isInSight(page, "A1048575")).toBe(true);
  await scrollTo(page, 0);
  expect(await cell(page, "A1").textContent()).toBe("First");
  expect((await stored(page)).cells).toMatchObject({ A1048576: { value: "End" } });
});

test("rows that stay in view are not drawn anew while scrolling", async () => {
  const page = await open({ cells: { A100: { value: 1 } } });
  const row = await cell(page, "A20").elementHandle();
  await scrollTo(page, 300);
  expect(await cell(page, "A1").count()).toBe(0);
  expect(await row!.evaluate((element) => element.isConnected)).toBe(true);
});

test("a text goes on where it was begun, though its cell is scrolled away", async () => {
  const page = await open({});
  await cell(page, "B2").click();
  await page.keyboard.type("one ");
  await scrollTo(page, 1500, 1500);
  await page.keyboard.type("text\n");
  await scrollTo(page, 0);
  expect(await cell(page, "B2").textContent()).toBe("one text");
});

test("the first letter brings its cell back into sight", async () => {
  const page = await open({});
  await scrollTo(page, 1500, 1500);
  await page.keyboard.type("a");
  const place = await page.getByRole("grid").evaluate((grid) => [grid.scrollTop, grid.scrollLeft]);
  expect(place).toEqual([0, 0]);
});

test("a cell that shows in part comes into sight as it is typed into, and no further", async () => {
  const page = await open({});
  await scrollTo(page, 45);
  const { x, y, height } = (await cell(page, "B2").boundingBox())!;
  await page.mouse.click(x + 9, y + height - 4);
  await page.keyboard.type("a");
  expect(await page.getByRole("grid").evaluate((grid) => grid.scrollTop)).toBe(30);
});

test("a text that is typed on after a look around comes back below the letters", async () => {
  const page = await open({});
  await cell(page, "C3").click();
  await page.keyboard.type("=B2+");
  await scrollTo(page, 1500);
  await page.keyboard.type("B4");
  const bottom = async (role: "columnheader" | "textbox", name: string) => {
    const { y, height } = (await page.getByRole(role, { name, exact: true }).boundingBox())!;
    return y + height;
  };
  const letters = await bottom("columnheader", "C");
  await expect.poll(() => bottom("textbox", "Edit Sheet1 C3")).toBeGreaterThan(letters + 9);
});

test("a text is typed over its cell, in the letters of the cell", async () => {
  const format = { font: "Times New Roman", size: 20, bold: true, align: "right" } as const;
  const page = await open({ cells: { B1: { value: "old", format } }, freezeTopRow: true });
  await scrollTo(page, 600);
  await cell(page, "B1").dblclick();
  await scrollTo(page, 900);
  const look = (element: Element) => {
    const { fontFamily, fontSize, fontWeight, textAlign } = getComputedStyle(element);
    const { left, top } = element.getBoundingClientRect();
    return { fontFamily, fontSize, fontWeight, textAlign, left, top };
  };
  const editor = page.getByRole("textbox", { name: "Edit Sheet1 B1" });
  expect(await editor.evaluate(look)).toEqual(await cell(page, "B1").evaluate(look));
});

test("an input method begins a cell edit with its first characters", async () => {
  const page = await open({ cells: { B2: { value: "old" } } });
  await cell(page, "B2").click();
  const input = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    input.send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  await compose("に");
  await compose("日");
  const editor = page.getByRole("textbox", { name: "Edit Sheet1 B2" });
  expect(await editor.inputValue()).toBe("日");
  await input.send("Input.insertText", { text: "日本" });
  await page.keyboard.type("!\n");
  expect(await cell(page, "B2").textContent()).toBe("日本!");
});

test("cells show merges, formats, icons, bars and notes", async () => {
  const number = (value: number) => ({ value, type: "number" as const });
  const page = await open({
    cells: {
      A1: { value: "Heading", note: { author: "Ada", text: "Check" } },
      ...{ A2: number(-10), A3: number(10), B2: number(1), B3: number(3), D2: number(7) },
    },
    merges: ["A1:C1"],
    conditionalFormats: [
      { ref: "A2:A3", kind: "dataBar", colors: ["#2b58c4"] },
      { ref: "B2:B3", kind: "iconSet", iconSet: "3Flags", reverse: false, showValue: false },
      { ref: "D2", operator: "equal", values: ["7"], format: { fill: "#ffe08a" } },
    ],
  });
  expect(await cell(page, "A1").evaluate((element: HTMLTableCellElement) => element.colSpan)).toBe(
    3,
  );
  expect(await cell(page, "A1").getAttribute("title")).toBe("Ada: Check");
  expect(await cell(page, "B1").count()).toBe(0);
  const image = (address: string) =>
    cell(page, address).evaluate((element) => getComputedStyle(element).backgroundImage);
  expect(await image("A2")).toContain("rgba(43, 88, 196, 0.333) 0%, rgba(43, 88, 196, 0.333) 50%");
  expect(await image("A3")).toContain(
    "rgba(43, 88, 196, 0.333) 50%, rgba(43, 88, 196, 0.333) 100%",
  );
  expect(await cell(page, "B3").textContent()).toBe("");
  const icon = cell(page, "B3").getByRole("img");
  expect(await icon.getAttribute("alt")).toMatch(/: 3 of 3, value 3$/);
  expect(await icon.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(16);
  expect(
    await cell(page, "D2").evaluate((element) => getComputedStyle(element).backgroundColor),
  ).toBe("rgb(255, 224, 138)");
});

test("a text that is far longer than its cell is drawn in part", async () => {
  const page = await open({ cells: { A2: { value: `one \n two${"!".repeat(32_000)}` } } });
  const drawn = await cell(page, "A2").textContent();
  expect(drawn).toMatch(/^one {2}two!{9000,9999}$/);
});

test("the mouse selects, and sets sizes by the edges of letters and numbers", async () => {
  const page = await open({});
  const drag = async (from: { x: number; y: number }, by: { x: number; y: number }) => {
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(from.x + by.x, from.y + by.y, { steps: 4 });
    await page.mouse.up();
  };
  const box = async (address: string) => (await cell(page, address).boundingBox())!;

  const { x, y } = await box("C5");
  await drag({ x: x + 9, y: y + 9 }, { x: -124, y: -60 });
  expect(await page.locator(".range-selected").count()).toBe(6);
  expect(await page.locator(".formula-bar strong").textContent()).toBe("C5");

  const letters = (await page.getByRole("columnheader", { name: "B", exact: true }).boundingBox())!;
  await drag({ x: letters.x + letters.width - 2, y: letters.y + 9 }, { x: 40, y: 0 });
  const numbers = (await page.getByRole("rowheader", { name: "2", exact: true }).boundingBox())!;
  await drag({ x: numbers.x + 9, y: numbers.y + numbers.height - 2 }, { x: 0, y: 20 });
  expect(await box("B2")).toMatchObject({ width: 164, height: 50 });
  const { columnWidths, rowHeights } = await stored(page);
  expect({ columnWidths, rowHeights }).toEqual({
    columnWidths: { B: 19 },
    rowHeights: { 2: 37.5 },
  });
});
