import { expect, test, vi } from "vitest";
import { blankWorkbook, type WorkbookModel } from "../model/workbook-model";
import { frozen } from "../testing/frozen";
import { sampleWorkbook } from "../testing/sample-workbook";
import { validateWorkbook } from "../validate-workbook";
import { enterCellText } from "./cells/cell-input";
import { pasteCells } from "./cells/paste-cells";
import { renameWorkbookDefinition, renameWorkbookName } from "./names/rename-name";
import { addWorksheetTable } from "./worksheets/analysis-objects";
import { renameWorksheet } from "./worksheets/rename-worksheet";

const always = { allowBlank: true, message: "" };

/** Sheet Two has a Rate of its own. */
const rates: WorkbookModel = {
  kind: "workbook",
  sheets: [
    {
      name: "One",
      cells: {
        A1: { formula: "=A2*Rate+Two!Rate" },
        A2: { value: 1 },
        A3: { formula: '=RATE(1,2,3)&"Rate"' },
      },
      validations: [{ ref: "B1", type: "custom", ...always, formula: "=B1<Rate" }],
    },
    { name: "Two", cells: { A1: { formula: "=Rate+One!Rate" } } },
  ],
  namedRanges: [
    { name: "Rate", sheet: "One", formula: "=0.19" },
    { name: "Rate", scope: "Two", sheet: "One", formula: "=0.07" },
    { name: "Gross", sheet: "One", formula: "=One!$A$2*(1+Rate)" },
  ],
};
const interest = { name: "rate", newName: "Interest" };

test("a renamed name is followed wherever it is meant", () => {
  const model = frozen(structuredClone(rates));
  const renamed = renameWorkbookName(model, interest);
  validateWorkbook(renamed);
  const [one, two] = renamed.sheets;
  expect(one!.cells.A1).toEqual({ formula: "=A2*Interest+Two!Rate" });
  expect(one!.cells.A3).toBe(model.sheets[0]!.cells.A3);
  expect(one!.validations).toMatchObject([{ formula: "=B1<Interest" }]);
  expect(two!.cells.A1).toEqual({ formula: "=Rate+One!Interest" });
  expect(renamed.namedRanges).toMatchObject([
    { name: "Interest" },
    { name: "Rate", scope: "Two" },
    { name: "Gross", formula: "=One!$A$2*(1+Interest)" },
  ]);
  expect(renameWorkbookName(renamed, { name: "Interest", newName: "Rate" })).toEqual(model);
});

test("macros rename the name they hold, and count what that changes", () => {
  const [entry] = rates.namedRanges!;
  const edited = vi.fn();
  const renamed = renameWorkbookDefinition(rates, entry!, "Interest", edited);
  expect(renamed).toEqual(renameWorkbookName(rates, interest));
  expect(edited).toHaveBeenCalledTimes(5); // four formulas and the name
  expect(() => renameWorkbookDefinition(renamed, entry!, "Other", edited)).toThrow(
    "The workbook name was deleted.",
  );
});

test.each([
  ["the renamed name would hide one in use", { name: "Rate", scope: "Two", newName: "Gross" }],
  ["another one would hide the renamed name", { name: "Gross", newName: "Tax" }],
])("no formula changes its meaning because %s", (_, rename) => {
  const [one, two] = rates.sheets;
  const cells = { A1: { formula: "=Gross" } };
  const tax = { name: "Tax", scope: "Two", sheet: "One", formula: "=1" };
  const model = { ...rates, sheets: [one!, { ...two!, cells }] };
  model.namedRanges = [...rates.namedRanges!, tax];
  expect(() => renameWorkbookName(frozen(model), rename)).toThrow(
    "This name is already used in a worksheet that refers to it. Choose another name.",
  );
});

test("a renamed worksheet is followed everywhere", () => {
  const model = frozen(sampleWorkbook());
  const renamed = renameWorksheet(renameWorksheet(model, 1, "A1"), 2, "Müller's");
  validateWorkbook(renamed);
  expect(renamed.sheets[3]!.pivotSource!.sheet).toBe("Müller's");
  expect(renamed.namedRanges![2]).toMatchObject({ sheet: "A1", scope: "A1" });
  expect(renamed.sheets[0]).toBe(model.sheets[0]);
  const back = renameWorksheet(renameWorksheet(renamed, 1, "Bob's rules"), 2, "Analysis");
  expect(back).toEqual({ ...model, worksheetNameEditVersion: 6 });
});

test("a worksheet takes its name in capitals, and none that another one has", () => {
  expect(renameWorksheet(rates, 0, "ONE").sheets[1]!.cells.A1!.formula).toBe("=Rate+'ONE'!Rate");
  for (const name of ["TWO", " ", "a\tb", "it's/", "'x", "x".repeat(32), undefined])
    expect(() => renameWorksheet(rates, 0, name as string)).toThrow(
      "Use a unique worksheet name of 1–31 characters.",
    );
});

test("a renamed table heading is followed, and one that moves is found again", () => {
  const texts = { A1: "Region", B1: "Net", C1: "Tax", A2: "North", B2: "1", C2: "2" };
  const values = Object.entries(texts).map(([id, value]) => [id, { value, type: "text" }]);
  const formulas = {
    D2: { formula: "=[@Net]+Sales[@Net]" },
    E2: { formula: '=SUM(sales[[net]:[Tax]],Other[Net],Sales[[#All],[Tax]])&"Sales[Net]"' },
  };
  const cells = { ...Object.fromEntries(values), ...formulas };
  const tables = [{ name: "Sales", ref: "A1:D2" }];
  const model: WorkbookModel = frozen({
    kind: "workbook",
    sheets: [{ name: "One", cells, tables }],
  });
  const { D2, E2 } = enterCellText(model, 0, "B1", "Bob's net").sheets[0]!.cells;
  expect(D2!.formula).toBe("=[@Bob's net]+Sales[@Bob's net]");
  expect(E2!.formula).toBe(
    '=SUM(sales[[Bob\'s net]:[Tax]],Other[Net],Sales[[#All],[Tax]])&"Sales[Net]"',
  );
  const paste = (text: string, cell: string) =>
    pasteCells(model, 0, cell, { text, read: () => "" }).sheets[0]!.cells.D2!.formula;
  expect(paste("a]b", "B1")).toBe("=[@a b]+Sales[@a b]"); // formulas can't say the heading
  expect(paste("Tax\tNet", "B1")).toBe("=[@Tax]+Sales[@Tax]");
  expect(paste("Tax\tNet\n3\t4", "B1")).toBe("=[@Net]+Sales[@Net]"); // a newer list
});

test("headings of a table are texts, whatever is typed there", () => {
  const typed = { A1: "Article", B1: "15%", C1: "2024", D1: "12/31/2026", E1: "TRUE", B2: "0.15" };
  const list = Object.entries(typed).reduce(
    (model, [id, text]) => enterCellText(model, 0, id, text),
    blankWorkbook(),
  );
  const model = frozen(addWorksheetTable(list, 0, "A1:E2", "Prices"));
  const { cells } = enterCellText(model, 0, "C1", "2025").sheets[0]!;
  expect(["B1", "C1", "D1", "E1"].map((id) => cells[id]!.value)).toEqual([
    ...["15%", "2025", "12/31/2026", "TRUE"],
  ]);
  expect(cells.B2).toMatchObject({ type: "number" });
});
