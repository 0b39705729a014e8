/*
 * Checks which edits of an imported workbook the validator refuses, with which sentence, and which
 * it lets through. One imported model serves as the source of all tests, and edits are made on
 * copies of it. The table pairs each forbidden edit with its error, while the last test chains
 * permitted renames and a deletion, each validated against that same source.
 */
import { expect, test } from "vitest";
import { renameWorkbookName } from "../../edits/names/rename-name";
import { renameWorksheet } from "../../edits/worksheets/rename-worksheet";
import { deleteWorkbookName } from "../../edits/names/defined-names";
import type { WorkbookModel } from "../../model/workbook-model";
import { foreignWorkbook } from "../../testing/foreign-workbook";
import { importWorkbook } from "../import/import-workbook";
import { validateImportedWorkbook } from "./validate-imported-workbook";

/**
 * Shared by all tests, so none may change it: a changed source would make later comparisons
 * meaningless.
 */
const { model: source } = importWorkbook(foreignWorkbook());

/**
 * The result is ignored, which lets an assignment, a pop or a delete stand as an edit in one line.
 */
type Edit = (model: WorkbookModel) => unknown;
/**
 * Returns a function, since expect has to make the call itself to catch an error. Where success is
 * expected, the tests call it at once with a second pair of brackets.
 */
const check = (model: WorkbookModel) => () => validateImportedWorkbook(source, model);

/** Sets the formula of the first list of choices, which uses the name Cities. */
const choose =
  (formula: string): Edit =>
  (model) =>
    Object.assign(model.sheets[0]!.validations![0]!, { formula });

const rules = "Imported worksheet rules are preserved. Create a new workbook to add these rules.";
/**
 * Expected for a swap of worksheets too: they are known by position, so reversing them looks like
 * renaming without the operation.
 */
const renamedOtherwise = "Keep imported worksheet names and order unless using Rename worksheet.";

// The sentence serves as the title and as the text that the error must contain. Checks run in a
// fixed order, so an edit has to pass all those before the one it is meant for.
test.each<[string, Edit]>([
  [
    "Imported worksheet structures are preserved until their metadata can be updated safely.",
    (model) => (model.structureEditVersion = 1),
  ],
  ["Invalid worksheet name revision.", (model) => (model.worksheetNameEditVersion = -1)],
  ["Imported worksheets cannot be removed in this editor yet.", ({ sheets }) => sheets.pop()],
  [renamedOtherwise, ({ sheets }) => (sheets[1]!.name = "Sales")],
  [renamedOtherwise, ({ sheets }) => sheets.reverse()],
  [
    "Use a valid worksheet name.",
    (model) => {
      // Without a higher revision, the changed name would already fail as a rename made outside
      // the operation and never reach the check of its characters.
      model.worksheetNameEditVersion = 1;
      model.sheets[1]!.name = "a\nb";
    },
  ],
  ["Worksheet names must be unique.", ({ sheets }) => sheets.push({ name: "DATA", cells: {} })],
  [
    "Imported workbook name identity changed.",
    ({ namedRanges }) => (namedRanges![0]!.sourceNameId = 1),
  ],
  [
    "Imported name scope changes are not implemented yet.",
    ({ namedRanges }) => (namedRanges![0]!.scope = "Data"),
  ],
  [rules, ({ sheets }) => (sheets[0]!.autoFilter = { ref: "A1:A2", columns: [] })],
  [
    rules,
    ({ sheets }) =>
      sheets.push({ name: "New", cells: {}, validations: source.sheets[0]!.validations! }),
  ],
  [rules, ({ sheets }) => delete sheets[0]!.validations],
  [rules, choose("=Rate")],
  [rules, choose("=Towns")],
  [rules, choose("=Cities&1")],
  ["Keep the imported workbook date system.", (model) => (model.date1904 = true)],
  [
    "Unsupported imported print settings are preserved.",
    ({ sheets }) => (sheets[0]!.printLayoutUnsupported = ["custom paper dimensions"]),
  ],
])("%s (%s)", (sentence, edit) => {
  // A deep copy, because the edits change nested objects in place.
  const model = structuredClone(source);
  edit(model);
  expect(check(model)).toThrow(sentence);
});

test("print settings that the package alone knows stay", () => {
  const sheet = { ...source.sheets[0]!, printLayoutUnsupported: ["custom paper dimensions"] };
  // The mark stands in the source as well as in the edited model. The two lists are then equal,
  // and only the changed print setup can cause the error.
  const unsupported = { ...source, sheets: source.sheets.with(0, sheet) };
  const printSetup = { ...sheet.printSetup, top: 1 };
  const edited = { ...unsupported, sheets: source.sheets.with(0, { ...sheet, printSetup }) };
  expect(() => validateImportedWorkbook(unsupported, edited)).toThrow(
    "Unsupported imported print settings are preserved.",
  );
});

// Each step builds on the model of the one before, while the source keeps the first names
// throughout. toBe asks for the very object that was passed in, not an equal copy.
test("rules follow worksheets and names that get new names", () => {
  const renamed = renameWorksheet(source, 1, "Sales");
  expect(renamed.sheets[0]!.validations![1]).toMatchObject({ formula: "='Sales'!$A$1:$A$3" });
  expect(check(renamed)()).toBe(renamed);
  // Other letter case and missing quotes still name the same worksheet, as both formulas are
  // brought to one spelling before they are compared. The copy leaves the renamed model intact for
  // the next steps.
  const unquoted = structuredClone(renamed);
  Object.assign(unquoted.sheets[0]!.validations![1]!, { formula: "=sales!$A$1:$A$3" });
  expect(check(unquoted)()).toBe(unquoted);

  const towns = renameWorkbookName(renamed, { name: "Cities", newName: "Towns" });
  expect(towns.sheets[0]!.validations![0]).toMatchObject({ formula: "=Towns" });
  expect(check(towns)()).toBe(towns);
  // With the name gone from the edited model, its uses in rules are no longer compared, so the
  // rule still passes.
  const deleted = deleteWorkbookName(towns, "Towns");
  expect(check(deleted)()).toBe(deleted);
});
