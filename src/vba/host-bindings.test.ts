import { expect, test } from "vitest";
import type { RichDocument } from "../documents/model/rich-document";
import type { WorkbookModel } from "../workbook/model/workbook-model";
import {
  compileVbaHostBindings,
  compileVbaHostSheetAliases,
  rebindProjectHostReferences,
} from "./host-bindings";
import type { VbaOfficeObject, VbaProject } from "./host";

const modules = [
  { name: "ThisWorkbook", type: "document" },
  { name: "Sheet1", type: "document" },
  { name: "Main", type: "standard" },
] as const;

const bindings = (hostBindings: unknown) =>
  compileVbaHostBindings({ modules, hostBindings } as unknown as VbaProject, modules);

test("document modules belong to what the file says, or else to what they are named after", () => {
  const sheet = { kind: "sheet", sheetName: "Data" };
  expect([...bindings({ sheet1: sheet })]).toEqual([["sheet1", sheet]]);
  expect([...bindings(undefined)]).toEqual([["thisworkbook", { kind: "workbook" }]]);
});

test.each<[unknown, string]>([
  [[], "Invalid VBA host bindings."],
  [{ main: { kind: "workbook" } }, "Invalid VBA host binding identity."],
  [{ sheet1: { kind: "chart" } }, "Invalid VBA host binding identity."],
  [{ sheet1: { kind: "sheet" } }, "Invalid VBA worksheet host binding."],
  [{ sheet1: { kind: "workbook", sheetName: "Data" } }, "Invalid VBA worksheet host binding."],
  [{ sheet1: { kind: "workbook" }, thisworkbook: { kind: "workbook" } }, "Ambiguous VBA host"],
])("%j binds nothing: %s", (value, sentence) => {
  expect(() => bindings(value)).toThrow(sentence);
});

test("renamed worksheets are known by both names", () => {
  expect(compileVbaHostSheetAliases({ Old: "New", new: "Old" }).get("old")).toBe("New");
  expect(() => compileVbaHostSheetAliases({ a: "B", b: "b" })).toThrow("Ambiguous");
  const many = Object.fromEntries(Array.from({ length: 51 }, (_, at) => [`a${at}`, `b${at}`]));
  expect(() => compileVbaHostSheetAliases(many)).toThrow("Invalid VBA worksheet rename");
});

const workbook = (names: string[], more: Partial<WorkbookModel> = {}): WorkbookModel => ({
  kind: "workbook",
  sheets: names.map((name) => ({ name, cells: {} })),
  ...more,
});
const object = (fields: object) => ({ tag: "office", kind: "range", ...fields }) as VbaOfficeObject;

test("kept ranges and names follow their worksheet when it moves or is renamed", () => {
  const name = { name: "Total", scope: "Plan", sheet: "Plan", ref: "A1" };
  const previous = workbook(["Data", "Plan"], { namedRanges: [name] });
  const renamed = workbook(["Data", "Archive"], {
    namedRanges: [{ ...name, scope: "Archive", sheet: "Archive" }],
    worksheetNameEditVersion: 1,
  });
  const [range, total, gone] = [
    object({ sheet: 1 }),
    object({ kind: "excelName", definition: name }),
    object({ kind: "excelName", definition: { ...name } }),
  ];
  const font = object({ kind: "format", range });
  const renames = rebindProjectHostReferences([font, total, gone], previous, renamed);
  expect(renames?.get("plan")).toBe("Archive");
  expect(total).toMatchObject({ definition: renamed.namedRanges![0] });
  expect(gone).toMatchObject({ deleted: true });

  rebindProjectHostReferences([font], renamed, workbook(["Archive", "Data"]));
  expect(range).toMatchObject({ sheet: 0 });
});

test("nothing moves when one kept object has lost its place", () => {
  const objects = [object({ sheet: 1 }), object({ sheet: 0 })];
  const rebind = () =>
    rebindProjectHostReferences(objects, workbook(["Gone", "Plan"]), workbook(["Plan"]));
  expect(rebind).toThrow("A retained VBA worksheet was removed or renamed.");
  expect(objects).toMatchObject([{ sheet: 1 }, { sheet: 0 }]);
});

test("kept ranges of a document outlast what the editor fills in, and no typing", () => {
  const document = (...content: object[]) =>
    ({
      kind: "document",
      doc: { type: "doc", content: [{ type: "paragraph", content }] },
    }) as RichDocument;
  const marks = [{ type: "bold" }, { type: "italic" }];
  const previous = document({ type: "text", text: "Hello", marks });
  const reordered = document({ type: "text", text: "Hello", marks: [...marks].reverse() });
  const typed = document({ type: "text", text: "Hello!", marks });
  const range = object({ kind: "wordRange", start: 0, end: 2 });
  expect(() => rebindProjectHostReferences([range], previous, reordered)).not.toThrow();
  expect(() => rebindProjectHostReferences([], previous, typed)).not.toThrow();
  expect(() => rebindProjectHostReferences([range], previous, typed)).toThrow("cannot be rebound");
  expect(() => rebindProjectHostReferences([], previous, workbook(["A"]))).toThrow("host changed");
});
