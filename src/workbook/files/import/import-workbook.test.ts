import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import type { CellFormat, WorksheetCell } from "../../model/workbook-model";
import {
  relationships,
  smallPackage,
  type SmallPackage,
  smallPackageParts,
} from "../../testing/small-package";
import { importWorkbook } from "./import-workbook";

const open = (content: SmallPackage) => importWorkbook(smallPackage(content));
const row = (cells: string) => `<sheetData><row r="1">${cells}</row></sheetData>`;
const a1 = (sheet: string, content: SmallPackage = {}) =>
  open({ ...content, sheets: { Data: sheet } }).model.sheets[0]!.cells.A1;

test("an ordinary workbook opens for editing in its own package", () => {
  const { model, ...result } = open({
    sheets: {
      Data:
        '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" state="frozen"/></sheetView></sheetViews>' +
        '<sheetFormatPr defaultRowHeight="20" customHeight="1"/><cols><col min="2" max="4" width="12"/></cols>' +
        '<sheetData><row r="1" ht="30"><c r="A1"><v>2</v></c></row></sheetData>' +
        '<mergeCells><mergeCell ref="A1:C1"/></mergeCells>' +
        '<extLst><ext uri="view"><PLV xmlns="mac" Mode="0"/></ext></extLst>',
    },
    beforeSheets: '<workbookPr date1904="true"/><workbookProtection/>',
  });
  expect(result).toEqual({
    editable: true,
    preserveArchive: true,
    originalPreserved: true,
    reason: "",
  });
  expect(model).toMatchObject({ kind: "workbook", date1904: true });
  const { printSetup, ...sheet } = model.sheets[0]!;
  expect(printSetup).toMatchObject({ gridlines: false, pageNumbers: false });
  expect(sheet).toEqual({
    name: "Data",
    cells: { A1: { value: "2", type: "number" } },
    columnWidths: { B: 12, C: 12, D: 12 },
    rowHeights: { 1: 30 },
    defaultRowHeight: 20,
    defaultRowHeightManual: true,
    defaultColumnWidth: 8.43,
    merges: ["A1:C1"],
    freezeTopRow: true,
  });
});

test.each<[string, WorksheetCell]>([
  ['<c r="A1" t="s"><v>0</v></c>', { value: "Shared", type: "text" }],
  ['<c t="inlineStr"><is><t>In_x000D_line</t></is></c>', { value: "In\rline", type: "text" }],
  ['<c r="A1" t="b"><v>1</v></c>', { value: true, type: "boolean" }],
  ['<c r="A1" t="b"><v>0</v></c>', { value: false, type: "boolean" }],
  ['<c r="A1" t="e"><v>#N/A</v></c>', { value: "#N/A", type: "error" }],
  ['<c r="A1" t="d"><v>2024-01-01</v></c>', { value: "45292", type: "number" }],
  ['<c r="A1"><v>1.50</v></c>', { value: "1.50", type: "number" }],
  ['<c r="A1"><v>1.1000000000000001</v></c>', { value: "1.1", type: "number" }], // was typed as 1.1
  ['<c r="A1"><v>nan</v></c>', { value: "nan", type: "text" }], // or the workbook could never be written anew
  ['<c r="A1"><f>1+1</f><v>2</v></c>', { value: "2", type: "number", formula: "=1+1" }],
  [
    '<c r="A1"><f>_xlfn.IFNA(1,2)</f><v>1</v></c>',
    { value: "1", type: "number", formula: "=IFNA(1,2)" },
  ],
  ['<c r="A1" t="str"><f>"a"</f><v>a</v></c>', { value: "a", type: "text", formula: '="a"' }],
  ['<c r="A1"/>', {}],
])("%s", (cell, expected) => {
  expect(a1(row(cell), { sharedStrings: ["<t>Shared</t>"] })).toEqual(expected);
});

test.each<[string, string, CellFormat | undefined]>([
  ["our defaults", '<xf numFmtId="0" fontId="0"/>', undefined],
  ["a date", '<xf numFmtId="14"/>', { numberFormat: "date" }],
  [
    "a code of its own for a usual id",
    '<xf numFmtId="9"/>',
    { numberFormat: "custom", formatCode: "0.0%" },
  ],
  ["a code", '<xf numFmtId="164"/>', { numberFormat: "custom", formatCode: "0.000" }],
  [
    "wrapped",
    '<xf><alignment wrapText="1" horizontal="right"/></xf>',
    { wrap: true, align: "right" },
  ],
  [
    "what the model can't hold",
    '<xf fontId="1"><alignment horizontal="fill"/></xf>',
    { bold: true },
  ],
])("a cell with the look: %s", (_, style, expected) => {
  const styles =
    '<numFmts><numFmt numFmtId="164" formatCode="0.000"/><numFmt numFmtId="9" formatCode="0.0%"/></numFmts>' +
    '<fonts><font><sz val="11"/><color rgb="FF000000"/><name val="Arial"/></font><font><b/><sz val="120"/></font></fonts>' +
    `<cellXfs>${style}</cellXfs>`;
  const { model, reason } = open({ sheets: { Data: row('<c r="A1" s="0"/>') }, styles });
  expect(reason).toBe("");
  expect(model.sheets[0]!.cells.A1!.format).toEqual(expected);
});

const sheet = (content: string): SmallPackage => ({ sheets: { Data: content } });
const withCell = (cell: string) => sheet(row(cell));
const beforeCells = (markup: string) => sheet(`${markup}<sheetData/>`);
const afterCells = (markup: string) => sheet(`<sheetData/>${markup}`);
const withNames = (names: string): SmallPackage => ({
  afterSheets: `<definedNames>${names}</definedNames>`,
});

test.each<[string, SmallPackage]>([
  ["charts, tables, or embedded objects", { parts: { "xl/Charts/chart1.xml": "<chart/>" } }],
  ["formulas outside the supported function set", withCell('<c r="A1"><f>RTD("a")</f></c>')],
  [
    "worksheet error kinds outside the supported set",
    withCell('<c r="A1" t="e"><v>#SPILL!</v></c>'),
  ],
  [
    "number formats outside the supported format-code set",
    { ...withCell('<c r="A1" s="0"/>'), styles: '<cellXfs><xf numFmtId="70000"/></cellXfs>' },
  ],
  [
    "shared, array, or dynamic-array formulas",
    withCell(
      '<c r="A1"><f t="shared" si="0" ref="A1:B1">1</f></c><c r="B1"><f t="shared" si="0"/><v>1</v></c>',
    ),
  ],
  ["advanced worksheet objects or rules", afterCells("<hyperlinks/>")],
  [
    "advanced worksheet objects or rules",
    afterCells('<extLst><ext><PLV xmlns="mac"/></ext><ext><slicerList xmlns="u"/></ext></extLst>'),
  ],
  [
    "unsupported imported conditional formatting rules",
    afterCells(
      '<conditionalFormatting sqref="A1"><cfRule type="cellIs" priority="1"/></conditionalFormatting>',
    ),
  ],
  [
    "unsupported imported validation rules",
    afterCells('<dataValidations><dataValidation type="whole" sqref="A1"/></dataValidations>'),
  ],
  ["hidden or grouped rows or columns", sheet('<sheetData><row r="1" hidden="true"/></sheetData>')],
  [
    "hidden or grouped rows or columns",
    beforeCells('<cols><col min="1" max="1" outlineLevel="1"/></cols>'),
  ],
  [
    "column widths outside the current editor range",
    beforeCells('<cols><col min="1" max="1" width="2.5"/></cols>'),
  ],
  [
    "unsupported default row/column sizes or hidden default rows",
    beforeCells('<sheetFormatPr defaultRowHeight="500"/>'),
  ],
  [
    "row heights outside the current editor range",
    sheet('<sheetData><row r="1" ht="3"/></sheetData>'),
  ],
  ["vertical merged cells", afterCells('<mergeCells><mergeCell ref="A1:A3"/></mergeCells>')],
  ["vertical merged cells", afterCells('<mergeCells><mergeCell ref="A1"/></mergeCells>')],
  [
    "complex frozen panes",
    beforeCells(
      '<sheetViews><sheetView><pane xSplit="1" ySplit="1" state="frozen"/></sheetView></sheetViews>',
    ),
  ],
  [
    "unsupported built-in workbook names; invalid workbook names",
    withNames('<definedName name="_xlnm.Criteria">A1</definedName>'),
  ],
  [
    "formula-defined or unsupported workbook names",
    withNames('<definedName name="Rate">A1:</definedName>'),
  ],
  [
    "invalid workbook names",
    withNames('<definedName name="Rate">1</definedName><definedName name="RATE">2</definedName>'),
  ],
  ["rich text within cells", withCell('<c r="A1" t="inlineStr"><is><r><t>a</t></r></is></c>')],
  ["rich text within cells", { sharedStrings: ["<r><t>a</t></r>"] }],
  ["worksheets without a place for cells", sheet("")],
])("%s make a workbook read-only", (feature, content) => {
  expect(open(content)).toMatchObject({
    editable: false,
    preserveArchive: false,
    originalPreserved: true,
    reason: `This workbook contains ${feature}. It stays read-only so those features remain intact.`,
  });
});

test.each<[string, SmallPackage]>([
  [
    "Use unique worksheet names of 1–31 characters.",
    { sheets: { [`${"long ".repeat(8)}name`]: "<sheetData/>" } },
  ],
  [
    "Office relationship escapes its archive.",
    {
      parts: {
        "xl/_rels/workbook.xml.rels": relationships([
          ["worksheet", "worksheets/sheet1.xml"],
          ["calcChain", "../../calcChain.xml"],
        ]),
      },
    },
  ],
])("a workbook that could never be saved is read-only, and says why: %s", (sentence, content) => {
  const { editable, reason } = open(content);
  expect([editable, reason]).toEqual([
    false,
    `This workbook stays read-only, because it could not be saved here. ${sentence}`,
  ]);
});

test("a package without room for the first save is read-only", () => {
  const files = smallPackageParts();
  for (const name of ["one", "two"]) files.set(`docProps/${name}.bin`, randomBytes(5.3 * 2 ** 20));
  expect(importWorkbook(writeOfficeArchive(files)).reason).toContain(" Workbook exceeds 10 MiB.");
});

test("reasons are named once, in the order in which they are met", () => {
  const hidden = '<sheetData><row r="1" hidden="1"/></sheetData>';
  const { reason } = open({ sheets: { One: hidden, Two: `${hidden}<hyperlinks/>` } });
  expect(reason).toContain(
    " hidden or grouped rows or columns; advanced worksheet objects or rules.",
  );
});

test("the empty drawings of other programs change nothing, the others do", () => {
  const drawingMl = "http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing";
  const drawing = (content: string, namespace = drawingMl): SmallPackage => ({
    ...afterCells('<drawing r:id="rId1"/>'),
    parts: {
      "xl/worksheets/_rels/sheet1.xml.rels": relationships([
        ["drawing", "../drawings/drawing1.xml"],
      ]),
      "xl/drawings/drawing1.xml": `<wsDr xmlns="${namespace}">${content}</wsDr>`,
    },
  });
  expect(open(drawing("")).reason).toBe("");
  const objects = "charts, tables, or embedded objects; advanced worksheet objects or rules";
  expect(open(drawing("<a/>")).reason).toContain(objects);
  expect(open(drawing("", "urn:x")).reason).toContain(objects);
});

test("folders without content change nothing", () => {
  const files = smallPackageParts();
  for (const name of ["xl/charts/", "xl/tables/_rels/"]) files.set(name, new Uint8Array());
  expect(importWorkbook(writeOfficeArchive(files)).reason).toBe("");
});

test("names come with their range or formula, their scope and their place in the package", () => {
  const { model, reason } = open({
    sheets: { Data: "<sheetData/>", "Ann's": "<sheetData/>" },
    ...withNames(
      '<definedName name="_xlnm.Print_Area" localSheetId="0">Data!$A$1:$B$2</definedName>' +
        '<definedName name="Rate" comment="a_x000a_b">Data!$b$2</definedName>' +
        `<definedName name="rate" localSheetId="1" hidden="1">'Ann''s'!$A$1:$B$2</definedName>` +
        '<definedName name="All">Data!$A$1:$Z$9999</definedName>',
    ),
  });
  expect(reason).toBe("");
  expect(model.namedRanges).toEqual([
    { name: "Rate", sheet: "Data", ref: "B2", comment: "a\nb", sourceNameId: 0 },
    { name: "rate", sheet: "Ann's", ref: "A1:B2", hidden: true, scope: "Ann's", sourceNameId: 1 },
    { name: "All", sheet: "Data", formula: "=Data!$A$1:$Z$9999", sourceNameId: 2 }, // too large for a range
  ]);
  expect(model.sheets[0]!.printSetup!.area).toBe("A1:B2");
});

test.each<[string, SmallPackage]>([
  ["This workbook has no worksheets.", { sheets: {} }],
  ["Invalid worksheet column bounds.", beforeCells('<cols><col min="0" max="1"/></cols>')],
  [
    "Invalid worksheet column bounds.",
    beforeCells(`<cols>${'<col min="1" max="16384" width="9"/>'.repeat(3)}</cols>`),
  ],
  ["Invalid cell address", afterCells('<mergeCells><mergeCell ref="a1:b1"/></mergeCells>')],
  ["Invalid cell address", withCell('<c r="__proto__"/>')],
  [
    "Office file exceeds the editing limits",
    {
      sheets: {
        Data: `<sheetData><row>${'<c t="s"><v>0</v></c>'.repeat(1_100)}</row></sheetData>`,
      },
      sharedStrings: [`<t>${"a".repeat(32_000)}</t>`],
    },
  ],
  [
    "Protected or unsupported workbook",
    { beforeSheets: '<workbookProtection lockStructure="1"/>' },
  ],
  [
    "Unsupported worksheet relationship.",
    {
      parts: {
        "xl/_rels/workbook.xml.rels": relationships([["chartsheet", "worksheets/sheet1.xml"]]),
      },
    },
  ],
])("%s", (sentence, content) => {
  expect(() => open(content)).toThrow(sentence);
});
