// @vitest-environment jsdom
import { act, Profiler } from "react";
import { expect, test, vi } from "vitest";
import type { DocumentView } from "../../../../core/model/document-session";
import type { WorkbookModel, WorksheetModel } from "../../../../workbook/model/workbook-model";
import { AnalysisPanel } from "../analysis/analysis-panel";
import { openInPage } from "../testing/open-in-page";
import { macroEditor } from "./macro-editor";
import { SpreadsheetRibbon } from "./spreadsheet-ribbon";

async function open(sheets: Partial<WorksheetModel>[], session: Partial<DocumentView> = {}) {
  const model: WorkbookModel = {
    kind: "workbook",
    sheets: sheets.map((sheet, at) => ({ name: `Sheet${at + 1}`, cells: {}, ...sheet })),
  };
  const drawings = vi.fn();
  const parts = (
    <>
      <Profiler id="ribbon" onRender={drawings}>
        <SpreadsheetRibbon />
      </Profiler>
      <AnalysisPanel />
    </>
  );
  const opened = await openInPage(model, { session, parts });
  const { workbook } = opened;

  const control = <Element extends HTMLElement = HTMLButtonElement>(name: string) => {
    const found = controls<Element>().find((each) => nameOf(each) === name);
    if (!found) throw new Error(`There is no “${name}”.`);
    return found;
  };
  return {
    ...opened,
    drawings,
    control,
    act: (change: () => unknown) => act(async () => void change()),
    click: (...names: string[]) =>
      names.reduce(
        (before, name) => before.then(() => act(async () => control(name).click())),
        Promise.resolve(),
      ),
    choose: (name: string, value: string) =>
      act(async () => {
        const field = control<HTMLSelectElement>(name);
        field.value = value;
        field.dispatchEvent(new Event("change", { bubbles: true }));
      }),
    cell: (address: string) => workbook.sheet.cells[address],
  };
}

function controls<Element extends HTMLElement>() {
  return [...document.querySelectorAll<Element>("button, select, input, summary")];
}

function nameOf(control: HTMLElement): string {
  const around = [...(control.closest("label")?.childNodes ?? [])];
  const caption = around.filter((node) => node !== control).map((node) => node.textContent);
  return control.ariaLabel ?? (caption.join("") || control.textContent);
}

// --- Which controls work ------------------------------------------------------------

const structureCommands = [
  ["Table", "Chart", "Pivot summary"],
  ["Insert rows above", "Insert rows below", "Delete selected rows"],
  ["Insert columns left", "Insert columns right", "Delete selected columns"],
  ["Delete worksheet"],
  ["Filter rows", "Clear filters", "Data validation", "Conditional formatting"],
  ["Edit note", "Remove note"],
].flat();
const pageCommands = [
  ["Page setup", "Set print area", "Clear print area"],
  ["Break before row", "Break before column", "Reset page breaks"],
].flat();

const full: Partial<WorksheetModel> = {
  cells: { B2: { value: "x", note: { author: "", text: "Why?" } } },
  autoFilter: { ref: "A1:B3", columns: [] },
  printSetup: { area: "A1:B3" },
};

test.each<[string, Partial<WorksheetModel>[], Partial<DocumentView>, string[]]>([
  ["an own workbook", [full, {}], {}, []],
  ["an imported workbook", [full, {}], { imported: true }, structureCommands],
  ["unknown print settings", [{ ...full, printLayoutUnsupported: ["x"] }, {}], {}, pageCommands],
  [
    "a workbook with one empty worksheet",
    [{ cells: { B2: {} } }],
    {},
    ["Delete worksheet", "Clear print area", "Clear filters", "Remove note"],
  ],
])("of %s, only the listed controls are disabled", async (_, sheets, session, expected) => {
  const { workbook, act, click } = await open(sheets, session);
  await act(() => workbook.selectCell("B2"));
  for (let edit = 0; edit < 2; edit++) await click("Bold");
  await click("Undo");

  expect(await controlsOfAllTabs(click, ":disabled")).toEqual(expected);
});

test("of a read-only workbook, only the listed controls work", async () => {
  const sheet = { ...full, pivotSource: {} as never, charts: [], tables: [] };
  const { click, workbook, act } = await open([sheet, {}], { editable: false });
  await act(() => workbook.setView({ analysisPanel: true }));
  expect(await controlsOfAllTabs(click, ":enabled")).toEqual([
    "Open file",
    "Selected range",
    "First row is a heading",
    "Show all notes",
    "Full Screen",
    "Find cell",
  ]);
  const panel = document.querySelectorAll(".sheet-analysis-panel button:enabled");
  expect([...panel].map((button) => button.textContent)).toEqual(["Export Excel PivotTable"]);
});

async function controlsOfAllTabs(click: (name: string) => Promise<void>, state: string) {
  const found: string[] = [];
  const tabs = [...document.querySelectorAll(".ribbon-tabs button")].map((tab) => tab.textContent!);
  expect(tabs.join()).toBe("File,Home,Insert,Page Layout,Formulas,Data,Review,View,Developer");
  for (const tab of tabs) {
    await click(tab);
    for (const each of document.querySelectorAll<HTMLElement>(`.ribbon :is(button, select, input)`))
      if (each.matches(state)) found.push(nameOf(each));
  }
  return found;
}

test("nothing breaks before the first row and the first column", async () => {
  const { workbook, act, click, control } = await open([{}]);
  await click("Page Layout");
  const enabled = async (address: string) => {
    await act(() => workbook.selectCell(address));
    return ["row", "column"].filter((kind) => !control(`Break before ${kind}`).disabled);
  };
  expect(await enabled("A1")).toEqual([]);
  expect(await enabled("AA1")).toEqual(["column"]);
  expect(await enabled("A11")).toEqual(["row"]);
});

// --- What they show and do ------------------------------------------------------------

test("font and size offer those of the active cell, too", async () => {
  const { workbook, act, control } = await open([
    { cells: { A2: { format: { font: "Verdana", size: 13 } }, A3: { format: { font: "Arial" } } } },
  ]);
  const shown = async (address: string) => {
    await act(() => workbook.selectCell(address));
    return ["Cell font", "Cell font size"].map((name) => {
      const { value, options } = control<HTMLSelectElement>(name);
      return `${value}: ${[...options]
        .slice(0, 7)
        .map((option) => option.text)
        .join()}`;
    });
  };
  expect(await shown("A1")).toEqual([
    "Arial: Arial,Calibri,Georgia,Times New Roman,Courier New",
    "11: 8,9,10,11,12,14,16",
  ]);
  expect(await shown("A2")).toEqual([
    "Verdana: Verdana,Arial,Calibri,Georgia,Times New Roman,Courier New",
    "13: 8,9,10,11,12,13,14",
  ]);
});

test("a toggle gives every selected cell the opposite of the active one", async () => {
  const bold = { format: { bold: true } };
  const { workbook, act, click, control, cell } = await open([{ cells: { A1: bold, A3: bold } }]);
  await act(() => workbook.selectRange("A1:A3"));
  expect(control("Bold").className).toContain("pressed");
  await click("Bold");
  expect(["A1", "A2", "A3"].map((address) => cell(address)?.format)).toEqual(
    Array(3).fill({ bold: false }),
  );
  await click("Bold", "Bold", "Wrap text");
  expect(cell("A2")?.format).toEqual({ bold: false, wrap: true });
});

test("a text that is being typed is in its cell before a command changes it", async () => {
  const { workbook, act, click, cell } = await open([{}]);
  await act(() => workbook.beginCellEdit("12"));
  await click("Italic");
  expect(cell("A1")).toEqual({ value: "12", type: "number", format: { italic: true } });
});

test("inserted rows go around the selection, whose first cell stays selected", async () => {
  const { workbook, act, click, cell } = await open([
    { cells: { A2: { value: "a" }, A4: { value: "b" } } },
  ]);
  await click("Insert");
  await act(() => workbook.selectRange("B3:A2", "B3"));
  await click("Insert rows below");
  expect(cell("A6")).toEqual({ value: "b" });
  expect(workbook.selection).toBe("A2");
  await act(() => workbook.selectRange("A2:A3"));
  await click("Insert rows above");
  expect(cell("A4")).toEqual({ value: "a" });
  await act(() => workbook.selectRange("A1:A3"));
  await click("Delete selected rows", "Insert columns right", "Insert columns left");
  expect(cell("B1")).toEqual({ value: "a" });
});

test("the rows that a filter shows can be deleted one after the other", async () => {
  const { act, click, cell, workbook } = await open([
    {
      cells: {
        A1: { value: "Paid" },
        A2: { value: "yes" },
        A3: { value: "no" },
        A4: { value: "yes" },
      },
      autoFilter: { ref: "A1:A4", columns: [{ column: 0, operator: "equal", values: ["yes"] }] },
    },
  ]);
  await click("Insert");
  await act(() => workbook.selectCell("A2"));
  await click("Delete selected rows", "Delete selected rows");
  expect([cell("A2"), cell("A3")]).toEqual([{ value: "no" }, undefined]);
});

test("who sorts only some columns of a list is told", async () => {
  const cells = { A2: { value: "b" }, B2: { value: "b" }, A3: { value: "a" }, B3: { value: "a" } };
  const { workbook, act, click, messages } = await open([
    { cells: { ...cells, C2: { formula: "=B2" }, C3: { formula: "=B3" } } },
  ]);
  await act(() => workbook.selectRange("A1:B3"));
  await click("Data", "Sort A–Z");
  expect(messages).toEqual([]);
  await act(() => workbook.selectRange("A1:A3"));
  await click("Sort Z–A");
  await act(() => workbook.beginCellEdit("paid", "D2")); // behind the formulas
  await act(() => workbook.selectRange("A1:B3"));
  await click("Sort A–Z");
  await click("Sort A–Z"); // nothing moves then
  const told = expect.stringContaining("Only the selected columns were sorted.") as string;
  expect(messages).toEqual([told, told]);
});

test("both sorts keep the first row while it is a heading", async () => {
  const column = (...values: string[]) =>
    Object.fromEntries(values.map((value, at) => [`A${at + 1}`, { value }]));
  const { workbook, act, click } = await open([{ cells: column("b", "c", "a") }]);
  await act(() => workbook.selectRange("A1:A3"));
  await click("Data", "Sort A–Z");
  expect(workbook.sheet.cells).toEqual(column("b", "a", "c"));
  await click("First row is a heading", "Sort Z–A");
  expect(workbook.sheet.cells).toEqual(column("c", "b", "a"));
});

test("the ribbon is drawn again only when it shows something else", async () => {
  const { workbook, act, drawings } = await open([{ cells: { B1: { format: { bold: true } } } }]);
  const drawn = async (change: () => void) => {
    drawings.mockClear();
    await act(change);
    return drawings.mock.calls.length > 0;
  };
  expect(await drawn(() => workbook.beginCellEdit("1"))).toBe(false);
  expect(await drawn(() => workbook.beginCellEdit("12"))).toBe(false);
  expect(await drawn(() => workbook.leaveCellEdit())).toBe(true); // "Undo"
  expect(await drawn(() => workbook.queueEdit((model) => ({ ...model })))).toBe(false);
  expect(await drawn(() => workbook.selectCell("B1"))).toBe(true); // "Bold"
});

// --- Printing, exports, search ------------------------------------------------------------

test("printing starts with the page of the worksheet, and with the scope of last time", async () => {
  const sheet = { printSetup: { paper: "A4", landscape: true, area: "A1:B9" } as const };
  const { workbook, act, click, choose, control, onPrint } = await open([{}, sheet]);
  await act(() => workbook.goTo({ sheetIndex: 1, selection: "A1:C3" }));
  await click("File", "Print preview");
  const scopes = [...control<HTMLSelectElement>("Print scope").options].map(({ text }) => text);
  expect(scopes).toEqual(["Saved print area: A1:B9", "Selected range: A1:C3"]);
  await choose("Print scope", "selection");
  await choose("Print paper", "A5");
  await click("Gridlines", "Preview", "Export PDF…");
  await act(() => document.querySelector<HTMLElement>(".modal [type=submit]")!.click());
  const page = { sheetIndex: 1, range: "A1:C3", landscape: true };
  expect(onPrint.mock.calls).toEqual([
    ["preview", { ...page, paper: "A5", gridlines: false }],
    ["pdf", { ...page, paper: "A4", gridlines: true }],
  ]);
  expect(document.querySelector(".modal")).toBeNull();
});

test.each([
  ["csv", "Export CSV data", "Export CSV", "Export values from Sheet1. Formatting"],
  ["strictxltx", "Export Strict XLTX copy", "Export Strict XLTX", "Create a converted copy."],
  ["xlt", "Export XLT template copy", "Export XLT", "Create a legacy Excel template"],
  ["mhtml", "Export MHTML data", "Export MHTML", "Create a converted copy."],
])("exports %s under its own title", async (format, title, action, explanation) => {
  const { click, choose, onExport } = await open([{}]);
  await click("File", "Export workbook…");
  await choose("File format", format);
  expect(document.querySelector(".modal")!.ariaLabel).toBe(title);
  expect(document.querySelector(".modal p")!.textContent).toContain(explanation);
  await click(action);
  const options = {
    sheetIndex: 0,
    range: "",
    visibleOnly: false,
    protectFormulas: true,
    bom: true,
  };
  expect(onExport.mock.calls).toEqual([[format, options]]);
});

test.each([
  ["b7", "B7"], // an address, though A1 has this text, too
  ["B7 ", "A1"],
  ["12.50%", "C3"], // as it is shown
  ["ÄPFEL", "C9"],
  ["0.125", undefined],
])("“Find cell” of %j leads to %s", async (text, found) => {
  const cells = {
    A1: { value: "see B7 or C9" },
    C3: { value: 0.125, format: { numberFormat: "percent" } },
    C9: { value: "Äpfel" },
  } as const;
  const { workbook, act, click, messages } = await open([{ cells }, {}]);
  await act(() => workbook.setView({ ribbonTab: "View", findText: text }));
  await click("Find cell", "Find");
  expect(workbook.selection).toBe(found ?? "A1");
  expect(document.querySelector(".modal") === null).toBe(found !== undefined);
  expect(messages).toEqual(found ? [] : ["No matching cell found."]);
});

// --- Macros ------------------------------------------------------------------------------

test("“Macros” shows those of the file", async () => {
  const { click, tamwick } = await open([{}], { macrosPreserved: true });
  tamwick.answer({ vbaInspect: () => ({ entries: [] }), vbaCancel: () => true });
  await click("Developer", "Macros");
  const panel = () => document.querySelector('[role="dialog"] [role="status"]');
  await act(() => vi.waitUntil(panel, 30_000)); // it is loaded when it is asked for
  expect(tamwick.requests).toEqual([
    { command: "vbaInspect", payload: { id: "file", mode: "embedded" } },
  ]);
});

test("what a macro has changed is one step, and the user is where it ended", async () => {
  const { workbook, act } = await open([{}, {}]);
  const { context, apply } = macroEditor(workbook);
  const { sheets } = workbook.model;
  const changed: WorkbookModel = { ...workbook.model, sheets: sheets.with(0, sheets[1]!) };
  const cell = (row: number, col: number) => ({ row, col, lastRow: row, lastCol: col });
  await act(() => apply(changed, { changed: 0, activeSheet: 9, activeCell: "B", messages: [] }));
  expect(workbook.canUndo).toBe(false);
  expect(context()).toEqual({ activeSheet: 0, activeCell: "A1", selection: cell(0, 0) });
  await act(() => apply(changed, { changed: 2, activeSheet: 1, activeCell: "B2", messages: [] }));
  expect(workbook.model).toBe(changed);
  expect(context()).toEqual({ activeSheet: 1, activeCell: "B2", selection: cell(1, 1) });
  await act(() => workbook.undo());
  expect(workbook.canUndo).toBe(false);

  await act(() => workbook.selectRange("B2:C3"));
  const before = context();
  await act(() => apply(changed, { changed: 1, activeSheet: 1, activeCell: "B2", messages: [] }));
  expect(context()).toEqual(before);
});

// --- Analysis panel ------------------------------------------------------------------------

test("the panel lists what the worksheet has, and changes it", async () => {
  const cells = {
    A1: { value: "x" },
    B1: { value: "<y>" },
    B2: { value: 5, type: "number" },
  } as const;
  const chart = { type: "bar", name: "Sales & more", ref: "A1:B2" } as const;
  const tables = [{ name: "Prices", ref: "A1:B2" }];
  const { workbook, act, click, messages, onExport } = await open([
    { cells, tables, charts: [chart, { ...chart, ref: "A1:ZZ2" }] },
    { pivotSource: { sheet: "Gone" } as never },
    {},
  ]);
  const panel = () => document.querySelector(".sheet-analysis-panel")?.textContent;
  expect(panel()).toBe("Tables, charts & summaries");
  await act(() => workbook.setView({ analysisPanel: true }));
  expect(panel()).toContain("Prices: A1:B2");
  expect(document.querySelector("figure svg")!.textContent).toContain("<y>");
  expect(panel()).toContain("Choose a range of up to 50 columns and 20,000 cells.");
  await click("Convert to range", "Remove chart");
  expect(workbook.sheet).toMatchObject({ tables: [], charts: [{ ref: "A1:ZZ2" }] });

  await act(() => workbook.showSheet(1));
  await click("Export Excel PivotTable", "Refresh pivot summary");
  expect(onExport).toHaveBeenCalledWith("pivotxlsx", { sheetIndex: 1 });
  expect(messages).toEqual(["The source worksheet was removed. The saved summary is preserved."]);
  await act(() => workbook.showSheet(2));
  expect(panel()).toBeUndefined();
});
