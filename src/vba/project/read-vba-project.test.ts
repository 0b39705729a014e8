/*
 * Runs readVbaProject on small macro files built in memory and compares the host bindings that
 * come out. One project with two document modules and a standard one serves most cases. Single
 * parts of the workbook are replaced to move a code name, change a relationship or break a
 * worksheet.
 */
import { expect, test } from "vitest";
import { NS } from "../../core/office/office-xml";
import { relationships } from "../../core/office/testing/package-of";
import { makeMacroFile, makeVbaProject } from "../testing/macro-project";
import { readVbaProject } from "./read-vba-project";

const project = makeVbaProject([
  { name: "ThisWorkbook", type: "document", source: "" },
  { name: "sheet1", type: "document", source: "" },
  { name: "Main", source: "" },
]);

test("worksheets, the workbook and documents have their modules", () => {
  expect(readVbaProject(makeMacroFile("xlsm", project), "xlsm").hostBindings).toEqual({
    thisworkbook: { kind: "workbook" },
    sheet1: { kind: "sheet", sheetName: "Data" },
  });
  const letter = makeVbaProject([{ name: "ThisDocument", type: "document", source: "" }]);
  expect(readVbaProject(makeMacroFile("docm", letter), "docm").hostBindings).toEqual({
    thisdocument: { kind: "document" },
  });
  // This project has two document modules, so neither can be taken for the document's own.
  expect(readVbaProject(makeMacroFile("docm", project), "docm").hostBindings).toEqual({});
});

const worksheet = (properties: string, cells = "") =>
  `<worksheet xmlns="${NS.sheet}">${properties}<sheetData>${cells}</sheetData></worksheet>`;

const bindings = (parts: Record<string, string>) =>
  readVbaProject(makeMacroFile("xlsm", project, parts), "xlsm").hostBindings;

const first = "xl/worksheets/sheet1.xml";
/**
 * Replaces the whole relationships part, so the entries for the second sheet and the macro project
 * have to be repeated. Only the first sheet's type and target vary.
 */
const relations = (type: string, target = "worksheets/sheet1.xml") => ({
  "xl/_rels/workbook.xml.rels": relationships({
    rId1: [type, target],
    rId2: ["worksheet", "worksheets/sheet2.xml"],
    rId9: ["vbaProject", "vbaProject.bin"],
  }),
});

test("a worksheet is found behind any number of cells, and a chart is none", () => {
  // Each row has 15 characters, which puts 2,250,000 characters of cells behind the sheetPr.
  const rows = "<row><c/></row>".repeat(150_000);
  const data = worksheet('<sheetPr codeName="SHEET1"/>', rows);
  expect(bindings({ [first]: data })).toMatchObject({ sheet1: { sheetName: "Data" } });
  expect(bindings(relations("chartsheet"))).not.toHaveProperty("sheet1");
});

// The first case repeats the workbook's code name in other case. The bare worksheet element fails
// because it has no namespace.
test.each<[string, Record<string, string>]>([
  [
    "Invalid or ambiguous Office host",
    { [first]: worksheet('<sheetPr codeName="thisworkbook"/>') },
  ],
  ["does not identify a document", { [first]: worksheet('<sheetPr codeName="Main"/>') }],
  ["Ambiguous VBA worksheet properties.", { [first]: worksheet("<sheetPr/><sheetPr/>") }],
  ["Invalid VBA worksheet host.", { [first]: "<worksheet/>" }],
  ["VBA worksheet host is missing.", relations("worksheet", "gone.xml")],
])("refuses: %s", (sentence, parts) => {
  expect(() => bindings(parts)).toThrow(sentence);
});
