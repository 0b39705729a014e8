import fc from "fast-check";
import type { ClipboardEvent, KeyboardEvent } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { copyCells, readCopiedCells } from "../../../workbook/edits/cells/copied-cells";
import { pasteCells } from "../../../workbook/edits/cells/paste-cells";
import { sortRange } from "../../../workbook/edits/cells/sort-range";
import { insertDeleteCells } from "../../../workbook/edits/rows-and-columns/insert-and-delete";
import { addWorksheet, deleteWorksheet } from "../../../workbook/edits/worksheets/add-and-delete";
import { renameWorksheet } from "../../../workbook/edits/worksheets/rename-worksheet";
import type { WorkbookModel, WorksheetModel } from "../../../workbook/model/workbook-model";
import { frozen } from "../../../workbook/testing/frozen";
import type { SpreadsheetEditorProps } from "../editor-props";
import { gridInput } from "./grid/grid-input";
import { OpenWorkbook, type WorkbookEdit } from "./open-workbook";

afterEach(() => void vi.unstubAllGlobals());

type Opened = {
  workbook: OpenWorkbook;
  /** What the window was told, oldest first. */
  accepted: WorkbookModel[];
  messages: string[];
  /** What stands in the notice line. */
  notice: () => string;
  /** Answers the check that is under way. */
  answer: (refusal?: string) => Promise<void>;
  /** Types and presses Enter. */
  enter: (...texts: string[]) => void;
  shown: (...addresses: string[]) => string[];
  /** What the recovery draft holds while a text is typed. */
  unfinishedCells: () => WorksheetModel["cells"] | undefined;
};

function open(
  sheet: Partial<WorksheetModel> = {},
  { editable = true, imported = false } = {},
): Opened {
  const model = frozen<WorkbookModel>({
    kind: "workbook",
    sheets: [{ name: "One", cells: {}, ...sheet }],
  });
  const accepted: WorkbookModel[] = [];
  let unfinished: (() => WorkbookModel) | null = null;
  const messages: string[] = [];
  let notice = "";
  const checks: ((refusal?: string) => void)[] = [];
  const request = () =>
    new Promise((resolve, reject) =>
      checks.push((refusal) => (refusal ? reject(new Error(refusal)) : resolve(true))),
    );
  vi.stubGlobal("window", { tamwick: { request } });
  const workbook = new OpenWorkbook({
    session: { id: "a", model, editable, imported },
    onChange: (changed: WorkbookModel) => accepted.push(changed),
    onUnfinished: (withInput: (() => WorkbookModel) | null) => (unfinished = withInput),
    report(message: string) {
      notice = message;
      if (message) messages.push(message);
    },
  } as unknown as SpreadsheetEditorProps);
  return {
    workbook,
    accepted,
    messages,
    notice: () => notice,
    unfinishedCells: () => unfinished?.().sheets[0]!.cells,
    async answer(refusal) {
      await expect.poll(() => checks).not.toHaveLength(0);
      checks.shift()!(refusal);
      await new Promise((resolve) => setTimeout(resolve));
    },
    enter(...texts) {
      for (const text of texts) {
        workbook.beginCellEdit(text);
        if (workbook.leaveCellEdit()) workbook.moveSelection("Enter");
      }
    },
    shown: (...addresses) => addresses.map(workbook.values.text),
  };
}

test("a refusal is no longer shown once the text is another one or given up", () => {
  const list = { ref: "A1:A9", type: "list", allowBlank: true, message: "", items: ["Red"] };
  const { workbook, enter, notice } = open({
    validations: [list] as WorksheetModel["validations"],
  });
  for (const putRight of [() => enter("Red"), () => workbook.cancelCellEdit()]) {
    enter("Blue");
    expect(notice()).toMatch("Choose a value from the allowed list.");
    putRight();
    expect(notice()).toBe("");
  }
});

test("entries fill the cells that were meant while the first is still being checked", async () => {
  const { workbook, enter, shown, accepted, answer } = open();
  enter("1", "2");
  workbook.moveSelection("ArrowRight");
  enter("=A1+A2");
  workbook.pressCell("D1");
  enter("4");
  expect(shown("A1", "A2", "B3", "D1")).toEqual(["1", "2", "3", "4"]);
  expect(workbook.activeCell).toBe("D2");

  expect(accepted).toEqual([]);
  for (let check = 0; check < 4; check++) await answer();
  expect(accepted).toHaveLength(4);
  expect(accepted.at(-1)).toBe(workbook.model);
  expect(accepted.map(({ sheets }) => Object.keys(sheets[0]!.cells))).toEqual([
    ["A1"],
    ["A1", "A2"],
    ["A1", "A2", "B3"],
    ["A1", "A2", "B3", "D1"],
  ]);
});

test("a selection grows from the cell where it began, whichever way", () => {
  const { workbook } = open();
  const after = (...keys: string[]) => {
    for (const key of keys) workbook.moveSelection(key, true);
    return [workbook.activeCell, workbook.selection];
  };
  workbook.selectCell("C3");
  expect(after("ArrowDown", "ArrowDown", "ArrowRight")).toEqual(["C3", "C3:D5"]);
  expect(after("ArrowUp", "ArrowUp", "ArrowUp")).toEqual(["C3", "C2:D3"]);
  workbook.pressCell("A1", true);
  expect(after()).toEqual(["C3", "A1:C3"]);
  workbook.dragTo("C3");
  expect(after()).toEqual(["C3", "C3"]);
});

/** One clipboard, as the window has it. */
function clipboard() {
  const data = new Map<string, string>();
  const event = (type: string) =>
    ({
      type,
      target: { matches: () => false },
      preventDefault() {},
      clipboardData: {
        setData: (kind: string, text: string) => data.set(kind, text),
        getData: (kind: string) => data.get(kind) ?? "",
      },
    }) as unknown as ClipboardEvent;
  const takeFrom = (workbook: OpenWorkbook, range: string, type: "copy" | "cut") => {
    data.clear();
    workbook.selectRange(range, range.split(":")[0]);
    gridInput(workbook)[type === "cut" ? "onCut" : "onCopy"](event(type));
    return data.get("text/plain");
  };
  return {
    cut: (workbook: OpenWorkbook, range: string) => takeFrom(workbook, range, "cut"),
    copy: (workbook: OpenWorkbook, range: string) => takeFrom(workbook, range, "copy"),
    paste(workbook: OpenWorkbook, address: string, selection = address) {
      workbook.selectRange(selection, address);
      gridInput(workbook).onPaste(event("paste"));
    },
  };
}

const loan = { A1: { value: 1200, type: "number" }, A2: { formula: "=A1/12" } } as const;

function press(workbook: OpenWorkbook, key: string) {
  const event = { key, nativeEvent: {}, preventDefault() {} };
  gridInput(workbook).onKeyDownCapture(event as unknown as KeyboardEvent);
}

test("cut cells are moved once, in one step, and cutting can be undone, too", async () => {
  const { workbook, enter, shown, messages, accepted } = open({ cells: loan });
  const { cut, paste } = clipboard();
  expect(cut(workbook, "A1")).toBe("1200");
  await workbook.flush();
  expect(accepted).toEqual([]); // nothing to save yet
  workbook.selectCell("B1");
  enter("typed meanwhile");
  expect(shown("A1", "A2")).toEqual(["1200", "100"]);
  paste(workbook, "C1");
  paste(workbook, "D1");
  expect(shown("A1", "A2", "C1", "D1")).toEqual(["", "100", "1200", ""]);
  await expect.poll(() => messages).toEqual([expect.stringMatching("not waiting any more")]);
  void workbook.undo();
  paste(workbook, "D1");
  expect(shown("A1", "A2", "C1", "D1")).toEqual(["", "100", "", "1200"]);
  void workbook.undo();
  void workbook.undo();
  expect(workbook.sheet.cells).toEqual(loan);
  expect(workbook.cut).toBeDefined();
  void workbook.undo();
  expect([workbook.cut, workbook.canUndo]).toEqual([undefined, false]);
});

const edit = (edit: WorkbookEdit) => (workbook: OpenWorkbook) => void workbook.queueEdit(edit);
const insert = (axis: "row" | "column") =>
  edit((model) => insertDeleteCells(model, 0, { axis, kind: "insert", at: 0 }));
const deleteRow = (at: number) =>
  edit((model) => insertDeleteCells(model, 0, { axis: "row", kind: "delete", at }));
const sort = (range: string) => edit((model) => sortRange(model, 0, range, { header: false }));
const undo = (workbook: OpenWorkbook) => void workbook.undo();
const redo = (workbook: OpenWorkbook) => void workbook.redo();
const type = (text: string, address: string) => (workbook: OpenWorkbook) => {
  workbook.beginCellEdit(text, address);
  workbook.leaveCellEdit();
};

test.each<[string, boolean, ((workbook: OpenWorkbook) => void)[]]>([
  ["two rows are inserted and one is undone", true, [insert("row"), insert("row"), undo]],
  ["an insertion is undone and made again", true, [insert("row"), undo, redo]],
  ["a column is inserted and a row deleted", true, [insert("column"), deleteRow(0)]],
  ["their row is sorted", true, [sort("A1:B4")]],
  ["their worksheet is renamed", true, [edit((model) => renameWorksheet(model, 0, "New"))]],
  ["other cells change", true, [type("8", "D1"), sort("D1:D4"), type("=B3", "D1")]],
  ["their row is deleted, and back again", true, [deleteRow(2), undo]],
  ["their row is deleted", false, [deleteRow(2)]],
  ["one of them gets another value", false, [type("8", "B3")]],
  ["their row is torn apart", false, [sort("A1:A4")]],
  ["the cut is undone", false, [undo]],
  ["Escape", false, [(workbook) => press(workbook, "Escape")]],
  ["a copy of others", false, [(workbook) => clipboard().copy(workbook, "A1")]],
])("after %s, cut cells are moved: %s", async (_, isMoved, steps) => {
  const list = [..."dcab"].map((name, at) => [name, 10 + at] as const);
  const cells = Object.fromEntries(
    list.flatMap(([name, price], at) => [
      [`A${at + 1}`, { value: name, type: "text" as const }],
      [`B${at + 1}`, { value: price, type: "number" as const }],
    ]),
  );
  const { workbook, shown, messages } = open({ cells });
  const { cut, paste } = clipboard();
  cut(workbook, "A3:B3");
  for (const step of steps) step(workbook);
  const before = workbook.model;
  paste(workbook, "H9");
  await new Promise((resolve) => setTimeout(resolve));
  expect(messages).toHaveLength(isMoved ? 0 : 1);
  if (!isMoved) return expect(workbook.model).toBe(before);
  expect(shown("H9", "I9")).toEqual(["a", "12"]);
  const names = Object.values(workbook.sheet.cells).filter(({ value }) => value === "a");
  expect(names).toHaveLength(1);
});

test("a formula that is typed over a cut one stays where it was typed", () => {
  const { workbook, shown } = open({ cells: loan });
  const { cut, paste } = clipboard();
  cut(workbook, "A2");
  type("=5*2", "A2")(workbook);
  paste(workbook, "H9");
  expect(shown("A2", "H9")).toEqual(["10", ""]);
});

test("what is pasted begins at the top left of the selection, wherever that began", () => {
  const { workbook, shown } = open({ cells: loan });
  const { copy, cut, paste } = clipboard();
  copy(workbook, "A1");
  paste(workbook, "E9", "C8:E9");
  cut(workbook, "A1");
  paste(workbook, "E9", "D5:E9");
  expect(shown("C8", "D5", "E9")).toEqual(["1200", "1200", ""]);
});

test("who pastes copied formulas learns that they are values now", async () => {
  const { workbook, shown, messages, answer } = open({ cells: loan });
  const { copy, paste } = clipboard();
  for (const address of ["A1", "A2"]) {
    copy(workbook, address);
    paste(workbook, "B5");
    await answer();
  }
  expect(shown("B5")).toEqual(["100"]);
  expect(messages).toEqual([expect.stringMatching("Formulas were pasted as their values.")]);
});

test("cells that can't be moved say why, and stay", async () => {
  const { workbook, shown, messages } = open({ cells: loan, merges: ["B2:C2"] });
  const other = open();
  const { cut, paste } = clipboard();
  expect(cut(workbook, "A1:J10001")).toBeUndefined();
  expect(cut(workbook, "C1:C3")).toBeUndefined();
  cut(workbook, "A1:A2");
  paste(workbook, "C1");
  paste(other.workbook, "C1");
  await expect.poll(() => messages).toHaveLength(3);
  expect([...messages, ...other.messages]).toEqual([
    "Select up to 100,000 cells for this.",
    "Select all of the merged cells to cut them.",
    "Unmerge the existing cells first.",
    "Cells can be moved only within their workbook. Copy them instead.",
  ]);
  expect(shown("A1", "A2")).toEqual(["1200", "100"]);
  expect(other.shown("C1")).toEqual([""]);
});

test("in an imported workbook, cells are moved unless its rules would have to follow", async () => {
  const list = { ref: "C3", type: "list", allowBlank: true, message: "", formula: "=$A$1:$A$2" };
  const { workbook, shown, messages } = open(
    { cells: loan, validations: [list] as WorksheetModel["validations"] },
    { imported: true },
  );
  const { cut, paste } = clipboard();
  cut(workbook, "A1:A2");
  paste(workbook, "D1");
  await expect.poll(() => messages).toEqual([expect.stringMatching("A rule of this")]);
  cut(workbook, "A1");
  paste(workbook, "D1");
  expect(shown("A1", "D1", "A2")).toEqual(["", "1200", "100"]);
});

test("undo shows the worksheet that it brings back", async () => {
  const { workbook, answer } = open();
  const scrollCellIntoView = vi.fn();
  workbook.grid = { isShown: () => true, focus() {}, scrollCellIntoView };
  for (const edit of [
    (model: WorkbookModel) => addWorksheet(model, "Two"),
    (model: WorkbookModel) => deleteWorksheet(model, 1),
  ]) {
    void workbook.queueEdit(edit);
    await answer();
  }
  await workbook.undo();
  expect(workbook.sheet.name).toBe("Two");
  expect(scrollCellIntoView).toHaveBeenCalledWith("A1");
});

test("an edit that leads elsewhere shows that place, and any other scrolls nothing", async () => {
  const { workbook } = open();
  const scrollCellIntoView = vi.fn();
  workbook.grid = { isShown: () => true, focus() {}, scrollCellIntoView };
  void workbook.queueEdit((model) => addWorksheet(model, "Two"), {});
  expect(scrollCellIntoView).not.toHaveBeenCalled();
  void workbook.queueEdit((model) => addWorksheet(model, "Three"), {
    sheetIndex: 2,
    activeCell: "B9",
  });
  expect(scrollCellIntoView).toHaveBeenCalledWith("B9");
});

test("a refused text is back in its editor, and nothing typed behind it is stored", async () => {
  const { workbook, enter, shown, accepted, messages, answer } = open();
  enter("good", "bad", "behind");
  workbook.beginCellEdit("half typ");
  const bold = workbook.submitEdit((model) => ({ ...model, date1904: true }));
  const fell = expect(bold).rejects.toThrow("No room.");
  await answer();
  await answer("No room.");
  await fell;

  expect(workbook.cellEdit).toMatchObject({ address: "A2", text: "bad" });
  expect(workbook.activeCell).toBe("A2");
  expect(shown("A1", "A2", "A3", "A4")).toEqual(["good", "", "", ""]);
  expect(accepted).toHaveLength(1);
  expect(messages).toContain("No room.");

  const saving = expect(workbook.flush()).rejects.toThrow("Still no room.");
  await answer("Still no room.");
  await saving;
  workbook.cancelCellEdit();
  await workbook.flush();
  expect(accepted.at(-1)).toBe(workbook.model);
});

test("what is typed while a save waits for a check is not broken off", async () => {
  const { workbook, enter, shown, accepted, answer } = open();
  enter("1");
  const saving = workbook.flush();
  workbook.beginCellEdit("half typ");
  await answer();
  await saving;
  expect(workbook.cellEdit).toMatchObject({ address: "A2", text: "half typ" });
  expect(shown("A1", "A2")).toEqual(["1", ""]);
  expect(accepted).toHaveLength(1);
});

test.each([
  ["7", { value: "7", type: "number" }],
  ["=SUM(A2", { value: "", formula: "=SUM(A2" }],
  ['="half', { value: '="half', type: "text" }],
  ["Blue", { value: "Blue", type: "text" }], // which the rule will refuse
])("while %s is typed, the draft holds it, until it is given up", async (typed, cell) => {
  const list = { ref: "A1:A9", type: "list", allowBlank: true, message: "", items: ["7"] };
  const { workbook, unfinishedCells } = open({
    validations: [list] as WorksheetModel["validations"],
  });
  workbook.beginCellEdit("");
  expect(unfinishedCells()).toBeUndefined();
  workbook.beginCellEdit(typed);
  expect(unfinishedCells()).toEqual({ A1: cell });
  workbook.cancelCellEdit();
  expect(unfinishedCells()).toBeUndefined();
});

test("a typed text stays in the draft while it is checked", async () => {
  const { accepted, answer, enter, unfinishedCells } = open();
  enter("first");
  expect(unfinishedCells()).toMatchObject({ A1: { value: "first" } });
  await answer();
  expect(accepted).toHaveLength(1);
  expect(unfinishedCells()).toBeUndefined();
});

test("an edit behind a refused command is made on what was there before", async () => {
  const { workbook, enter, shown, answer, accepted } = open({ cells: { A1: { value: "top" } } });
  void workbook.queueEdit(
    (model) => insertDeleteCells(model, 0, { axis: "row", kind: "insert", at: 0 }),
    { activeCell: "C1", selection: "C1" },
  );
  workbook.selectCell("B1");
  enter("typed");
  expect(shown("A1", "A2", "B1")).toEqual(["", "top", "typed"]);
  await answer("Not here.");
  expect(shown("A1", "A2", "B1")).toEqual(["top", "", "typed"]);
  await answer();
  expect(accepted).toEqual([workbook.model]);
});

test("the user is back where they were when a new worksheet is refused", async () => {
  const { workbook, answer } = open();
  workbook.selectCell("C3");
  const added = workbook.submitEdit(
    (model) => addWorksheet(model, "ONE"),
    ({ sheets }) => ({ sheetIndex: sheets.length - 1, activeCell: "A1", selection: "A1" }),
  );
  expect(workbook.sheet.name).toBe("ONE");
  await Promise.all([expect(added).rejects.toThrow("Twice."), answer("Twice.")]);
  expect([workbook.sheet.name, workbook.activeCell]).toEqual(["One", "C3"]);
});

test("undo and redo of a new worksheet leave the user on the one before", async () => {
  const { workbook } = open();
  void workbook.queueEdit((model) => addWorksheet(model, "Two"), { sheetIndex: 1 });
  void workbook.undo();
  expect(workbook.sheet.name).toBe("One");
  void workbook.redo();
  expect(workbook.sheet.name).toBe("One");
});

test("a text that a rule forbids stays in its editor, and the way out of it is closed", () => {
  const { workbook, enter, messages } = open({
    validations: [{ ref: "A1:A9", type: "list", allowBlank: true, message: "", items: ["a"] }],
  });
  enter("b");
  workbook.pressCell("C5");
  workbook.showSheet(0);
  expect(workbook.cellEdit?.text).toBe("b");
  expect(workbook.activeCell).toBe("A1");
  expect(new Set(messages)).toEqual(new Set(["A1: Choose a value from the allowed list."]));
});

test.each([
  ["a formula", { formula: "=1+1", value: 2 }],
  ["a number in its own writing", { value: "1.50", type: "number" }],
  ["a number from another program", { value: 1.5 }],
  ["a text like a number", { value: "007", type: "text" }],
  ["a text like a formula", { value: "=1", type: "text" }],
  ["a text of two lines", { value: "one\ntwo", type: "text" }],
  ["a Boolean", { value: true, type: "boolean" }],
  ["an error", { value: "#N/A", type: "error" }],
] as const)("opening and leaving %s changes nothing", async (_, cell) => {
  const { workbook, accepted } = open({ cells: { A1: cell } });
  workbook.openCell("A1");
  await workbook.flush();
  expect(accepted).toEqual([]);
  expect(workbook.canUndo).toBe(false);
});

test("50 edits can be undone, and a new one ends redo", async () => {
  const { workbook, enter, shown, answer } = open();
  enter(...Array.from({ length: 51 }, (_, index) => `${index}`));
  for (let check = 0; check < 51; check++) await answer();
  while (workbook.canUndo) await workbook.undo();
  expect(shown("A1", "A2")).toEqual(["0", ""]);
  await workbook.redo();
  expect(shown("A2", "A3")).toEqual(["1", ""]);
  workbook.selectCell("B1");
  enter("new");
  expect(workbook.canRedo).toBe(false);
});

test("only a model that the window got elsewhere replaces the editor's", async () => {
  const { workbook, enter, shown, accepted, answer } = open();
  const first = workbook.props;
  enter("1", "2");
  await answer();
  await answer();
  const withModel = (model: WorkbookModel) => ({
    ...first,
    session: { ...first.session, model },
  });
  workbook.props = withModel(accepted[0]!);
  expect(shown("A1", "A2")).toEqual(["1", "2"]);
  workbook.props = withModel({ kind: "workbook", sheets: [{ name: "Other", cells: {} }] });
  expect(workbook.sheet.name).toBe("Other");
  await workbook.undo();
  expect(shown("A1", "A2")).toEqual(["1", ""]);
});

test("nothing changes a read-only workbook", async () => {
  const { workbook, enter, accepted, messages } = open({}, { editable: false });
  enter("1");
  workbook.openCell("A1");
  expect(workbook.cellEdit).toBeNull();
  await workbook.undo();
  await workbook.queueEdit((model) => ({ ...model }));
  expect(accepted).toEqual([]);
  expect(messages).toEqual(["This workbook is preserved read-only."]);
});

const otherSheet = (change: Partial<WorksheetModel>) => (model: WorkbookModel) => ({
  ...model,
  sheets: model.sheets.with(1, { ...model.sheets[1]!, ...change }),
});

test.each<[string, string, (model: WorkbookModel) => WorkbookModel, string]>([
  [
    "a format",
    "=Two!A1+1",
    otherSheet({ cells: { A1: { value: 1, format: { bold: true } } } }),
    "2",
  ],
  ["a value", "=Two!A1+1", otherSheet({ cells: { A1: { value: 2 } } }), "3"],
  ["a deleted cell", "=ISBLANK(Two!A1)", otherSheet({ cells: {} }), "TRUE"],
  ["a name", "=Two!A1", otherSheet({ name: "Three" }), "#REF!"],
  ["a defined name", "=Rate*2", (model) => ({ ...model, namedRanges: [rate] }), "10"],
  ["the date system", "=DATE(1904,1,2)*1", (model) => ({ ...model, date1904: true }), "1"],
])("%s that changes shows in formulas", (_, formula, edit, expected) => {
  const { workbook, enter, shown } = open();
  void workbook.queueEdit((model) => addWorksheet(model, "Two"));
  void workbook.queueEdit(otherSheet({ cells: { A1: { value: 1 } } }));
  enter(formula);
  const before = shown("A1");
  void workbook.queueEdit(edit);
  expect(shown("A1")).toEqual([expected]);
  void workbook.undo();
  expect(shown("A1")).toEqual(before);
});

const rate = { name: "Rate", sheet: "One", formula: "=5", ref: "" };

type Action = (workbook: OpenWorkbook) => void;
const oneClipboard = clipboard();
const address = fc.constantFrom("A1", "A2", "B2", "C3", "D1");
const action: fc.Arbitrary<Action> = fc.oneof(
  fc
    .tuple(fc.constantFrom("1", "=A1&B2", "text", ""), fc.constantFrom("Enter", "Tab"))
    .map(([text, key]): Action => (workbook) => {
      workbook.beginCellEdit(text);
      if (workbook.leaveCellEdit()) workbook.moveSelection(key);
    }),
  address.map(
    (cell): Action =>
      (workbook) =>
        workbook.pressCell(cell),
  ),
  address.map(
    (cell): Action =>
      (workbook) =>
        workbook.openCell(cell),
  ),
  fc.constantFrom<Action>(
    (workbook) => void workbook.undo(),
    (workbook) => void workbook.redo(),
    (workbook) => workbook.moveSelection("ArrowUp"),
    (workbook) => workbook.showSheet(workbook.model.sheets.length - 1),
    (workbook) => void oneClipboard.cut(workbook, workbook.selection),
    (workbook) => oneClipboard.paste(workbook, workbook.activeCell),
    insert("row"),
    (workbook) =>
      void workbook.queueEdit((model, { sheetIndex, activeCell, read }) =>
        pasteCells(model, sheetIndex, activeCell, { text: "p\tq\nr", read }),
      ),
    (workbook) =>
      void workbook.queueEdit((model) => addWorksheet(model, `S${model.sheets.length + 1}`)),
    (workbook) =>
      void workbook.queueEdit((model, { sheetIndex }) => deleteWorksheet(model, sheetIndex)),
    (workbook) =>
      void workbook.queueEdit((model, { sheetIndex, activeCell, read }) => {
        const cells = readCopiedCells(copyCells(model, sheetIndex, activeCell, read)!);
        return pasteCells(model, sheetIndex, "E5", { text: "", cells, read });
      }),
  ),
);

test("slow checks lead to the same workbook as quick ones", async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(action, { minLength: 5, maxLength: 25 }), async (actions) => {
      const quick = await outcome(actions, true);
      const slow = await outcome(actions, false);
      expect(slow).toEqual(quick);
    }),
  );
});

async function outcome(actions: Action[], isQuick: boolean) {
  const opened = open();
  vi.stubGlobal("window", { tamwick: { request: async () => true } });
  const { workbook, accepted, messages } = opened;
  oneClipboard.copy(workbook, "A1");
  for (const act of actions) {
    act(workbook);
    if (isQuick) await new Promise((resolve) => setImmediate(resolve));
  }
  await workbook.flush();
  expect(accepted.at(-1) ?? workbook.model).toBe(workbook.model);
  return { accepted, messages, cell: workbook.activeCell, sheet: workbook.sheetIndex };
}
