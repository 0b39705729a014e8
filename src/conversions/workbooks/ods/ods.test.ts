import { expect, test } from "vitest";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import { gridLines } from "../testing/workbook-lines";
import { ods } from "./open-document";
import { readOds } from "./read-ods";

const namespaces = Object.entries({ ...ods, fo: ods.look }).map(
  ([prefix, name]) => ` xmlns:${prefix}="${name}"`,
);

/** A document of another program. Elements are of tables unless they say otherwise. */
function document(spreadsheet: string, styles = ""): Uint8Array {
  const body = spreadsheet.replace(/<(\/?)(?=[a-z-]+[ />])/g, "<$1table:");
  const content = `<office:document-content${namespaces.join("")}>
    <office:automatic-styles>${styles}</office:automatic-styles>
    <office:body><office:spreadsheet>${body}</office:spreadsheet></office:body>
  </office:document-content>`;
  return writeOfficeArchive(new Map([["content.xml", Buffer.from(content)]]));
}

const inTable = (rows: string) => document(`<table table:name="Data">${rows}</table>`);
const number = (value: number, more = "") =>
  `<table-cell office:value-type="float" office:value="${value}"${more}/>`;

const lines = (file: Uint8Array) => gridLines(readOds(file));

test("cells stand where repeats, groups and merged cells put them", () => {
  const file = inTable(`
    <table-header-rows><table-row>
      <table-cell table:number-columns-repeated="2"/>${number(1, ' table:number-columns-repeated="2"')}
    </table-row></table-header-rows>
    <table-row table:number-rows-repeated="3"><table-cell table:number-columns-repeated="16384"/></table-row>
    <table-row-group><table-row table:number-rows-repeated="2">
      <table-cell table:number-columns-spanned="2" office:value-type="string"><text:p>over</text:p></table-cell>
      <covered-table-cell office:value-type="string"><text:p>under</text:p></covered-table-cell>
      ${number(2)}
    </table-row></table-row-group>
    <table-row table:number-rows-repeated="1048570"><table-cell/></table-row>`);
  expect(lines(file)).toEqual([
    ...["Data!C1 1", "Data!D1 1"],
    ...['Data!A5 "over"', 'Data!A6 "over"', 'Data!B5 "under"', 'Data!B6 "under"'],
    ...["Data!C5 2", "Data!C6 2"],
    "Data!A5:B5 merged",
  ]);
});

test("values are what the other program shows", () => {
  const cell = (attributes: string, text = "") =>
    `<table-row><table-cell ${attributes}>${text}</table-cell></table-row>`;
  const file = inTable(
    [
      cell('office:value-type="date" office:date-value="2024-02-29"'),
      cell('office:value-type="time" office:time-value="-PT36H30M"'),
      cell('office:value-type="boolean" office:boolean-value="true"'),
      cell(
        'office:value-type="string"',
        "<text:p>a <text:s/>\n b</text:p><text:p><text:span>c  </text:span>d<text:tab/></text:p>",
      ),
      cell('office:value-type="string"', "<text:p/>"),
      cell('office:value-type="string"', "<text:p/><text:p/>"),
      cell(
        'table:formula="of:=1/0" office:value-type="string" office:string-value=""',
        "<text:p>#DIV/0!</text:p>",
      ),
      cell('table:formula="of:=[.A1]" office:value-type="string"', "<text:p>Err:522</text:p>"),
      cell('table:formula="of:=#N/A" office:value-type="float" office:value="0"'),
    ].join(""),
  );
  expect(lines(file)).toEqual([
    ...["Data!A1 45351 {m/d/yy}", "Data!A2 -1.5208333333333333 {h:mm:ss}", "Data!A3 TRUE"],
    ...['Data!A4 "a   b\\nc  d\\t"', 'Data!A5 ""', 'Data!A6 "\\n"'],
    ...["Data!A7 #DIV/0! =1/0", "Data!A8 #VALUE! =A1", "Data!A9 #N/A =#N/A"],
  ]);
});

const part = (name: string, attributes = "") => `<number:${name} ${attributes}/>`;
const long = 'number:style="long"';

test.each([
  [
    "date",
    part("month", 'number:textual="true"') + "<number:text> of </number:text>" + part("year", long),
    'mmm" of "yyyy',
  ],
  ["time", part("hours") + "<number:text>:</number:text>" + part("minutes", long), "[h]:mm"],
  ["date", part("year") + part("era"), "m/d/yy"], // as if the style said nothing
  [
    "number",
    part(
      "number",
      'number:decimal-places="2" number:grouping="true" number:min-integer-digits="1"',
    ),
    "#,##0.00",
  ],
  ["number", part("number", 'number:min-integer-digits="1"'), undefined], // General
  ["number", part("number", 'number:decimal-places="-1"'), "#"], // of a damaged file
  [
    "percentage",
    `${part("number", 'number:decimal-places="1" number:min-integer-digits="1"')}<number:text>%</number:text>`,
    "0.0%",
  ],
  [
    "currency", // with a bare blank, 25,50 € comes back as 0,03 € from a French LibreOffice
    `${part("number", 'number:decimal-places="2" number:min-integer-digits="1"')}<number:text> </number:text><number:currency-symbol>€</number:currency-symbol>`,
    '0.00" ""€"',
  ],
])("a %s style with %s is the format %s", (kind, parts, code) => {
  const style = `<number:${kind}-style style:name="N" number:truncate-on-overflow="false">${parts}</number:${kind}-style>
    <style:style style:name="c" style:family="table-cell" style:data-style-name="N"/>`;
  const value =
    kind === "date"
      ? 'office:value-type="date" office:date-value="2024-02-29"'
      : 'office:value-type="float" office:value="5"';
  const table = `<table table:name="Data"><table-row><table-cell table:style-name="c" ${value}/></table-row></table>`;
  const found = readOds(document(table, style)).sheets[0]!.cells.get("A1")!;
  expect(found.formatCode).toBe(code);
});

test("cells without a style have that of their row or column, and styles that of their parent", () => {
  const styles = ["0", "1", "2"].map(
    (places) => `<number:number-style style:name="N${places}">
        <number:number number:decimal-places="${places}" number:min-integer-digits="1"/></number:number-style>
      <style:style style:name="c${places}" style:family="table-cell" style:data-style-name="N${places}"/>`,
  );
  const bold =
    '<style:style style:name="bold" style:family="table-cell" style:parent-style-name="c2"/>';
  const file = document(
    `<table table:name="Data">
      <table-column table:number-columns-repeated="2"/><table-column table:default-cell-style-name="c0"/>
      <table-row>${number(1)}${number(2, ' table:style-name="bold"')}${number(3)}${number(4)}</table-row>
      <table-row table:default-cell-style-name="c1">${number(5)}</table-row></table>`,
    styles.join("") + bold,
  );
  expect(lines(file)).toEqual([
    ...["Data!A1 1", "Data!B1 2 {0.00}", "Data!C1 3 {0}", "Data!D1 4", "Data!A2 5 {0.0}"],
  ]);
});

test("names of LibreOffice count from the cell that they were made in", () => {
  const expression = (name: string, text: string) =>
    `<named-expression table:name="${name}" table:base-cell-address="$Data.$B$2" table:expression="${text}"/>`;
  const file = document(`<table table:name="Data">${number(1)}
      <named-expressions>${expression("Above", "[$Data.B1]")}</named-expressions></table>
    <named-expressions>${expression("Rate", "0.19")}${expression("Left", "[.A2]*2")}
      <named-range table:name="Area" table:cell-range-address="$Data.$A$1:.$B$2"/>
      <named-range table:name="_xlnm.Print_Titles" table:cell-range-address="$Data.1:.1"/>
    </named-expressions>`);
  expect(lines(file)).toEqual([
    ...[
      "Data is empty",
      "Data!Above ='Data'!A1048576",
      "Rate =0.19",
      "Left =!XFD1*2",
      "Area ='Data'!$A$1:$B$2",
    ],
  ]);
});

test.each([
  [`<table-row/><table-row><table-cell table:formula="of:=[.A:.A]"/></table-row>`, "Data!A2: "],
  [
    `<named-expressions><named-range table:name="Days" table:cell-range-address="$Data.1:.1"/></named-expressions>`,
    'The name "Days": ',
  ],
])("%s is refused with its place", (content, place) => {
  expect(() => readOds(inTable(content))).toThrow(
    `${place}Unsupported OpenDocument range reference.`,
  );
});

const formula = 'table:formula="of:=1"';

test.each([
  [
    `<table-row><table-cell ${formula} table:number-columns-repeated="2"/></table-row>`,
    "Repeated OpenDocument formula cells",
  ],
  [
    `<table-row table:number-rows-repeated="20000"/><table-row><table-cell ${formula}/></table-row>`,
    "OpenDocument formulas exceed",
  ],
  ['<table-row table:number-rows-repeated="1.5"/>', "Invalid OpenDocument repeated row or column."],
  [
    '<table-row><table-cell table:number-columns-repeated="0"/></table-row>',
    "Invalid OpenDocument repeated row or column.",
  ],
  [
    '<table-row table:number-rows-repeated="1048576"/><table-row/>',
    "OpenDocument rows exceed worksheet limits.",
  ],
  [
    `<table-row><table-cell table:number-columns-repeated="16384"/><table-cell/></table-row>`,
    "OpenDocument columns exceed worksheet limits.",
  ],
  [
    `<table-row table:number-rows-repeated="20001">${'<table-cell office:value-type="string"/>'}</table-row>`,
    "OpenDocument explicit text cells exceed",
  ],
])("%s is refused", (rows, sentence) => {
  expect(() => readOds(inTable(rows))).toThrow(sentence);
});

test("a table inside a cell is a worksheet of its own", () => {
  const inner = `<table table:name="Inner"><table-row>${number(2)}</table-row></table>`;
  const file = inTable(`<table-row>${number(1)}<table-cell>${inner}</table-cell></table-row>`);
  expect(lines(file)).toEqual(["Data!A1 1", "Inner!A1 2"]);
});

test("a damaged workbook without worksheets says so", () => {
  expect(() => readOds(document(""))).toThrow("This workbook is damaged.");
});

test("worksheets whose names differ only in case are refused", () => {
  const tables = '<table table:name="Data"/><table table:name="data"/>';
  expect(() => readOds(document(tables))).toThrow("Invalid OpenDocument worksheet mapping.");
});

test("a workbook with a password says so", () => {
  const parts = { "content.xml": "\xff\0", "META-INF/manifest.xml": "<manifest:encryption-data/>" };
  const file = writeOfficeArchive(
    new Map(Object.entries(parts).map(([name, text]) => [name, Buffer.from(text, "latin1")])),
  );
  expect(() => readOds(file)).toThrow("This workbook is protected by a password.");
});
