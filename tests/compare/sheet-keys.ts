// Random series of actions in small workbooks, done in a real browser and in LibreOffice Calc.
// After each action, both have the same cells and the same active one. Prints the series that
// differ, up to the action behind which they do, the shortest first.
//
// What our editor refuses is done in neither of them, and counted at the end. Copied formulas are
// pasted there as values, too, and a cut is taken back together with its paste. Left out is the rest
// that Calc does in its own way:
// - A cell keeps its number format here, whatever is typed over it. Calc changes some, and gives
//   formulas that of the cells they read, and new rows that of the row above. About one series in a
//   thousand still differs by that: a number is typed into such a row.
// - Merged cells are selected as a whole there, and the way down goes on below the column where it began.
// - A filter holds at once here, also for new rows, and ends with its heading row. There it waits to be
//   applied again.
// - Blank cells come first here when a list is sorted, and last there.
// - Enter stays within the selected cells there, and behind Tab it goes back to the first column.
//   Undo goes to the cell that it changes, and also takes back what was typed again as it stood there.
// - Formulas that have lost their cells find others there when rows or columns are inserted. And when
//   moved cells go back, formulas forget it that stand on another worksheet where those were.
//
// A number may follow with which another series begins, and one that says how many there are; or one
// series as it is printed, to do it again.

import type { Page } from "playwright-core";
import { spreadsheetInBrowser } from "../../src/screens/editors/spreadsheet/testing/spreadsheet-in-browser";
import { SheetValues } from "../../src/screens/editors/spreadsheet/values/sheet-values";
import { addresses, rangesOverlap } from "../../src/formula/cell-area";
import { type CellPosition, dataRange } from "../../src/formula/cell-address";
import { randomNumbers } from "../../src/testing/random-numbers";
import { hasContent } from "../../src/workbook/edits/cells/with-cells";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import {
  blankWorkbook,
  type WorkbookModel,
  type WorksheetCell,
  type WorksheetModel,
} from "../../src/workbook/model/workbook-model";
import { amount } from "../lib/trial";
import { typedInCalc, type TypedWorkbook } from "./lib/other-programs";

type Rows = (string | number)[][];

const list: Rows = [
  ["Name", "Count", "Paid"],
  ["Pear", 3, "yes"],
  ["Apple", 1, "no"],
  ["Fig", 4, "yes"],
  ["Lime", 2, "no"],
];
const sums: Rows = [
  ["Rate", 2, 3, "=B1+C1"],
  ["Pear", 5, "=$B$1*B2", "=SUM(B2:C2)"],
  ["Apple", 6, "=$B$1*B3", "=SUM(B3:C3)"],
  ["Fig", 1.5, "=$B$1*B4", "=SUM(B4:C4)"],
  ["Total", "=SUM(B2:B4)+Two!A1", "=SUM(C2:C4)", "=C5/B5"],
];
const elsewhere: Rows = [
  ["=SUM(One!B2:B4)", "=One!B2"],
  ["=One!$B$3*2", "=A1+B1"],
  ["=Rate*2", "=One!C$2&A$2"],
  ["=MAX(One!$B2:$C2)", "=One!A5"],
];
const paidFirst = list.map(([name, count, paid]) => [paid!, name!, count!]);
const paid = { column: 0, operator: "equal" as const, values: ["yes"] };
const workbooks: Record<string, WorkbookModel> = {
  empty: workbookOf([]),
  list: workbookOf(list),
  sums: workbookOf(sums),
  merged: workbookOf([["Fruit"], ...list], { merges: ["A1:C1"] }),
  filtered: workbookOf(paidFirst, { autoFilter: { ref: "A1:C5", columns: [paid] } }),
};

/** What is done by other means than keys, here and in Calc. */
const commands: Record<string, [here: (page: Page) => Promise<unknown>, there: string]> = {
  paste: [(page) => page.keyboard.press("Control+v"), ".uno:InsertContents?Flags:string=SVDT"],
  open: [(page) => page.locator(".active-cell").dblclick(), ".uno:SetInputMode"],
  insertRows: [press("Insert", "Insert rows above"), ".uno:InsertRowsBefore"],
  insertBelow: [press("Insert", "Insert rows below"), ".uno:InsertRowsAfter"],
  insertColumns: [press("Insert", "Insert columns left"), ".uno:InsertColumnsBefore"],
  insertRight: [press("Insert", "Insert columns right"), ".uno:InsertColumnsAfter"],
  deleteRows: [press("Insert", "Delete selected rows"), ".uno:DeleteRows"],
  deleteColumns: [press("Insert", "Delete selected columns"), ".uno:DeleteColumns"],
  sort: [press("Data", "Sort A–Z"), sorting("Col1:long=1&Ascending1:bool=true")],
  sortDown: [press("Data", "Sort Z–A"), sorting("Col1:long=1&Ascending1:bool=false")],
  sortCounts: [press("Data", "Sort A–Z"), sorting("Col1:long=2&Ascending1:bool=true")],
  merge: [press("Home", "Merge cells"), ".uno:MergeCells"],
  unmerge: [press("Insert", "Unmerge selection"), ".uno:SplitCell"],
  fillDown: [fill("down"), ".uno:FillDown"],
  fillRight: [fill("right"), ".uno:FillRight"],
  fillSeries: [series, ".uno:FillSeries?FillDir:string=B&FillCmd:string=L&FillStep:string=1"],
};

/** "@" selects some cell, "@@" draws over some cells with the mouse, and "#" is some digit. */
const actions = [
  ...["@ n e w # Enter", "@ 1 # # Enter - # . # Enter @A6", "@ n e w Backspace # Enter"],
  ...["@ 7 # # ArrowRight 8 # # ArrowDown", "@ 9 9 Escape", "@ 9 Escape n e w # ArrowRight"],
  ...["@D4 $ 1 # . 5 0 Enter", "@ 1 , 2 # 0 Enter", "@D4 1 # % Enter", "@ 1 / # / 2 0 2 7 Enter"],
  ...["@ = B 2 + # Enter", "@ = s u m ( B 1 : B # ) Enter", "@ = $ B 2 * # Tab @A6"],
  ...["@ open # Enter", "@ Delete", "@@ Delete", "@ Shift+ArrowDown Shift+ArrowRight Delete"],
  ...["@@ Control+c @ paste", "@A1:B# Control+x @C# Control+v", "@C2:D4 Control+x @E# Control+v"],
  ...[
    "@@ fillDown",
    "@@ fillRight",
    "@B2:B6 fillSeries",
    "@ Shift+ArrowRight merge",
    "@A1 unmerge",
  ],
  ...["@@ insertRows", "@@ insertBelow", "@@ insertColumns", "@@ insertRight"],
  ...["@@ deleteRows @A6", "@@ deleteColumns"],
  ...["@A1:C5 sort", "@A1:C5 sortDown", "@A2:B6 sort", "@B1:C5 sortCounts"],
  ...["Control+z @A6", "Control+z Control+z @A6", "Control+z Control+y @A6"],
  ...["Control+z Control+z Control+z Control+y Control+y @A6"],
];

const [first = "1", count = amount(300)] = process.argv.slice(2);
const random = randomNumbers(Number(first));
const below = (limit: number) => Math.floor(random() * limit);
const oneOf = <Item>(all: readonly Item[]) => all[below(all.length)]!;
const planned = first.includes(":") ? [first] : Array.from({ length: Number(count) }, randomSeries);

/** An action that was done here, and what the workbook was like then. */
type Done = { series: string; steps: string[]; state: TypedWorkbook };

const refusals = new Map<string, number>();
const browser = await spreadsheetInBrowser();
const done: Done[][] = [];
for (const each of planned) {
  const [workbook, plan] = each.split(/(?<=^\w+): /) as [string, string];
  const page = await browser.open(workbooks[workbook]!);
  const actions: Done[] = [];
  let begun = `${workbook}:`;
  for (const action of plan.split(" · ")) {
    begun += ` ${action} ·`;
    if (isApart(action, await modelOf(page))) continue;
    const { steps, refusal } = await act(page, action.split(" "));
    if (refusal) refusals.set(refusal, (refusals.get(refusal) ?? 0) + 1);
    else actions.push({ series: begun, steps, state: await typed(page) });
  }
  done.push(actions);
}
await browser.close();

const files: Record<string, Uint8Array> = {};
for (const [name, model] of Object.entries(workbooks)) files[name] = writeWorkbook(model);
const there = typedInCalc(
  files,
  done.map((actions, at) => ({
    workbook: planned[at]!.split(":")[0]!,
    actions: actions.map(({ steps }) => steps.map((step) => commands[step]?.[1] ?? step)),
  })),
);

const differing = done.flatMap((actions, at) => {
  const statesThere = there[at];
  if (!statesThere) {
    console.log(`Calc crashed: ${planned[at]}`);
    return [];
  }
  for (const [index, { series, state }] of actions.entries()) {
    const differences = differencesOf(state, statesThere[index]!);
    if (differences.length > 0) return [[series, ...differences]];
  }
  return [];
});
differing.sort(([one], [other]) => one!.length - other!.length);
for (const lines of differing) console.log(lines.join("\n     "));
for (const [refusal, times] of refusals) console.log(`Refused ${times} times: ${refusal}`);
console.log(`${differing.length} of ${planned.length} series differ`);
process.exit();

function randomSeries(): string {
  const planned = Array.from({ length: 1 + below(12) }, () =>
    oneOf(actions)
      .replace(/@@/g, () => `@${cells()}`)
      .replace(/@(?= |$)/g, () => `@${cell()}`)
      .replace(/#/g, () => String(1 + below(9)))
      .replace(/@/g, () => `@${oneOf(["One", "One", "One", "Two"])}!`),
  );
  return `${oneOf(Object.keys(workbooks))}: ${planned.join(" · ")}`;
}

function cell(column = below(4), row = 1 + below(6)) {
  return `${"ABCDEF"[column]}${row}`;
}

/** Two or three rows and columns. */
function cells() {
  const [column, row] = [below(4), 1 + below(6)];
  return `${cell(column, row)}:${cell(column + 1 + below(2), row + 1 + below(2))}`;
}

/** Whether Calc does this in its own way there: see above. */
function isApart(action: string, model: WorkbookModel): boolean {
  return [...action.matchAll(/@(\w+)!(\S+) (\S+)/g)].some(([, name, ref, step = ""]) => {
    const { cells, merges = [], autoFilter } = model.sheets.find((sheet) => sheet.name === name)!;
    const { start, end } = dataRange(ref!);
    const cellsTo = (row: number, col: number) =>
      [...addresses({ start, end: { row, col } })].map((address) => cells[address]);
    const isTyped = step.length === 1 || step === "open";

    const isMerged = merges.some((merge) => rangesOverlap(dataRange(merge), { start, end }));
    if (step === "unmerge") return !isMerged;
    if (isMerged && !isTyped) return true;
    if (merges.length > 0 && /^(paste|Control\+v)/.test(step)) return true;
    if (step === "Control+v") return hasFormulas(model, name!, start);
    const isHiding = autoFilter?.columns.some(({ column }) => column >= start.col);
    if (isHiding || (autoFilter && /^(sort|insert(Rows|Below)|paste)/.test(step))) return true;
    if (autoFilter && step === "deleteRows" && start.row <= dataRange(autoFilter.ref).start.row)
      return true;
    if (step.startsWith("sort")) return !cellsTo(end.row, start.col).every(hasContent);
    if (step.startsWith("insert")) return JSON.stringify(model).includes("#REF!");
    if (step === "fillSeries") return cellsTo(start.row, start.col).some((cell) => cell?.formula);
    return isTyped && cellsTo(end.row + 1, end.col + 1).some((cell) => cell?.format);
  });
}

/** Whether formulas of the other worksheet stand where cells are moved to on this one. */
function hasFormulas({ sheets }: WorkbookModel, sheet: string, { row, col }: CellPosition) {
  const { cells } = sheets.find(({ name }) => name !== sheet)!;
  const area = { start: { row, col }, end: { row: row + 8, col: col + 1 } };
  return [...addresses(area)].some((address) => cells[address]?.formula);
}

/** Gives the steps that were done, or the sentence with which they were refused. */
async function act(page: Page, planned: readonly string[]) {
  const before = await page.evaluateHandle(() => {
    window.editorPage.messages = [];
    return window.editorPage.file.model;
  });
  const steps: string[] = [];
  let refusal: string | undefined;
  for (const step of planned) {
    if (step.startsWith("@")) {
      if (!(await select(page, step.slice(1)))) refusal = "(a cell that doesn't show)";
    } else if (commands[step]) await commands[step][0](page);
    else await page.keyboard.press(step);
    steps.push(step);
    while (/^Control\+[zy]$/.test(step) && (await hasCutCells(page)))
      await page.keyboard.press(step);
    // Without cut cells, something older would be pasted.
    if (refusal || (step === "Control+x" && (await page.locator(".cut").count()) === 0)) break;
  }
  refusal ??= await page.evaluate(async (before) => {
    await window.editorPage.flush?.();
    const { file, messages } = window.editorPage;
    const inDialog = document.querySelector("dialog [role=alert]")?.textContent;
    return file.model === before ? (inDialog ?? messages.find(Boolean)) : undefined;
  }, before);
  if (refusal) await page.keyboard.press("Escape");
  return { steps, refusal };
}

/** Undo and redo also lead to the time between a cut and its paste. */
async function hasCutCells(page: Page): Promise<boolean> {
  for (const name of ["One", "Two"]) {
    await page.getByRole("button", { name, exact: true }).click();
    if ((await page.locator(".cut").count()) > 0) return true;
  }
  return false;
}

/** Draws over the cells with the mouse. False where one of them doesn't show. */
async function select(page: Page, place: string): Promise<boolean> {
  const [sheet, range] = place.split("!") as [string, string];
  const tab = page.getByRole("button", { name: sheet, exact: true });
  if (!(await tab.getAttribute("aria-current"))) await tab.click();
  const corners = range.split(":").map((address) => page.locator(`[data-cell="${address}"]`));
  for (const corner of corners) if ((await corner.count()) === 0) return false;
  await corners[0]!.hover();
  await page.mouse.down();
  await corners.at(-1)!.hover();
  await page.mouse.up();
  return true;
}

function press(tab: string, name: string) {
  return async (page: Page) => {
    await page.getByRole("button", { name: tab, exact: true }).click();
    await page.getByRole("button", { name, exact: true }).click();
  };
}

function fill(direction: string) {
  return async (page: Page) => {
    await page.getByRole("button", { name: "Home", exact: true }).click();
    await page.getByRole("combobox", { name: "Fill selection" }).selectOption(direction);
  };
}

/** Each column goes on from its first number. */
async function series(page: Page) {
  await press("Home", "Series…")(page);
  await page.getByRole("dialog").getByText("Fill series", { exact: true }).last().click();
}

function sorting(by: string) {
  return `.uno:DataSort?ByRows:bool=true&HasHeader:bool=true&NaturalSort:bool=true&${by}`;
}

function modelOf(page: Page): Promise<WorkbookModel> {
  return page.evaluate(() => window.editorPage.file.model as WorkbookModel);
}

async function typed(page: Page): Promise<TypedWorkbook> {
  const model = await modelOf(page);
  const active = page.locator(".active-cell");
  const at = (await active.count()) > 0 ? (await active.getAttribute("aria-label"))! : "hidden";
  const cells: TypedWorkbook["cells"] = {};
  for (const [index, { name, merges = [] }] of model.sheets.entries()) {
    const values = new SheetValues(model, index, { editable: true });
    for (const [address, { formula }] of Object.entries(values.sheet.cells)) {
      const text = values.text(address);
      const value = values.number(address) ?? text;
      if (formula || text) cells[`${name} ${address}`] = { formula, value, text };
    }
    for (const merge of merges)
      if (`${name} ${merge.split(":")[0]}` in cells)
        cells[`${name} ${merge}`] = { value: "merged", text: "" };
  }
  return { at, cells };
}

function differencesOf(here: TypedWorkbook, there: TypedWorkbook): string[] {
  const [one, other] = [told(here), told(there)];
  const places = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...places]
    .filter((place) => one[place] !== other[place])
    .map((place) => `${place}: ${one[place] ?? "nothing"}, there ${other[place] ?? "nothing"}`);
}

/** Formats only by their signs, such as $ and %: how many decimals there are is each program's own. */
function told({ at, cells }: TypedWorkbook): Record<string, string> {
  const result: Record<string, string> = { at };
  for (const [address, { formula: written, value, text }] of Object.entries(cells)) {
    // 'One'!B2 is One!B2, and B2 on that worksheet.
    const ownSheet = `${address.split(" ")[0]}!`;
    const formula = written?.replaceAll("'", "").replaceAll(ownSheet, "").toUpperCase();
    const content = typeof value === "number" ? String(Number(value.toPrecision(12))) : value;
    const isError = /^(#|Err:)/.test(content);
    const signs = typeof value === "number" && !formula ? text.replace(/[-\d.,]+/g, "") : "";
    result[address] = formula?.includes("#REF!")
      ? "a formula without its cells"
      : [formula, isError ? "an error" : content, signs].filter(Boolean).join(" ");
  }
  return result;
}

function workbookOf(rows: Rows, more: Partial<WorksheetModel> = {}): WorkbookModel {
  const { sheets, ...model } = blankWorkbook();
  const sheet = (name: string, rows: Rows) => ({ ...sheets[0]!, name, cells: cellsOf(rows) });
  const rate = { name: "Rate", sheet: "One", ref: "B1" };
  const both = [{ ...sheet("One", rows), ...more }, sheet("Two", elsewhere)];
  return { ...model, sheets: both, namedRanges: [rate] };
}

function cellsOf(rows: Rows): WorksheetModel["cells"] {
  const cells = rows.flatMap((row, at) =>
    row.map((content, column) => [`${"ABCD"[column]}${at + 1}`, cellOf(content)] as const),
  );
  return Object.fromEntries(cells);
}

function cellOf(content: string | number): WorksheetCell {
  if (typeof content === "number") return { value: content, type: "number" };
  return content.startsWith("=") ? { formula: content } : { value: content, type: "text" };
}
