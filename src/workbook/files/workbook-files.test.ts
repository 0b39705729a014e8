// XLSX files in the hands of the real store: opened, edited, saved and opened again.

import { readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { macroFormats } from "../../core/office/macros/macro-formats";
import { createStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { partText } from "../../core/office/testing/package-of";
import { workbookStatePart } from "../../core/office/state-part";
import { readOfficeArchive } from "../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../core/office/zip/write-archive";
import { renameWorksheet } from "../edits/worksheets/rename-worksheet";
import { blankWorkbook, type WorkbookModel, type WorksheetCell } from "../model/workbook-model";
import { foreignWorkbook, titles } from "../testing/foreign-workbook";
import { largeWorkbook, sampleWorkbook } from "../testing/sample-workbook";
import { workbookStore } from "../testing/workbook-store";
import { writeWorkbook } from "./own/write-workbook";
import { workbookFiles } from "./workbook-files";
import { addWorkbookState, packWorkbook } from "./workbook-state";

let folder: string;
let store: ReturnType<typeof workbookStore>;
beforeEach(() => {
  folder = scratchFolder();
  store = workbookStore(folder);
});

async function openFile(name: string, content: Uint8Array) {
  const file = path.join(folder, name);
  writeFileSync(file, content);
  const view = await store.open(file);
  return { ...view, file, model: view.model as WorkbookModel };
}

const reopened = async (file: string) => store.session((await store.open(file)).id).model;

/** The model with another cell on its first worksheet. */
function withCell(model: WorkbookModel, address: string, cell: WorksheetCell): WorkbookModel {
  const [first, ...others] = model.sheets;
  return {
    ...model,
    sheets: [{ ...first!, cells: { ...first!.cells, [address]: cell } }, ...others],
  };
}

test("a new workbook is saved and opens as it was", async () => {
  const { id } = store.create("workbook");
  const file = path.join(folder, "own.xlsx");
  const model = sampleWorkbook();
  await store.save(id, model, file);
  expect(await reopened(file)).toEqual(model);
  const edited = withCell(model, "A9", { value: "", type: "number" });
  await store.save(id, edited);
  expect(await reopened(file)).toEqual(edited);
});

test("a workbook stays open to its owner on the day that its formulas cost too much", async () => {
  vi.useFakeTimers({ now: new Date(2024, 1, 1), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const rows = Array.from({ length: 20 }, (_, at) => {
    const formula = `=IF(TODAY()>DATE(2025,1,1),SUM(A${at + 1}:J${at + 9_999}),0)`;
    return [`M${at + 1}`, { formula }];
  });
  const cells = Object.fromEntries(rows) as Record<string, WorksheetCell>;
  const model: WorkbookModel = { kind: "workbook", sheets: [{ name: "Data", cells }] };
  const { id } = store.create("workbook");
  const file = path.join(folder, "own.xlsx");
  await store.save(id, model, file);
  store.draft(id, withCell(model, "A1", { value: 1 }));

  vi.setSystemTime(new Date(2025, 1, 1));
  store = workbookStore(folder);
  expect(store.recover(id).editable).toBe(true);
  expect(await workbookStore(folder).open(file)).toMatchObject({ editable: true, model });
  const edited = withCell(model, "A2", { value: 2 });
  expect(() => store.draft(id, edited)).toThrow("exceeds the local calculation limit");
  store.draft(id, withCell(blankWorkbook(), "A1", { value: 1 }));
});

test("a format that most cells have takes the room of one, in drafts as in files", async () => {
  const format = { numberFormat: "custom", formatCode: `0.00"${" of a long unit".repeat(15)}"` };
  const rows = Array.from({ length: 18_000 }, (_, row) => [`A${row + 1}`, { value: row, format }]);
  const cells = Object.fromEntries(rows) as Record<string, WorksheetCell>;
  const model: WorkbookModel = { kind: "workbook", sheets: [{ name: "Data", cells }] };
  expect(JSON.stringify(model).length).toBeGreaterThan(4 * 1024 * 1024);
  const { id } = store.create("workbook");
  const file = path.join(folder, "own.xlsx");
  await store.save(id, model, file);
  const edited = withCell(model, "A1", { value: "typed", type: "text" });
  store.draft(id, edited);
  const later = workbookStore(folder);
  expect(later.recover(id).model).toEqual(edited);
  expect((await later.open(file)).model).toEqual(model);
});

test("an edit is refused that gives the cells more looks than a file holds", () => {
  const { id } = store.create("workbook");
  const cells: Record<string, WorksheetCell> = {};
  for (let at = 1; at < 4_000; at++) cells[`A${at}`] = { format: { size: 6 + at / 100 } };
  const full: WorkbookModel = { kind: "workbook", sheets: [{ name: "Data", cells }] };
  const withSize = (model: WorkbookModel, address: string, size: number) =>
    withCell(model, address, { format: { size } });
  store.draft(id, full);
  expect(() => store.draft(id, withSize(full, "B1", 7.001))).toThrow("too many distinct styles");
  store.draft(id, withSize(full, "B1", 7));
  store.draft(id, withSize(full, "A1", 7.001));
});

test("an unchanged workbook of another program is saved byte for byte, also after an undo", async () => {
  const archive = foreignWorkbook();
  const { id, file, model, editable } = await openFile("a.xlsx", archive);
  expect(editable).toBe(true);
  await store.save(id, withCell(model, "D4", { value: "typed", type: "text" }));
  expect(readFileSync(file).equals(archive)).toBe(false);
  await store.save(id, structuredClone(model));
  expect(readFileSync(file).equals(archive)).toBe(true);
});

test("a worksheet keeps its name where no save could write another", async () => {
  const archive = foreignWorkbook({ parts: { "docProps/app.xml": titles("An export") } });
  const { id, file, model } = await openFile("a.xlsx", archive);
  const renamed = renameWorksheet(model, 0, "Sales");
  expect(() => store.validate(id, renamed)).toThrow("title metadata is not recognized");
  const edited = withCell(model, "D4", { value: 1, type: "number" });
  await store.save(id, edited);
  expect(await reopened(file)).toEqual(edited);
});

test("after a crash the draft of an imported workbook can be saved into its package", async () => {
  const { id, file, model } = await openFile("a.xlsx", foreignWorkbook());
  const edited = withCell(model, "D4", { value: 12.5, type: "number" });
  store.draft(id, edited);
  store = workbookStore(folder);
  store.recover(id);
  await store.save(id, withCell(edited, "D5", { formula: "=D4*2" }));
  const sheet = partText(readOfficeArchive(readFileSync(file)), "xl/worksheets/sheet1.xml");
  expect(sheet).toMatch(/<c r="D5"[^>]*><f>D4\*2<\/f><v>25<\/v>/);
});

test("templates and Strict files open as copies that lose nothing", async () => {
  const model = sampleWorkbook();
  const file = writeWorkbook(model);
  const template = officeTemplateKind(file, "workbook", true);
  expect(await openFile("a.xltx", template.bytes)).toMatchObject({
    model,
    path: "",
    name: "a.xlsx",
  });
  const strict = createStrictOffice(file, "workbook");
  expect(await openFile("b.xlsx", strict)).toMatchObject({ model, path: "", editable: true });
});

test("macros stay with the workbook through every save", async () => {
  const macroFile = foreignWorkbook({
    parts: { "xl/vbaProject.bin": "the project" },
    contentTypes: {
      "xl/workbook.xml": macroFormats.xlsm.macroType,
      "xl/vbaProject.bin": "application/vnd.ms-office.vbaProject",
    },
  });
  const { id, file, model, macrosPreserved } = await openFile("a.xlsm", macroFile);
  expect(macrosPreserved).toBe(true);
  const edited = withCell(model, "D4", { value: 1, type: "number" });
  await store.save(id, edited);
  await store.save(id, withCell(edited, "D5", { value: 2, type: "number" }));
  const files = readOfficeArchive(readFileSync(file), { allowMacros: true });
  expect(partText(files, "xl/vbaProject.bin")).toBe("the project");
  expect(await reopened(file)).toMatchObject({
    sheets: [{ cells: { D4: { value: 1 }, D5: { value: 2 } } }, {}, {}],
  });
});

test("a stored model that doesn't fit its package is not believed", async () => {
  const archive = foreignWorkbook();
  const files = readOfficeArchive(archive);
  const { model } = await openFile("a.xlsx", archive);
  const forged = { ...model, sheets: [...model.sheets, { name: "Nowhere", cells: {} }] };
  addWorkbookState(files, forged, { preserveArchive: true });
  expect((await openFile("b.xlsx", packWorkbook(files))).model).toEqual(model);
});

test("a stored model is never shown before its checks", async () => {
  const files = readOfficeArchive(foreignWorkbook());
  const forged = { kind: "workbook", sheets: [{ name: "Forged", cells: { A1: { value: {} } } }] };
  addWorkbookState(files, forged as unknown as WorkbookModel);
  const shown: string[] = [];
  await workbookFiles.readInSteps!(
    { bytes: packWorkbook(files), files },
    {
      cells: () => {},
      model: ({ sheets }) => void shown.push(sheets[0]!.name),
    },
  );
  expect(shown).toEqual(["Data"]);
});

test("a stored model with too many worksheets sends none of them ahead", async () => {
  const files = readOfficeArchive(foreignWorkbook());
  const { model } = await openFile("a.xlsx", packWorkbook(files));
  const sheets = Array.from({ length: 51 }, (_, at) => ({ name: `Forged ${at}`, cells: {} }));
  addWorkbookState(files, { ...model, sheets });
  const sent: object[] = [];
  await workbookFiles.readInSteps!(
    { bytes: packWorkbook(files), files },
    {
      cells: (cells) => void sent.push(cells),
      model: () => {},
    },
  );
  expect(sent).toEqual(model.sheets.map(({ cells }) => cells));
});

test("a result that changes and changes back is stored each time", async () => {
  const first = await openFile("a.xlsx", foreignWorkbook());
  const original = first.model.sheets[0]!.cells.B1!;
  const storedResult = () =>
    /<f>Data!B1<\/f><v>([^<]*)/.exec(
      partText(readOfficeArchive(readFileSync(first.file)), "xl/worksheets/sheet2.xml"),
    )![1];
  const before = storedResult();
  store.draft(first.id, withCell(first.model, "B1", { ...original, format: { bold: true } }));
  await store.save(first.id, withCell(first.model, "B1", { ...original, value: 0.5 }));
  expect(storedResult()).toBe("0.5");

  const { id, model } = await store.open(first.file);
  await store.save(id, withCell(model as WorkbookModel, "B1", original));
  expect(storedResult()).toBe(before);
});

test("a large workbook can be looked at before it is open", async () => {
  const model = largeWorkbook(1, 15_000);
  const strict = createStrictOffice(writeWorkbook(model), "workbook");
  const looks: unknown[] = [];
  store.firstLook = {
    cells: (cells) => void looks.push(cells),
    view: (view) => void looks.push(view),
    end: (id) => void looks.push(id),
  };
  const view = await openFile("large.xlsx", strict);
  expect(view).toMatchObject({ path: "", reason: expect.stringContaining("Strict") as string });
  expect(view.model).toEqual(model);
  const { id, name } = view;
  const look = { id, name, path: "", isOpening: true, model: view.model, editable: false };
  expect(looks).toEqual([view.model.sheets[0]!.cells, expect.objectContaining(look)]);

  const files = readOfficeArchive(writeWorkbook(model));
  files.delete(workbookStatePart);
  files.set("xl/styles.xml", Buffer.from("damaged"));
  await expect(openFile("damaged.xlsx", writeOfficeArchive(files))).rejects.toThrow();
  expect(looks.slice(2)).toEqual([expect.any(String)]);
  store.firstLook = undefined;
});
