import { expect, test } from "vitest";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import { worksheetPrintSetup } from "../../../print/print-setup";
import { readNativeWorksheetPrint } from "./worksheet-print";

const part = (root: string, content: string) =>
  parseOfficeXml(`<${root} xmlns="${NS.sheet}">${content}</${root}>`);

function read(sheet: string, names = "") {
  const workbook = part("workbook", `<definedNames>${names}</definedNames>`);
  return readNativeWorksheetPrint(part("worksheet", sheet), workbook, "Sales", 1);
}

const usual = worksheetPrintSetup({
  scaling: { mode: "percent", percent: 100 },
  pageNumbers: false,
  gridlines: false,
});

const headers = (content: string) => `<headerFooter>${content}</headerFooter>`;
const fit = '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>';

test.each<[string, object]>([
  ["", {}],
  [
    '<pageSetup paperSize="9" orientation="landscape"/>',
    { paper: "A4", landscape: true, scaling: { ...usual.scaling, tall: 1 } },
  ],
  [
    `${fit}<pageSetup fitToHeight="0"/>`,
    { scaling: { mode: "fit", percent: 100, wide: 1, tall: 0 } },
  ],
  ['<pageMargins left="1" top="0.5"/>', { left: 1, top: 0.5 }],
  ['<printOptions gridLines="1" headings="true"/>', { gridlines: true, headings: true }],
  [
    headers("<oddFooter>&amp;CPage &amp;P / &amp;N</oddFooter>"),
    { footer: "Page", pageNumbers: true },
  ],
  [headers("<oddHeader>&amp;CA &amp;&amp; B</oddHeader>"), { header: "A & B" }],
  ['<rowBreaks><brk id="9" max="16383" man="1"/><brk id="20"/></rowBreaks>', { rowBreaks: [10] }],
  ['<colBreaks><brk id="2" man="1"/></colBreaks>', { columnBreaks: ["C"] }],
])("%s", (sheet, expected) => {
  expect(read(sheet)).toEqual({ printSetup: { ...usual, ...expected } });
});

test.each<[string, string, object]>([
  ["invalid print Boolean", '<printOptions gridLines="yes"/>', {}],
  ["paper size or orientation", '<pageSetup paperSize="7" fitToHeight="0"/>', {}],
  ["paper size or orientation", '<pageSetup paperSize="09" fitToHeight="0"/>', { paper: "A4" }],
  ["custom paper dimensions", '<pageSetup paperWidth="9in" fitToHeight="0"/>', {}],
  ["advanced page setup", '<pageSetup draft="1" fitToHeight="0"/>', {}],
  ["different first/even print headers", headers("<evenHeader>&amp;CB</evenHeader>"), {}],
  ["noncentered headers or footers", headers("<oddHeader>Left</oddHeader>"), { header: "Left" }],
  [
    "header or footer formatting codes",
    headers("<oddHeader>&amp;CA&amp;BB</oddHeader>"),
    { header: "A" },
  ],
  [
    "partial or pivot-created page breaks",
    '<rowBreaks><brk id="9" max="50" man="1"/></rowBreaks>',
    {},
  ],
])("%s: %s", (issue, sheet, expected) => {
  expect(read(sheet)).toEqual({
    printSetup: { ...usual, ...expected },
    printLayoutUnsupported: [issue],
  });
});

test("settings over a limit give way to ours", () => {
  expect(read('<pageSetup scale="5"/><printOptions headings="1"/>')).toEqual({
    printSetup: worksheetPrintSetup(),
    printLayoutUnsupported: ["print settings outside supported limits"],
  });
});

const area = (text: string, owner = 'localSheetId="1"') =>
  `<definedName name="_xlnm.Print_Area" ${owner}>${text}</definedName>`;
const titles = (text: string) =>
  `<definedName name="_xlnm.Print_Titles" localSheetId="1">${text}</definedName>`;

test.each<[string, object]>([
  [titles("'Sales'!$1:$2,Sales!$A:$A"), { repeatRows: "1:2", repeatColumns: "A:A" }],
  [area("Sales!$A$1:$C$9"), { area: "A1:C9" }],
  [area("'a,b'!$A$1,Sales!$B$2", ""), { area: "B2" }], // shared by several worksheets
  [area("Data!$A$1", 'localSheetId="0"'), {}],
])("%s", (names, expected) => {
  expect(read("", names)).toEqual({ printSetup: { ...usual, ...expected } });
});

test.each([
  area("Data!$A$1"),
  area("Sales!$A:$C"),
  area("#REF!"),
  area("'Sales!$A$1"),
  titles("Sales!$1:$2,Sales!$5:$6"),
])("%s is too complex", (names) => {
  expect(read("", names).printLayoutUnsupported).toEqual(["complex print ranges or titles"]);
});
