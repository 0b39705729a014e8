import { mkdirSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { DocumentModel } from "../../core/model/document-model";
import { DocumentStore } from "../../core/store/document-store";
import { fakeFormats } from "../../core/store/testing/fake-formats";
import { documentFiles } from "../../documents/word/document-files";
import { enterCellText } from "../../workbook/edits/cells/cell-input";
import { workbookFiles } from "../../workbook/files/workbook-files";
import type { CellValue, WorkbookModel } from "../../workbook/model/workbook-model";
import { TemplateLibrary } from "./template-library";

const note: DocumentModel = { kind: "text", text: "Bring tea." };

function library(prepare?: (folder: string) => void) {
  const workspace = path.join(scratchFolder(), "workspace");
  const folder = path.join(workspace, "Templates");
  mkdirSync(workspace);
  prepare?.(folder);
  const store = new DocumentStore(path.join(workspace, "../data"), workspace, {
    ...fakeFormats,
    document: documentFiles,
    workbook: workbookFiles,
  });
  const start = () => new TemplateLibrary(workspace, (model) => store.validateModel(model));
  return { folder, store, start, templates: start() };
}

test("every built-in template can be edited, saved and read again", async () => {
  const { store, templates } = library();
  const { entries, warnings } = await templates.list();
  expect([entries.length, warnings]).toEqual([11, 0]);
  for (const { id, kind, name } of entries) {
    const { model } = templates.get(id);
    const view = store.createFromModel(model, name);
    const format = (kind === "document" ? documentFiles : workbookFiles) as typeof documentFiles;
    const read = format.read(await store.serialize(view.id, model));
    expect(read.model).toEqual(model);
    Object.assign(model, { kind: "text" }); // whatever becomes of this one
    expect(templates.get(id).model.kind).toBe(kind);
  }
});

test.each<[string, Record<string, string>, Record<string, CellValue>]>([
  [
    "monthly-budget",
    { B2: "900", C2: "950", B3: "400", C3: "380" },
    { D2: 50, D3: 20, B8: 400, C8: 380, D8: 20, B9: 500, C9: 570 },
  ],
  ["expense-log", { D2: "5", D3: "7" }, { D4: 12 }],
  ["inventory", { C2: "2", E2: "10", C3: "3", E3: "1" }, { F2: 20, F3: 3, F4: 23 }],
  [
    "workbook-invoice",
    { B2: "2", C2: "50", B3: "1", C3: "100", B5: "19%" },
    { D4: 200, D6: 38, D7: 238 },
  ],
])("%s calculates what people type: %j", (id, typed, results) => {
  let model = library().templates.get(id).model as WorkbookModel;
  for (const [address, text] of Object.entries(typed))
    model = enterCellText(model, 0, address, text);
  const engine = createWorksheetEngine(model, model.sheets[0]!.name);
  for (const [address, value] of Object.entries(results))
    expect([address, engine.getCellValue(address)]).toEqual([address, value]);
});

test("the user's own templates are listed by name, and what is none is counted", async () => {
  const { folder, start, templates } = library();
  const id = (await templates.save(" Packing list ", note))!;
  const file = path.join(folder, `${id.slice("personal:".length)}.tamwick-template.json`);
  const strange = file.replace(/[0-9a-f]{4}\.tam/, "0000.tam");
  for (const name of ["Bill.DOTX", "Costs.xlt", "a:b.dotx", "photo.png", "letter.docx"])
    writeFileSync(path.join(folder, name), "");
  writeFileSync(strange, JSON.stringify({ version: 1, id: "another", name: "x", model: note }));
  symlinkSync(path.join(folder, "Bill.DOTX"), path.join(folder, "Link.dotx"));

  const own = async (library = templates) => {
    const { entries, warnings } = await library.list();
    return [...entries.slice(11).map(({ name, kind }) => `${name}: ${kind}`), warnings];
  };
  const listed = ["Bill: document", "Costs: workbook", "Packing list: text", 3];
  expect(await own()).toEqual(listed);
  expect(await own(start())).toEqual(listed);
  expect(templates.get(id)).toMatchObject({ name: "Packing list", model: note });

  // Changed by hand after it was listed.
  const other = { version: 1, id: id.slice("personal:".length), name: "Camping", model: note };
  writeFileSync(file, JSON.stringify(other));
  expect(await own()).toEqual(["Bill: document", "Camping: text", "Costs: workbook", 3]);
});

test.each([
  ["a link", (folder: string) => symlinkSync("/tmp", folder)],
  ["a file", (folder: string) => writeFileSync(folder, "")],
])("where %s stands in place of the folder, only saving fails", async (what, prepare) => {
  const { folder, templates } = library(prepare);
  expect(await templates.list()).toMatchObject({ entries: { length: 11 }, warnings: 1 });
  await expect(templates.save("List", note)).rejects.toThrow(`is ${what}. Rename it`);
  renameSync(folder, `${folder} before`);
  await templates.save("List", note);
  expect((await templates.list()).entries).toHaveLength(12);
});

test("the largest file can become a template", async () => {
  const { store, templates } = library();
  const line = "\\".repeat(1023) + "\n"; // JSON writes each of them as two
  const model: DocumentModel = { kind: "text", text: line.repeat(3071) };
  expect(JSON.stringify(store.validateModel(model)).length).toBeGreaterThan(6 * 1024 ** 2 - 4096);
  expect(templates.get((await templates.save("Long", model))!).model).toEqual(model);
});

test.each(["   ", "x".repeat(81), `${"x".repeat(80)} `, "a\tb"])(
  "no template is called %j",
  (name) =>
    expect(library().templates.save(name, note)).rejects.toThrow("Use a template name of 1–80"),
);
