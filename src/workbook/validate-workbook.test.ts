import { expect, test } from "vitest";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "./model/workbook-model";
import { blankWorkbook } from "./model/workbook-model";
import { largeWorkbook, sampleWorkbook } from "./testing/sample-workbook";
import { CheckedCells, validateWorkbook } from "./validate-workbook";

const sheet = (changes: object): WorksheetModel => ({ name: "Sheet1", cells: {}, ...changes });
const workbook = (...sheets: unknown[]) => ({ kind: "workbook", sheets }) as WorkbookModel;
const named = (...names: unknown[]) => workbook(...names.map((name) => sheet({ name })));
const cell = (changes: object, address = "A1") =>
  workbook(sheet({ cells: { [address]: changes } }));

test("gives a valid model back unchanged", () => {
  const model = sampleWorkbook();
  expect(validateWorkbook(model)).toBe(model);
  expect(model).toEqual(sampleWorkbook());
  validateWorkbook(blankWorkbook());
});

/** The innermost of so many records lies at that depth below the first. */
const nested = (depth: number): object => (depth === 0 ? {} : { inner: nested(depth - 1) });

const names = "Use unique worksheet names of 1–31 characters.";
const merge = (...merges: string[]) => workbook(sheet({ merges }));
const horizontal = "Use horizontal merged ranges of up to 10,000 cells in this preview.";

test.each<[string, unknown, string | undefined]>([
  ["another kind", { kind: "document", sheets: [] }, "Use 1–50 worksheets."],
  ["no record", null, "Use 1–50 worksheets."],
  ["a worse fault first", { kind: "x", date1904: "yes" }, "Invalid workbook date system."],
  ["a negative revision", { structureEditVersion: -1 }, "Invalid worksheet structure revision."],
  ["50 worksheets", named(...Array.from({ length: 50 }, (_, at) => `S${at}`)), undefined],
  ["51 worksheets", named(...Array.from({ length: 51 }, (_, at) => `S${at}`)), "Use 1–50"],
  ["a missing worksheet", workbook(null), names],
  ["one name in two cases", named("Budget", "BUDGET"), names],
  ["an apostrophe inside", named("Bud'get"), undefined],
  ["an apostrophe at the end", named("Budget'"), names],
  ["31 characters", named("n".repeat(31)), undefined],
  ["32 characters", named("n".repeat(32)), names],
  ["spaces only", named("   "), names],
  ["no cells", workbook(sheet({ cells: [] })), "Use up to 20,000 cells per sheet."],
  ["the last cell", cell({ value: 1 }, "XFD1048576"), undefined],
  ["a cell beyond", cell({ value: 1 }, "XFE1"), "Cell address is outside Excel limits"],
  ["a lower-case address", cell({ value: 1 }, "a1"), "Invalid cell address"],
  ["null as a value", cell({ value: null }), "Invalid cell value."],
  ["an infinite value", cell({ value: Infinity }), "Invalid cell value."],
  ["an infinite number elsewhere", workbook(sheet({ extra: [NaN] })), "Invalid cell value."],
  ["two lines", cell({ value: "a\n\tb" }), undefined],
  ["a bell", cell({ value: "a\u0007" }), "Invalid cell text."],
  ["an error", cell({ value: "#CALC!", type: "error" }), undefined],
  ["an unknown error", cell({ value: "#SPILL!", type: "error" }), "Invalid or unsupported works"],
  ["a formula that is no text", cell({ formula: 5 }), "Invalid cell text."],
  ["a foreign function", cell({ formula: "=FOO(1)" }), "Unsupported formula function: FOO"],
  ["an emptied number", cell({ value: "", type: "number" }), undefined],
  ["a tiny font", cell({ format: { size: 5 } }), "Font size must be 6–96"],
  ["custom without a code", cell({ format: { numberFormat: "custom" } }), "Use an Excel number"],
  ["a code without custom", cell({ format: { formatCode: "0" } }), "A custom code requires the"],
  ["wrapping by number", cell({ format: { wrap: 1 } }), "Invalid text wrapping."],
  ["a blank note", cell({ note: { author: " ", text: "x" } }), "Enter a note and an author"],
  ["records too deep", workbook(sheet({ cells: { A1: nested(61) } })), "The text model is too com"],
  ["records just not too deep", workbook(sheet({ cells: { A1: nested(60) } })), undefined],
  ["half a character", cell({ value: "\ud83d" }), "Text contains an invalid Unicode sequence."],
  ["a wide column", workbook(sheet({ columnWidths: { A: 101 } })), "Column widths must be 4–100."],
  ["a wrong column", workbook(sheet({ columnWidths: { a: 10 } })), "Invalid cell address"],
  ["a tall row", workbook(sheet({ rowHeights: { 1048576: 409.5 } })), undefined],
  ["row 0", workbook(sheet({ rowHeights: { 0: 20 } })), "Row heights must be 6–409.5 points"],
  ["heights that are null", workbook(sheet({ rowHeights: null })), "Use up to 20,000 custom row"],
  ["10,000 merged cells", merge("A1:NTP1"), undefined],
  ["10,001 merged cells", merge("A1:NTQ1"), horizontal],
  ["merged rows", merge("A1:A2"), horizontal],
  ["three ends", merge("A1:B1:C1"), "Invalid merged range."],
  ["touching merges", merge("A1:C1", "D1:E1", "C2:D2"), undefined],
  ["overlapping merges", merge("A1:C1", "C1:E1"), "Merged ranges cannot overlap."],
])("%s", (_, model, sentence) => {
  const validate = () => validateWorkbook(model as WorkbookModel);
  if (sentence) expect(validate).toThrow(sentence);
  else validate();
});

test("filters share 100,000 data rows", () => {
  const filtered = (...rows: number[]) =>
    workbook(
      ...rows.map((count, at) =>
        sheet({ name: `S${at}`, autoFilter: { ref: `A1:A${count + 1}`, columns: [] } }),
      ),
    );
  validateWorkbook(filtered(60_000, 40_000));
  expect(() => validateWorkbook(filtered(60_000, 40_001))).toThrow(
    "Filter up to 100,000 data rows per workbook.",
  );
});

test("the size is that of the JSON text", () => {
  const value = 'é"\\\n漢😀'.repeat(10_000);
  const cells = Object.fromEntries(
    Array.from({ length: 23 }, (_, row) => [`A${row + 1}`, { value }]),
  );
  const model = { ...workbook(sheet({ cells })), filler: "\u0001" };
  const room = 4 * 1024 * 1024 - new TextEncoder().encode(JSON.stringify(model)).length;
  expect(room).toBeGreaterThan(0);
  validateWorkbook({ ...model, filler: `\u0001${"x".repeat(room)}` } as WorkbookModel);
  expect(() =>
    validateWorkbook({ ...model, filler: `\u0001${"x".repeat(room + 1)}` } as WorkbookModel),
  ).toThrow("Workbook model exceeds 4 MiB.");
});

test("cells that were checked before still count", () => {
  const checked = new CheckedCells();
  const note = { author: "Ann", text: "Why?" };
  const noted = (count: number, name: string) => {
    const cells: Record<string, WorksheetCell> = {};
    for (let row = 1; row <= count; row++) cells[`A${row}`] = { note };
    return sheet({ name, cells });
  };
  const first = noted(600, "First");
  const second = noted(400, "Second");
  validateWorkbook(workbook(first, second), checked);
  validateWorkbook(workbook(first, second), checked);
  expect(() => validateWorkbook(workbook(first, second, noted(1, "Third")), checked)).toThrow(
    "Use up to 1,000 cell notes per workbook.",
  );
  const twice = workbook(first, { ...first, name: "Copy" });
  expect(() => validateWorkbook(twice, checked)).toThrow("Use up to 1,000 cell notes");
});

test("a workbook holds 100,000 cells", () => {
  const { sheets } = largeWorkbook(5, 20_000);
  const short = sheets.map((each) => ({
    ...each,
    cells: Object.fromEntries(Object.keys(each.cells).map((address) => [address, {}])),
  }));
  validateWorkbook(workbook(...short));
  const extra = sheet({ name: "Extra", cells: { A1: {} } });
  expect(() => validateWorkbook(workbook(...short, extra))).toThrow(
    "Workbook exceeds 100,000 cells.",
  );
});
