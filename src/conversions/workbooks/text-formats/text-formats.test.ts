import { beforeAll, expect, test } from "vitest";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { loadCodePages } from "../grid-library/spreadsheet-library";
import { readSpreadsheetFormat, writeSpreadsheetFormat } from "../spreadsheet-formats";
import { workbookLines } from "../testing/workbook-lines";

beforeAll(loadCodePages);

function workbook(cells: Record<string, WorksheetCell>, more = {}): WorkbookModel {
  return { kind: "workbook", sheets: [{ name: "Data", cells, ...more }] };
}

function linesOf(file: string | Uint8Array, format: string): string[] {
  return workbookLines(readSpreadsheetFormat(Buffer.from(file), format).model);
}

const values = workbook({
  A1: { value: 'say "hi"; ok', type: "text" },
  B1: { value: "two\nlines", type: "text" },
  C1: { value: "007", type: "text" },
  D1: { value: "=1+1", type: "text" },
  E1: { value: "'=1+1", type: "text" },
  A2: { value: 0.1 + 0.2 },
  B2: { value: true },
  C2: { formula: "=1/0" },
  D2: { formula: "=NA()" },
  A3: { value: 45_352, format: { numberFormat: "date" } },
  B3: { value: "Ä “x” €", type: "text" },
  E3: { value: "", type: "number" },
});

const comeBack = [
  'Sheet1!A1 "say \\"hi\\"; ok"',
  'Sheet1!B1 "two\\nlines"',
  'Sheet1!C1 "007"',
  'Sheet1!D1 "=1+1"',
  'Sheet1!E1 "\'=1+1"',
  "Sheet1!A2 0.30000000000000004",
  "Sheet1!B2 TRUE",
  "Sheet1!C2 #DIV/0!",
  "Sheet1!D2 #N/A",
  "Sheet1!A3 45352 {m/d/yy}",
  'Sheet1!B3 "Ä “x” €"',
];

test.each(["html", "mhtml", "slk", "dif"])("what a %s file holds comes back", (format) => {
  const dateCode = format === "dif" ? "yyyy-mm-dd" : "m/d/yy";
  expect(linesOf(writeSpreadsheetFormat(values, format), format)).toEqual(
    comeBack.map((line) => line.replace("m/d/yy", dateCode)),
  );
});

test.each(["html", "slk", "dif"])("days that count from 1904 stay the same in %s", (format) => {
  const look = (formatCode: string) => ({ numberFormat: "custom" as const, formatCode });
  const cells = {
    A1: { value: 43_890, format: look("d mmmm") },
    B1: { value: 0.5, format: look("h:mm") },
    C1: { value: 1.5, format: look("[h]:mm") },
  };
  const file = writeSpreadsheetFormat({ ...workbook(cells), date1904: true }, format);
  expect(linesOf(file, format).map((line) => line.replace(/ \{.*/, ""))).toEqual([
    ...["Sheet1!A1 45352", "Sheet1!B1 0.5", "Sheet1!C1 1.5"],
  ]);
});

test.each(["html", "slk", "dif", "prn"])("hours and days come back from %s", (format) => {
  const look = (formatCode: string) => ({ numberFormat: "custom" as const, formatCode });
  const cells = {
    A1: { value: 0.5, format: look("[h]:mm") },
    B1: { value: 68.75, format: look("[h]:mm") },
    C1: { value: 46_086, format: look("d mmmm") },
  };
  const file = writeSpreadsheetFormat(workbook(cells), format);
  expect(linesOf(file, format).map((line) => line.replace(/ \{.*/, ""))).toEqual([
    ...["Sheet1!A1 0.5", "Sheet1!B1 68.75", "Sheet1!C1 46086"],
  ]);
});

test("formatted text shows what the grid shows, in columns that are found again", () => {
  const model = workbook({
    A1: { value: "Price list of 2024" },
    A2: { value: "Pears" },
    B2: { value: 1234.5, format: { numberFormat: "currency" } },
    A3: { value: "=cmd", type: "text" },
    B3: { value: 5 },
    C3: { formula: "=1=1" },
    C2: { value: 45_352, format: { numberFormat: "date" } }, // 3/1/24 may be in January
  });
  const text = Buffer.from(writeSpreadsheetFormat(model, "prn"));
  expect(text.toString()).toBe(
    "Price list of 2024\r\nPears               $1,234.50   2024-03-01\r\n'=cmd                        5  TRUE\r\n",
  );
  expect(linesOf(`\x0f${text}\x1b`, "prn")).toEqual([
    'Sheet1!A1 "Price list of 2024"',
    'Sheet1!A2 "Pears"',
    'Sheet1!B2 1234.5 {"$"#,##0.00}',
    "Sheet1!C2 45352 {yyyy-mm-dd}",
    'Sheet1!A3 "=cmd"',
    "Sheet1!B3 5",
    "Sheet1!C3 TRUE",
  ]);
});

test.each(["<b>", "ID;1", "PK12"])("formatted text may begin with %s", (value) => {
  const text = writeSpreadsheetFormat(workbook({ A1: { value } }), "prn");
  expect(linesOf(text, "prn")).toEqual([`Sheet1!A1 "${value}"`]);
});

const customers = {
  A1: { value: "Näme" },
  B1: { value: "Limit" },
  C1: { value: "Since" },
  D1: { value: "Paid" },
  A2: { value: "007", type: "text" as const },
  B2: { value: 1 / 3 },
  C2: { value: 45_352, format: { numberFormat: "date" as const } },
  D2: { value: false },
  B3: { value: -1.5e-9 },
};

test("dBASE tables keep the kind of each column", () => {
  expect(linesOf(writeSpreadsheetFormat(workbook(customers), "dbf"), "dbf")).toEqual([
    'Sheet1!A1 "Näme"',
    'Sheet1!B1 "Limit"',
    'Sheet1!C1 "Since"',
    'Sheet1!D1 "Paid"',
    'Sheet1!A2 "007"',
    "Sheet1!B2 0.3333333333333333",
    "Sheet1!C2 45352 {yyyy-mm-dd}",
    "Sheet1!D2 FALSE",
    "Sheet1!B3 -1.5e-9",
  ]);
});

test.each([
  ["dif", { A1: { value: "日本" } }, "Data!A1 has characters that DIF files can’t hold."],
  ["prn", { B2: { value: "a\nb" } }, "Data!B2 has several lines or a tab"],
  ["dbf", { ...customers, E2: { value: 5 } }, "Data!E1 needs a heading for dBASE."],
  ["dbf", { ...customers, B1: { value: "Credit limit" } }, "Data!B1 is a heading of more than 10"],
  ["dbf", { ...customers, B3: { value: "none" } }, "Data!B3 differs in kind"],
  ["dbf", { ...customers, A2: { formula: "=1/0" } }, "Data!A2 is an error"],
  ["dbf", { ...customers, A2: { value: "€".repeat(255) } }, "Data!A2 is too long"],
])("%s refuses what it can't hold, and says where", (format, cells, sentence) => {
  expect(() => writeSpreadsheetFormat(workbook(cells), format)).toThrow(sentence);
});

/** The table of customers with another text in place of the first one like it. */
function changedTable(text: string, other: string): Buffer {
  const table = Buffer.from(writeSpreadsheetFormat(workbook(customers), "dbf"));
  table.write(other, table.indexOf(text), "latin1");
  return table;
}

test("zeros in a dBASE table are no date", () => {
  const lines = linesOf(changedTable("20240301", "00000000"), "dbf");
  expect(lines.filter((line) => line.includes("!C"))).toEqual(['Sheet1!C1 "Since"']);
});

test.each([
  ["dbf", changedTable("Paid\0\0\0\0\0\0\0L", "Paid\0\0\0\0\0\0\0I")], // four bytes in one
  ["dif", 'TABLE\r\n0,1\r\n""\r\nDATA\r\n0,0\r\n""\r\n-1,0\r\nBOT\r\n0,1\r\nV\r\n'],
  ["slk", "ID;P\r\nC;X1;Y1;K5\r\n"],
  ["dbf", Buffer.from(writeSpreadsheetFormat(workbook(customers), "dbf")).subarray(0, 200)],
])("half a %s file is no whole one", (format, file) => {
  expect(() => linesOf(file, format)).toThrow("is incomplete or damaged.");
});

test("files of LibreOffice in another language hold the same values", () => {
  const slk = `ID;PCALCOOO32\r\nC;X1;Y1;K5\r\nC;X2;Y1;K5;EIF(A1>1;;A1;;"a;;b")\r\nC;X3;Y1;K7;E$More.B2+C2\r\nE\r\n`;
  expect(linesOf(slk, "slk")).toEqual([
    ...["Sheet1!A1 5", 'Sheet1!B1 5 =IF(A1>1,A1,"a;b")', "Sheet1!C1 7"],
  ]);

  const cells = [
    ["45007", "1033;1031;TT.MM.JJJJ", "22.03.2023", "45007 {yyyy-mm-dd}"],
    ["0,5", "1031;0;HH:MM", "12:00", "0.5 {h:mm:ss}"],
    ["1,5", "1031;0;[H]:MM", "36:00", "1.5 {[h]:mm:ss}"],
    ["1", "1031;0;LOGISCH", "WAHR", "1"],
    ["-1234,5", '1031;0;#.##0,00 "€";[ROT]-#.##0,00 "€"', "-1.234,50 €", "-1234.5"],
    ["0,00000015", "1031;", "0,00000015", "1.5e-7"],
    ["0", "1031;", "#DIV/0!", "#DIV/0!"],
    ["0", "1031;", "#WERT!", "#VALUE!"],
    ["1", "1033;0;NNNNMMMM DD, YYYY", "Sunday, December 31, 1899", "1 {yyyy-mm-dd}"],
  ].map(([value, format, shown, line]) => ({
    line,
    markup: `<tr><td sdval="${value}" sdnum="${format!.replaceAll('"', "&quot;")}"><comment>A note</comment>${shown}`,
  }));
  expect(linesOf(`<table>${cells.map(({ markup }) => markup).join("")}</table>`, "html")).toEqual(
    cells.map(({ line }, row) => `Sheet1!A${row + 1} ${line}`),
  );
});

test("web pages of Excel keep values, formats and what is text", () => {
  const page = `<style><!--td {color:black;} .xl24
      {mso-number-format:"Short Date";} .xl25 {mso-number-format:"0\\.00\\0022 kg\\0022";}--></style>
    <table x:str><tr><td class=xl24 x:num="45352">01.03.2024<td class=xl25 x:num="1.5">1,50 kg
    <td style="mso-number-format:'\\@'">12<td x:str>13<td x:bool="TRUE">WAHR<td x:err="#N/A">#NV</table>`;
  expect(linesOf(page, "html")).toEqual([
    ...["Sheet1!A1 45352 {m/d/yy}", 'Sheet1!B1 1.5 {0.00" kg"}', 'Sheet1!C1 "12"'],
    ...['Sheet1!D1 "13"', "Sheet1!E1 TRUE", "Sheet1!F1 #N/A"],
  ]);
});

test("tables of a web page become worksheets, their merged cells included", () => {
  const page = `<!DOCTYPE html><style>td { color: red }</style>
    <table><tr><td><table>
      <thead><tr><th rowspan=2>Town<th colspan=2>Sales &amp; more</thead>
      <tr><td>1,000<td> 1 <br>x
      <tr><td>Bern<td sdval="1000.5" sdnum="1033;0;#,##0.00">1,000.50<td sdnum="1033;0;@">12
    </table></table>
    <p><table><tr><td>007<td>-0.5</table>`;
  expect(linesOf(page, "html")).toEqual([
    'Sheet1!A1 "Town"',
    'Sheet1!B1 "Sales & more"',
    "Sheet1!B2 1000 {#,##0}",
    'Sheet1!C2 "1\\nx"',
    'Sheet1!A3 "Bern"',
    "Sheet1!B3 1000.5 {#,##0.00}",
    'Sheet1!C3 "12"',
    "Sheet1!B1:C1 merged",
    'Sheet2!A1 "007"',
    "Sheet2!B1 -0.5",
  ]);
  expect(readSpreadsheetFormat(Buffer.from(page), "html").reason).toContain(
    "1 unsupported merged ranges were omitted. The original file is unchanged.",
  );
});

test("merged cells of a page stay apart where they hide a value", () => {
  const cells = { A1: { value: 1 }, B1: { value: 2 }, A2: { value: 3 }, B2: { value: "" } };
  const page = writeSpreadsheetFormat(workbook(cells, { merges: ["A1:B1", "A2:B2"] }), "html");
  expect(linesOf(page, "html")).toEqual([
    "Sheet1!A1 1",
    "Sheet1!B1 2",
    "Sheet1!A2 3",
    "Sheet1!A2:B2 merged",
  ]);
});

test("SYLK keeps formulas, formats and widths of other programs", () => {
  const file = [
    "ID;PWXL;N;E",
    "P;PGeneral",
    'P;P0.00"";;"""x"',
    "O;L;D;V4",
    "F;W1 2 12",
    "F;P1;C2",
    "NN;NRate;ER4C1:R5C1",
    'C;Y1;X1;K"a;;b \x1bN!\x1b :c"',
    "C;X2;K3;E2*R[1]C[-1]",
    "C;Y2;X1;K1.5;ESUM(Rate)/2",
    "C;Y3;X2;K6;S;R1;C2",
    "C;Y4;X1;K3",
    "E",
  ];
  expect(linesOf(file.join("\r"), "slk")).toEqual([
    "dates from 1904",
    'Sheet1!A1 "a;b ¡\\nc"',
    'Sheet1!B1 3 =2*A2 {0.00"";"""x"}',
    "Sheet1!A2 1.5 =SUM(Rate)/2",
    'Sheet1!B3 6 =2*A4 {0.00"";"""x"}',
    "Sheet1!A4 3",
    "Sheet1!A 12 wide",
    "Sheet1!B 12 wide",
    "Rate =Sheet1!A4:A5",
  ]);
});

test.each([
  ["a web page", "<html><table><tr><td>5</table>", ["Sheet1!A1 5"]],
  [
    "tab-separated text",
    'Name\tPrice\r\n"a\tb"\t5\r\n',
    ['Sheet1!A1 "Name"', 'Sheet1!B1 "Price"', 'Sheet1!A2 "a\\tb"', "Sheet1!B2 5"],
  ],
  ["old Western text", Buffer.from("Käse,5", "latin1"), ['Sheet1!A1 "Käse"', "Sheet1!B1 5"]],
])("an XLS file may hold %s", (_, file, lines) => {
  expect(linesOf(file, "xls")).toEqual(lines);
});

test.each([
  ["html", '<!DOCTYPE html [<!ENTITY a "b">]><table></table>', "XML entities are not supported."],
  ["html", "<p>Hello</p>", "This web page has no table."],
  ["xml", "<note/>", "This is not an Excel 2003 XML workbook."],
  ["csv", "a", "Unsupported spreadsheet format or file size."],
  ["prn", Buffer.alloc(10 * 1024 * 1024 + 1), "Unsupported spreadsheet format or file size."],
  ["prn", "a\n".repeat(20_001), "This import exceeds 20,000 rows per sheet."],
  [
    "html",
    `<table>${`<tr>${"<td>1".repeat(300)}`.repeat(67)}</table>`,
    "Import up to 20,000 cells per worksheet.",
  ],
])("refuses a %s file such as %.20j", (format, file, sentence) => {
  expect(() => linesOf(file, format)).toThrow(sentence);
});
