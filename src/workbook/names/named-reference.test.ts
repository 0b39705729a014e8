import { expect, test } from "vitest";
import type { WorkbookName } from "../model/workbook-name";
import { findNamedRange } from "./find-name";
import { namedReference } from "./named-reference";

const name = (name: string, meaning: Partial<WorkbookName>): WorkbookName => ({
  name,
  sheet: "Sales",
  ...meaning,
});

const model = {
  sheets: [{ name: "Sales" }, { name: "Q1 Bob's" }, { name: "Größe" }],
  namedRanges: [
    name("Total", { ref: "A1" }),
    name("total", { ref: "B1:B9", scope: "Q1 Bob's", sheet: "Q1 Bob's" }),
    name("Gone", { ref: "#REF!" }),
    name("Alias", { formula: "=Total" }),
    name("Local", { formula: "='Q1 Bob''s'!Total" }),
    name("Fixed", { formula: "=Größe!$B$2:$C$3" }),
    name("Below", { formula: "=Sales!A2" }), // one row below the formula's cell
    name("Here", { formula: "=!$A$1" }),
    name("Rate", { formula: "=0.19" }),
    name("Yes", { formula: "=TRUE" }),
    name("Broken", { formula: "=Sales!#REF!" }),
    name("Ping", { formula: "=Pong" }),
    name("Pong", { formula: "=Ping" }),
  ],
};

test.each([
  ["Sales", "TOTAL", "Sales", "A1"],
  ["q1 bob's", "Total", "Q1 Bob's", "B1:B9"], // the worksheet's own name comes first
  ["Sales", "'Q1 Bob''s'!Total", "Q1 Bob's", "B1:B9"],
  ["Sales", "Größe!Total", "Sales", "A1"], // none of its own, so the workbook's
  ["Q1 Bob's", "Alias", "Sales", "A1"], // formulas of names see the workbook's names only
  ["Sales", "Local", "Q1 Bob's", "B1:B9"],
  ["Sales", "Fixed", "Größe", "B2:C3"],
  ["Sales", " $a$1:$b$2 ", "Sales", "A1:B2"],
  ["Sales", "Größe!c3", "Größe", "C3"],
  ["Größe", "Here", "Größe", "A1"],
])("on %s, %s is %s!%s", (sheetName, text, sheet, ref) => {
  expect(namedReference(model, sheetName, text)).toEqual({ sheet, ref });
});

test("relative names count from the cell that uses them", () => {
  const below = () => namedReference(model, "Sales", "Below", new Set(), "C5");
  expect(below()).toEqual({ sheet: "Sales", ref: "C6" });
  expect(() => namedReference(model, "Sales", "Below")).toThrow(
    "A relative name requires the current formula cell.",
  );
});

test.each([
  ["Missing", "#NAME?"],
  ["Missing!A1", "#REF!"],
  ["Gone", "#REF!"],
  ["Broken", "#REF!"],
  ["Größe!Here", "#REF!"], // which worksheet would it be?
  ["Rate", "#VALUE!"],
  ["Yes", "#VALUE!"],
  ["Ping", "#CIRCULAR!"],
  ["1+1", "Use a cell or rectangular range, such as A1 or A1:B20."],
  ["B2:A1", "Choose a range from its top-left to bottom-right cell."],
  ["A1:A100001", "A named range can contain up to 100,000 cells."],
])("%s fails with %s", (text, message) => {
  expect(() => namedReference(model, "Sales", text)).toThrow(message);
});

test("names may lead to each other 128 times", () => {
  const chain = (length: number) => ({
    sheets: [{ name: "Sales" }],
    namedRanges: Array.from({ length }, (_, at) =>
      name(`n_${at}`, at === length - 1 ? { ref: "A1" } : { formula: `=n_${at + 1}` }),
    ),
  });
  expect(namedReference(chain(128), "Sales", "n_0")).toEqual({ sheet: "Sales", ref: "A1" });
  expect(() => namedReference(chain(129), "Sales", "n_0")).toThrow("#NUM!");
});

test("without a worksheet only the workbook's names are seen", () => {
  expect(findNamedRange(model, "", "total")?.ref).toBe("A1");
});
