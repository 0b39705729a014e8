// Random series of actions in small worksheets, done in a real browser and in LibreOffice Calc.
// Afterwards both have the same cells. Prints the series that differ, the shortest first.
//
// Left out is what Calc does in its own way: copied formulas stay formulas, Enter stays within the
// selected cells, undo goes to the cell that it changes, a selection takes merged cells in whole, and
// filtered rows stay until the filter is applied again. About one series in a hundred still differs:
// Calc guesses whether a list has a heading, takes back a cut in two steps, and shows an amount that
// is typed over a date as an amount.
//
// A number may follow with which another series begins, and one that says how many there are.

import type { Page } from "playwright-core";
import { spreadsheetInBrowser } from "../../src/screens/editors/spreadsheet/testing/spreadsheet-in-browser";
import { SheetValues } from "../../src/screens/editors/spreadsheet/values/sheet-values";
import { randomNumbers } from "../../src/testing/random-numbers";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import {
  blankWorkbook,
  type WorkbookModel,
  type WorksheetCell,
  type WorksheetModel,
} from "../../src/workbook/model/workbook-model";
import { typedInCalc, type TypedWorksheet } from "./lib/other-programs";

const list = [
  ["Name", "Count", "Paid"],
  ["Pear", 3, "yes"],
  ["Apple", 1, "no"],
  ["Fig", 4, "yes"],
  ["Lime", 2, "no"],
];
const sums = [
  ["Rate", 2, 3, "=B1+C1"],
  ["Pear", 5, "=$B$1*B2", "=SUM(B2:C2)"],
  ["Apple", 6, "=$B$1*B3", "=SUM(B3:C3)"],
  ["Fig", 1.5, "=$B$1*B4", "=SUM(B4:C4)"],
  ["Total", "=SUM(B2:B4)", "=SUM(C2:C4)", "=C5/B5"],
];
const paid = { column: 2, operator: "equal" as const, values: ["yes"] };
const workbooks = {
  empty: workbookOf([]),
  list: workbookOf(list),
  sums: workbookOf(sums),
  merged: workbookOf([["Fruit"], ...list], { merges: ["A1:C1"] }),
  filtered: workbookOf(list, { autoFilter: { ref: "A1:C5", columns: [paid] } }),
};

/** Each begins in some cell. "@" selects another one. */
const inCells = [
  ...[
    "n e w Enter",
    "1 2 Enter - 3 . 5 Enter",
    "n e w Backspace x Enter",
    "7 ArrowRight 8 ArrowDown",
  ],
  ...["$ 1 2 . 5 0 Enter", "1 , 2 5 0 Enter", "1 5 % Enter", "1 / 5 / 2 0 2 7 Enter"],
  ...["= B 2 + 1 Enter", "= s u m ( B 2 : B 4 ) Enter", "= $ B 2 * 2 Tab"],
  ...["9 9 Escape", "9 Escape n e w ArrowRight", "Delete", "Control+x @ Control+v"],
  ...["Control+z @", "Control+z Control+z @", "Control+z Control+y @"],
];
const inBlocks = [
  "Shift+ArrowDown Shift+ArrowDown Delete",
  "Shift+ArrowDown Control+c Control+v",
  "Shift+ArrowDown Shift+ArrowRight Control+c @ Control+v",
  "Shift+ArrowDown Shift+ArrowRight Control+x @ Control+v",
  "Shift+ArrowDown Shift+ArrowDown .uno:FillDown",
  "Shift+ArrowRight .uno:FillRight",
  ...[".uno:InsertRowsBefore", "Shift+ArrowDown .uno:InsertRowsBefore", ".uno:InsertColumnsBefore"],
  ...[".uno:DeleteRows", "Shift+ArrowDown .uno:DeleteRows", ".uno:DeleteColumns"],
];
const ofLists = ["@A1:C5 .uno:SortAscending", "@A1:C5 .uno:SortDescending"];

const commands: Record<string, (page: Page) => Promise<unknown>> = {
  InsertRowsBefore: (page) => press(page, "Insert", "Insert rows above"),
  InsertColumnsBefore: (page) => press(page, "Insert", "Insert columns left"),
  DeleteRows: (page) => press(page, "Insert", "Delete selected rows"),
  DeleteColumns: (page) => press(page, "Insert", "Delete selected columns"),
  SortAscending: (page) => press(page, "Data", "Sort A–Z"),
  SortDescending: (page) => press(page, "Data", "Sort Z–A"),
  FillDown: (page) => fill(page, "down"),
  FillRight: (page) => fill(page, "right"),
};

const [seed = "1", count = "300"] = process.argv.slice(2);
const random = randomNumbers(Number(seed));
const oneOf = <Item>(all: readonly Item[]) => all[Math.floor(random() * all.length)]!;

const series = Array.from({ length: Number(count) }, () => {
  const workbook = oneOf(Object.keys(workbooks) as (keyof typeof workbooks)[]);
  const isPlain = workbook !== "merged" && workbook !== "filtered";
  const actions = [
    ...inCells,
    ...(isPlain ? inBlocks : []),
    ...(workbook === "list" ? ofLists : []),
  ];
  const [columns, rows] =
    workbook === "filtered" ? ["AD", [1, 2, 4, 6]] : ["ABCD", [2, 3, 4, 5, 6]];
  const steps = Array.from({ length: 1 + Math.floor(random() * 4) }, () => `@ ${oneOf(actions)}`)
    .flatMap((action) => action.split(" "))
    .map((step) => (step === "@" ? `@${oneOf([...columns])}${oneOf(rows)}` : step));
  return { workbook, steps };
});

const files: Record<string, Uint8Array> = {};
for (const [name, model] of Object.entries(workbooks)) files[name] = writeWorkbook(model);
const typedThere = typedInCalc(files, series);

const browser = await spreadsheetInBrowser();
const differing: { steps: string[]; told: string }[] = [];
for (const [at, { workbook, steps }] of series.entries()) {
  const page = await browser.open(workbooks[workbook]);
  for (const step of steps)
    if (step.startsWith("@")) await select(page, step.slice(1));
    else if (step.startsWith(".uno:")) await commands[step.slice(5)]!(page);
    else await page.keyboard.press(step);
  const [here, there] = [told(await typed(page)), told(typedThere[at]!)];
  const messages = await page.evaluate(() => window.editorPage.messages.filter(Boolean));
  if (messages.some((message) => message.startsWith("Formulas were pasted as"))) continue;
  const differences = [...new Set([...Object.keys(here), ...Object.keys(there)])]
    .filter((place) => here[place] !== there[place])
    .map((place) => `${place}: ${here[place] ?? "nothing"}, there ${there[place] ?? "nothing"}`);
  const lines = [`${workbook}: ${steps.join(" ")}`, ...messages, ...differences];
  if (differences.length > 0) differing.push({ steps, told: lines.join("\n     ") });
}
differing.sort((one, other) => one.steps.length - other.steps.length);
for (const { told } of differing) console.log(told);
console.log(`${differing.length} of ${count} series differ`);
await browser.close();
process.exit();

function workbookOf(
  rows: (string | number)[][],
  more: Partial<WorksheetModel> = {},
): WorkbookModel {
  const cells = rows.flatMap((row, at) =>
    row.map((content, column) => [`${"ABCD"[column]}${at + 1}`, cellOf(content)] as const),
  );
  const { sheets, ...model } = blankWorkbook();
  return { ...model, sheets: [{ ...sheets[0]!, cells: Object.fromEntries(cells), ...more }] };
}

function cellOf(content: string | number): WorksheetCell {
  if (typeof content === "number") return { value: content, type: "number" };
  return content.startsWith("=") ? { formula: content } : { value: content, type: "text" };
}

async function select(page: Page, range: string) {
  const [first, last] = range.split(":");
  await page.locator(`[data-cell="${first}"]`).click();
  if (last) await page.locator(`[data-cell="${last}"]`).click({ modifiers: ["Shift"] });
}

async function press(page: Page, tab: string, name: string) {
  await page.getByRole("button", { name: tab, exact: true }).click();
  await page.getByRole("button", { name, exact: true }).click();
}

async function fill(page: Page, direction: string) {
  await page.getByRole("button", { name: "Home", exact: true }).click();
  await page.getByRole("combobox", { name: "Fill selection" }).selectOption(direction);
}

async function typed(page: Page): Promise<TypedWorksheet> {
  const { at = "hidden", model } = await page.evaluate(async () => {
    await window.editorPage.flush?.();
    const { dataset } = document.querySelector<HTMLElement>(".active-cell") ?? {};
    return { at: dataset?.cell, model: window.editorPage.file.model as WorkbookModel };
  });
  const values = new SheetValues(model, 0, { editable: true });
  const cells: TypedWorksheet["cells"] = {};
  for (const [address, { formula }] of Object.entries(values.sheet.cells)) {
    const text = values.text(address);
    if (formula || text) cells[address] = { formula, value: values.number(address) ?? text, text };
  }
  return { at, cells };
}

/** Formats only by their signs, such as $ and %: how many decimals there are is each program's own. */
function told({ at, cells }: TypedWorksheet): Record<string, string> {
  const result: Record<string, string> = { at };
  for (const [address, { formula, value, text }] of Object.entries(cells)) {
    const content = typeof value === "number" ? String(Number(value.toPrecision(12))) : value;
    const isError = /^(#|Err:)/.test(content);
    const signs = typeof value === "number" && !formula ? text.replace(/[-\d.,]+/g, "") : "";
    result[address] = formula?.includes("#REF!")
      ? "a formula without its cells"
      : [formula?.toUpperCase(), isError ? "an error" : content, signs].filter(Boolean).join(" ");
  }
  return result;
}
