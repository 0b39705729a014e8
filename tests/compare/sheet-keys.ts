// Random series of actions in small workbooks, done in a real browser and in LibreOffice Calc.
// After each action, both have the same cells and the same active one. Prints the series that
// differ, up to the action behind which they do, the shortest first.
//
// What our editor refuses is done in neither of them, and counted at the end.
//
// A number may follow with which another series begins, and one that says how many there are.

import type { Page } from "playwright-core";
import { spreadsheetInBrowser } from "../../src/screens/editors/spreadsheet/testing/spreadsheet-in-browser";
import { SheetValues } from "../../src/screens/editors/spreadsheet/values/sheet-values";
import { addresses, rangesOverlap } from "../../src/formula/cell-area";
import { dataRange } from "../../src/formula/cell-address";
import { randomNumbers } from "../../src/testing/random-numbers";
import { hasContent } from "../../src/workbook/edits/cells/with-cells";
import { isDateNumberFormat, isPercentFormat } from "../../src/workbook/formats/number-format";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import {
  blankWorkbook,
  type WorkbookModel,
  type WorksheetCell,
  type WorksheetModel,
} from "../../src/workbook/model/workbook-model";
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
  ["Total", "=SUM(B2:B4)", "=SUM(C2:C4)", "=C5/B5+Two!B1"],
];
const elsewhere: Rows = [
  ["Sum", "=SUM(One!B2:B4)", "=One!B2"],
  ["Twice", "=One!$B$3*2", "=B1+C1"],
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
  insertColumns: [press("Insert", "Insert columns left"), ".uno:InsertColumnsBefore"],
  deleteRows: [press("Insert", "Delete selected rows"), ".uno:DeleteRows"],
  deleteColumns: [press("Insert", "Delete selected columns"), ".uno:DeleteColumns"],
  sort: [press("Data", "Sort A–Z"), sorting(true)],
  sortDown: [press("Data", "Sort Z–A"), sorting(false)],
  merge: [press("Home", "Merge cells"), ".uno:MergeCells"],
  unmerge: [press("Insert", "Unmerge selection"), ".uno:SplitCell"],
  fillDown: [fill("down"), ".uno:FillDown"],
  fillRight: [fill("right"), ".uno:FillRight"],
  fillUp: [fill("up"), ".uno:FillUp"],
};

/** "@" selects some cell, "@@" draws over some cells with the mouse, and "#" is some digit. */
const actions = [
  ...["@ n e w # Enter", "@ 1 # # Enter - # . # Enter", "@ n e w Backspace # Enter"],
  ...["@ 7 # ArrowRight 8 # ArrowDown", "@ 9 9 Escape", "@ 9 Escape n e w # ArrowRight"],
  ...["@ $ 1 # . 5 0 Enter", "@ 1 , 2 # 0 Enter", "@D4 1 # % Enter", "@ 1 / # / 2 0 2 7 Enter"],
  ...[
    "@ = B 2 + # Enter",
    "@ = s u m ( B 1 : B # ) Enter",
    "@ = $ B 2 * # Tab @",
    "@ open # Enter",
  ],
  ...["@ Delete", "@@ Delete", "@ Shift+ArrowDown Shift+ArrowRight Delete"],
  ...["@@ Control+c @ paste", "@@ Control+x @ Control+v", "@@ Control+x @ Control+v"],
  ...["@@ fillDown", "@@ fillRight", "@@ fillUp", "@ Shift+ArrowRight merge", "@@ unmerge"],
  ...["@@ insertRows", "@@ insertColumns", "@@ deleteRows @", "@@ deleteColumns"],
  ...["@A1:C5 sort", "@A1:C5 sortDown", "@A2:B6 sort"],
  ...["Control+z @", "Control+z Control+z @", "Control+z Control+y @"],
  ...["Control+z Control+z Control+z Control+y Control+y @"],
];

const [first = "1", count = "300"] = process.argv.slice(2);
const random = randomNumbers(Number(first));
const below = (limit: number) => Math.floor(random() * limit);
const oneOf = <Item>(all: readonly Item[]) => all[below(all.length)]!;
const series = first.includes(":") ? [first] : Array.from({ length: Number(count) }, randomSeries);

/** An action that was done here, and what the workbook was like then. */
type Done = { series: string; steps: string[]; state: TypedWorkbook };

const refusals = new Map<string, number>();
const browser = await spreadsheetInBrowser();
const done: Done[][] = [];
for (const each of series) {
  const [workbook, planned] = each.split(/(?<=^\w+): /) as [string, string];
  const page = await browser.open(workbooks[workbook]!);
  const actions: Done[] = [];
  let begun = `${workbook}:`;
  for (const action of planned.split(" · ")) {
    begun += ` ${action}`;
    begun += " ·";
    if (isApart(action, await modelOf(page))) continue;
    const { steps, refusal } = await act(page, action.split(" "));
    if (refusal) refusals.set(refusal, (refusals.get(refusal) ?? 0) + 1);
    else if (steps) actions.push({ series: begun, steps, state: await typed(page) });
  }
  done.push(actions);
}
await browser.close();

const files: Record<string, Uint8Array> = {};
for (const [name, model] of Object.entries(workbooks)) files[name] = writeWorkbook(model);
const there = typedInCalc(
  files,
  done.map((actions, at) => ({
    workbook: series[at]!.split(":")[0]!,
    actions: actions.map(({ steps }) => steps.map((step) => commands[step]?.[1] ?? step)),
  })),
);

const differing = done.flatMap((actions, at) => {
  for (const [index, { series, state }] of actions.entries()) {
    const differences = differencesOf(state, there[at]![index]!);
    if (differences.length > 0) return [[series, ...differences]];
  }
  return [];
});
differing.sort(([one], [other]) => one!.length - other!.length);
for (const lines of differing) console.log(lines.join("\n     "));
for (const [refusal, times] of refusals) console.log(`Refused ${times} times: ${refusal}`);
console.log(`${differing.length} of ${series.length} series differ`);
process.exit();

function randomSeries(): string {
  const planned = Array.from({ length: 1 + below(8) }, () => {
    const sheet = oneOf(["One", "One", "One", "Two"]);
    return oneOf(actions)
      .replace(/@@/g, () => `@${cells()}`)
      .replace(/@(?= |$)/g, () => `@${cell()}`)
      .replace(/#/g, () => String(1 + below(9)))
      .replaceAll("@", `@${sheet}!`);
  });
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
/** Whether Calc does this in its own way there. */
function isApart(action: string, { sheets }: WorkbookModel): boolean {
  return [...action.matchAll(/@(\w+)!(\S+) (\S+)/g)].some(([, name, ref, step]) => {
    const { cells, merges = [], autoFilter } = sheets.find((sheet) => sheet.name === name)!;
    const { start, end } = dataRange(ref!);
    const overlaps = (other: string) => rangesOverlap(dataRange(other), { start, end });
    const cellsTo = (row: number, col: number) =>
      [...addresses({ start, end: { row, col } })].map((address) => cells[address]);
    const isTyped = step!.length === 1;

    const isMerged = merges.some(overlaps);
    if (step === "unmerge") return !isMerged;
    if (isMerged && !isTyped) return true;
    const isHiding = autoFilter?.columns.some(({ column }) => column >= start.col);
    if (isHiding || (autoFilter && /^(sort|insertRows|paste)/.test(step!))) return true;
    if (step!.startsWith("sort")) return !cellsTo(end.row, start.col).every(hasContent);
    if (step!.startsWith("insert")) return JSON.stringify(sheets).includes("#REF!");
    const reached = cellsTo(end.row + 1, end.col + 1);
    return (
      isTyped &&
      reached.some((cell) => isDateNumberFormat(cell?.format) || isPercentFormat(cell?.format))
    );
  });
}

/** Gives the steps that were done, or the sentence with which they were refused. */
async function act(page: Page, planned: readonly string[]) {
  const before = await page.evaluateHandle(() => {
    window.editorPage.messages = [];
    return window.editorPage.file.model;
  });
  const steps: string[] = [];
  for (const step of planned) {
    if (step.startsWith("@")) {
      if (!(await select(page, step.slice(1)))) return {};
    } else if (commands[step]) await commands[step][0](page);
    else await page.keyboard.press(step);
    steps.push(step);
    while (/^Control\+[zy]$/.test(step) && (await hasCutCells(page))) {
      await page.keyboard.press(step);
      steps.push(step);
    }
    // What was refused is not on the clipboard, so something older would be pasted.
    if (step === "Control+x" && (await page.locator(".cut").count()) === 0) break;
  }
  const refusal = await page.evaluate(async (before) => {
    await window.editorPage.flush?.();
    const { file, messages } = window.editorPage;
    return file.model === before ? messages.find(Boolean) : undefined;
  }, before);
  if (refusal) await page.keyboard.press("Escape");
  return { steps, refusal };
}

/** Undo and redo also lead to the time between a cut and its paste, when Calc has its cells nowhere. */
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

function sorting(isAscending: boolean) {
  return `.uno:DataSort?ByRows:bool=true&HasHeader:bool=true&IncludeAttribs:bool=true&NaturalSort:bool=true&Col1:long=1&Ascending1:bool=${isAscending}`;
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
    .filter(
      (place) =>
        one[place] !== other[place] && !/[A-Z]#REF!/.test(there.cells[place]?.formula ?? ""),
    )
    .map((place) => `${place}: ${one[place] ?? "nothing"}, there ${other[place] ?? "nothing"}`);
}

/** Formats only by their signs, such as $ and %: how many decimals there are is each program's own. */
function told({ at, cells }: TypedWorkbook): Record<string, string> {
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

function workbookOf(rows: Rows, more: Partial<WorksheetModel> = {}): WorkbookModel {
  const { sheets, ...model } = blankWorkbook();
  const sheet = (name: string, rows: Rows) => ({ ...sheets[0]!, name, cells: cellsOf(rows) });
  return { ...model, sheets: [{ ...sheet("One", rows), ...more }, sheet("Two", elsewhere)] };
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
