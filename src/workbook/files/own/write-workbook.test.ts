/*
 * Writes small workbooks, then reads them back as models or looks at single parts of the archive.
 * The helpers fill in what a test leaves out, so each test states just the cells and settings it
 * is about. Expected markup is compared literally, including the order of parts, rows and style
 * numbers, so a harmless change of order in the writer also shows up here. The last tests build
 * workbooks of extreme shapes and check only that they survive the round trip.
 */
import { isDeepStrictEqual } from "node:util";
import { expect, test } from "vitest";
import { contentTypeLookup } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import { workbookStatePart } from "../../../core/office/state-part";
import { partText } from "../../../core/office/testing/package-of";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { frozen } from "../../testing/frozen";
import { sampleWorkbook } from "../../testing/sample-workbook";
import { readWorkbook } from "./read-workbook";
import { writeWorkbook } from "./write-workbook";

/**
 * Every archive is validated on the way, so a test that looks at one part also fails if the whole
 * package is refused.
 */
const parts = (model: WorkbookModel) => validateOfficeArchive(writeWorkbook(model));
/**
 * Sheets are named Sheet1, Sheet2 and so on by their place. The given members are spread last and
 * can replace the name and the empty cells.
 */
const workbookOf = (...sheets: Partial<WorksheetModel>[]): WorkbookModel => ({
  kind: "workbook",
  sheets: sheets.map((sheet, at) => ({ name: `Sheet${at + 1}`, cells: {}, ...sheet })),
});
const sheetText = (sheet: Partial<WorksheetModel>) =>
  partText(parts(workbookOf(sheet)), "xl/worksheets/sheet1.xml");

test("everything in a workbook comes back, and what nobody knows", () => {
  // "later" stands for a member that this program doesn't know. It survives because the saved
  // model itself is read back, not one rebuilt from the worksheet parts.
  const model = frozen({ ...sampleWorkbook(), later: { version: [1, null] } });
  expect(readWorkbook(writeWorkbook(model))).toEqual({
    model,
    editable: true,
    preserveArchive: false,
    originalPreserved: true,
  });
});

test("every part parses, has a type, and names parts that exist", () => {
  const files = parts(sampleWorkbook());
  const typeOf = contentTypeLookup(parseLargeXml(files.get("[Content_Types].xml"), "types"));
  const named = new Set<string>();
  for (const [name, bytes] of files) {
    expect(parseLargeXml(bytes, name).root).toBeDefined();
    expect(typeOf(name)).toBeDefined();
    // Relationship parts are checked for their syntax and type only; they have no relationships of
    // their own to follow.
    if (name.endsWith(".rels")) continue;
    for (const { target } of officeRelationships(files, name).values())
      named.add(relationshipTarget(name, target));
  }
  // The relationships of the package as a whole are not among those followed, so the workbook
  // part, which nothing else names, has to appear in this list.
  const unnamed = [...files.keys()].filter((name) => !named.has(name) && !name.endsWith(".rels"));
  expect(unnamed).toEqual(["[Content_Types].xml", "xl/workbook.xml", workbookStatePart]);
  // The other direction: no relationship may lead to a part that isn't in the archive.
  expect([...named].filter((name) => !files.has(name))).toEqual([]);
});

// One case each for a part with other content, a part that was added and a part that is gone. In
// all three the saved model must not be used.
test.each<[string, (files: OfficeFiles) => void]>([
  ["changed", (files) => files.set("xl/styles.xml", Buffer.from("<styleSheet/>"))],
  ["joined by another", (files) => files.set("docProps/app.xml", Buffer.from("<Properties/>"))],
  ["without the model", (files) => files.delete(workbookStatePart)],
])("a file whose parts were %s is no longer our own", (_, change) => {
  const files = parts(sampleWorkbook());
  change(files);
  // A reason is given only by the import. A workbook opened from its saved model has none, so this
  // shows which way the file went.
  expect(readWorkbook(writeOfficeArchive(files)).reason).toContain("charts, tables");
});

// The second member is what follows the address and style, up to the end of the cell. The cases go
// through blank cells, numbers and texts, Booleans and errors, then formulas with their results.
// "=A1" stands in A1 itself and is therefore circular.
test.each<[WorksheetCell, string]>([
  [{}, `/>`],
  [{ value: "", type: "number" }, `/>`], // a number that was deleted
  [{ value: "", type: "boolean", formula: "" }, `/>`],
  [{ value: "1.50" }, `><v>1.50</v></c>`],
  [{ value: "1.50", type: "text" }, ` t="inlineStr"><is><t xml:space="preserve">1.50</t></is></c>`],
  [{ value: "007" }, ` t="inlineStr"><is><t xml:space="preserve">007</t></is></c>`],
  [{ value: " 0x10 ", type: "number" }, `><v>16</v></c>`],
  [{ value: 1e21 }, `><v>1e+21</v></c>`],
  [{ value: "1", type: "boolean" }, ` t="b"><v>1</v></c>`],
  [{ value: false }, ` t="b"><v>0</v></c>`],
  [{ value: "#N/A", type: "error" }, ` t="e"><v>#N/A</v></c>`],
  [
    { value: "a\r<_x0041_", type: "text" },
    ` t="inlineStr"><is><t xml:space="preserve">a_x000D_&lt;_x005F_x0041_</t></is></c>`,
  ],
  [{ value: 7, formula: "=1+1" }, `><f>1+1</f><v>2</v></c>`],
  [{ formula: "=1>0" }, ` t="b"><f>1&gt;0</f><v>1</v></c>`],
  [{ formula: "=1/0" }, ` t="e"><f>1/0</f><v>#DIV/0!</v></c>`],
  [{ formula: '="#N/A"' }, ` t="str"><f>"#N/A"</f><v>#N/A</v></c>`],
  [{ formula: "=A1" }, ` t="str"><f>A1</f><v>#CIRCULAR!</v></c>`],
  [{ formula: "=Z9" }, `><f>Z9</f><v>0</v></c>`],
  [{ formula: '=CONCAT("a")' }, ` t="str"><f>_xlfn.CONCAT("a")</f><v>a</v></c>`],
  [{ formula: "=1+" }, ` t="inlineStr"><is><t xml:space="preserve">=1+</t></is></c>`], // half-typed
])("the cell %j is written as %s", (cell, markup) => {
  // The style number depends on the cell and isn't the subject here, so it is removed before
  // comparing.
  const text = sheetText({ cells: { A1: cell } }).replace(/ s="[01]"/, "");
  // The closing tag of the row is included, which proves that nothing follows the expected markup.
  expect(text).toContain(`<c r="A1"${markup}</row>`);
});

test.each<[WorksheetCell, string]>([
  [{ value: "yes", type: "boolean" }, "Invalid Boolean cell."],
  [{ value: "abc", type: "number" }, "Invalid numeric cell."],
])("the cell %j can't be written", (cell, sentence) => {
  // The call is wrapped in a function so that expect can catch the error. Saving fails as a whole;
  // no file with a wrong value is made.
  expect(() => sheetText({ cells: { A1: cell } })).toThrow(sentence);
});

test("rows and columns stand in their order, with the heights and the filter of rows", () => {
  // Row 1 is the heading and is never hidden. A2 gives 1 + 5 = 6, which passes "greater than 5".
  // A3 holds 1, and rows 4 and 5 are empty, so these three are hidden. Row 9 lies outside the
  // filter and appears only for its height.
  const text = sheetText({
    cells: {
      B3: { value: 2 },
      A3: { value: 1 },
      A2: { formula: "=A3+5" },
      A1: { value: "Heading", type: "text" },
    },
    columnWidths: { AA: 5, B: 6 },
    rowHeights: { "9": 20 },
    autoFilter: { ref: "A1:A5", columns: [{ column: 0, operator: "greaterThan", values: ["5"] }] },
  });
  // The pattern finds either the start tag of a row or the address of a cell, so one list shows
  // the order of both.
  expect(text.match(/<row[^>]*>|(?<=<c r=")\w+/g)).toEqual([
    `<row r="1">`,
    "A1",
    `<row r="2">`,
    "A2",
    `<row r="3" hidden="1">`,
    "A3",
    "B3",
    `<row r="4" hidden="1">`,
    `<row r="5" hidden="1">`,
    `<row r="9" ht="20" customHeight="1">`,
  ]);
  // B is column 2 and AA is column 27. They come out by number, although the model lists AA first.
  expect(text.match(/(?<=<col min=")\d+/g)).toEqual(["2", "27"]);
});

test("cells that look alike share a style, whatever the order of its members", () => {
  const custom = { numberFormat: "custom", formatCode: '0.0" kg"' } as const;
  const cells: Record<string, WorksheetCell> = {
    A1: { format: { bold: true, size: 12 } },
    B1: { format: { size: 12, bold: true } },
    C1: { format: { bold: false } },
    D1: { format: {} },
    E1: { format: { ...custom, fill: "#ffee00" } },
    F1: { format: custom },
  };
  const files = parts(workbookOf({ cells }));
  const sheet = partText(files, "xl/worksheets/sheet1.xml");
  // A1 and B1 differ only in the order of members and share style 1. A format that says "not bold"
  // counts as a style of its own, while an empty one is the default, 0.
  expect(sheet.match(/(?<= s=")\d+/g)).toEqual(["1", "1", "2", "0", "3", "4"]);
  const styles = partText(files, "xl/styles.xml");
  // E1 and F1 use the same format code, so it is declared once, although the fill makes them two
  // styles.
  expect(styles).toContain(`<numFmts count="1"><numFmt numFmtId="164"`);
  expect(styles.match(/<xf numFmtId="164" fontId="[34]" fillId="[56]"/g)).toHaveLength(2);
});

test("4,000 styles are the most", () => {
  const styled = (count: number) => {
    const cells: Record<string, WorksheetCell> = {};
    // Each size differs by a hundredth, so no two cells can share a style.
    for (let at = 1; at <= count; at++) cells[`A${at}`] = { format: { size: 6 + at / 100 } };
    return () => writeWorkbook(workbookOf({ cells }));
  };
  // The default style counts as well: 3,999 formats and the default make 4,000, and one more is
  // refused.
  expect(styled(3_999)).not.toThrow();
  expect(styled(4_000)).toThrow("Workbook has too many distinct styles.");
});

test("what other programs don't allow over a table goes another way", () => {
  // The filter overlaps the table, so its condition moves into the table part, where the range is
  // A1:B3 and not the filter's own A1:C3. The merge A2:B2 lies in the table and is left out; A5:B5
  // lies below it and stays.
  const files = parts(
    workbookOf({
      cells: {
        A1: { value: "Line\nbreak", type: "text" },
        B1: { value: "Tax & more", type: "text" },
        A2: { value: 1 },
        A3: { value: 2 },
      },
      tables: [{ name: "Orders", ref: "A1:B3" }],
      merges: ["A2:B2", "A5:B5"],
      autoFilter: { ref: "A1:C3", columns: [{ column: 0, operator: "equal", values: ["2"] }] },
    }),
  );
  const sheet = partText(files, "xl/worksheets/sheet1.xml");
  expect(sheet).toContain(`<mergeCells count="1"><mergeCell ref="A5:B5"/></mergeCells>`);
  expect(sheet).not.toContain("autoFilter");
  expect(partText(files, "xl/workbook.xml")).not.toContain("definedName");
  // The line break in the heading is written as a code, and the ampersand is escaped as usual.
  expect(partText(files, "xl/tables/table1.xml")).toContain(
    `<autoFilter ref="A1:B3"><filterColumn colId="0"><customFilters>` +
      `<customFilter operator="equal" val="2"/></customFilters></filterColumn></autoFilter>` +
      `<tableColumns count="2"><tableColumn id="1" name="Line_x000a_break"/>` +
      `<tableColumn id="2" name="Tax &amp; more"/></tableColumns>`,
  );
});

test("tables and charts are counted in the workbook, drawings by their worksheet", () => {
  const cells: Record<string, WorksheetCell> = {
    A1: { value: "a", type: "text" },
    B1: { value: "b", type: "text" },
    A2: { value: "x", type: "text" },
    B2: { value: 1 },
    B3: { value: 3 },
  };
  const chart = { type: "line", name: "Bob's", ref: "A1:B3" } as const;
  const note = { author: "Ann", text: "<hello>" };
  // The first two worksheets have a table each, the second has both charts, and the third has only
  // notes. That tells a count over the workbook from the number of a worksheet: the charts are 1
  // and 2, but their drawing is 2.
  const files = parts(
    workbookOf(
      { cells, tables: [{ name: "one", ref: "A1:A2" }] },
      { name: "Bob's", cells, tables: [{ name: "two", ref: "A1:B2" }], charts: [chart, chart] },
      { cells: { XFD1048576: { note }, B3: { note: { ...note, author: "Ben" } }, A1: { note } } },
    ),
  );
  expect(
    [...files.keys()].filter((name) => /tables|charts|drawings\/\w+\.|comments/.test(name)),
  ).toEqual([
    "xl/tables/table1.xml",
    "xl/tables/table2.xml",
    "xl/charts/chart1.xml",
    "xl/charts/chart2.xml",
    "xl/drawings/drawing2.xml",
    "xl/comments3.xml",
    "xl/drawings/notes3.vml",
  ]);
  // An apostrophe in a sheet name is doubled inside the quotes. B1 is the heading, so the values
  // start at B2, and the cache holds the 1 and the 3.
  expect(partText(files, "xl/charts/chart2.xml")).toContain(
    `<c:f>'Bob''s'!$B$2:$B$3</c:f><c:numCache><c:formatCode>General</c:formatCode>` +
      `<c:ptCount val="2"/><c:pt idx="0"><c:v>1</c:v></c:pt><c:pt idx="1"><c:v>3</c:v></c:pt>`,
  );
  // The notes come in the order of the keys, with XFD1048576 first. Ann is therefore 0, Ben is 1,
  // and the last note uses 0 again.
  expect(partText(files, "xl/comments3.xml").match(/(?<=authorId=")\d/g)).toEqual(["0", "1", "0"]);
  const boxes = partText(files, "xl/drawings/notes3.vml");
  // In the last cell of the grid the box has no room to the right or below, so both ends stay at
  // the last column and row.
  expect(boxes).toContain("<x:Anchor>16383, 15, 1048575, 2, 16383, 15, 1048575, 2</x:Anchor>");
  expect(boxes).toContain("<x:Anchor>1, 15, 2, 2, 3, 15, 6, 2</x:Anchor>");
});

// The limits of a workbook, in the shapes that make the largest files.
test.each<[string, () => WorkbookModel]>([
  [
    "100,000 cells, 20,000 heights and 100,000 hidden rows",
    () => {
      // Column A is empty, so "notBlank" hides every row below the heading: rows 2 to 100,001,
      // which are 100,000.
      const columns = [{ column: 0, operator: "notBlank" as const, values: [] }];
      // The heights belong to rows 100,000 to 119,999, so the first two of them meet hidden rows.
      const rowHeights = Object.fromEntries(
        Array.from({ length: 20_000 }, (_, row) => [row + 100_000, 12.75]),
      );
      const sheets = Array.from({ length: 5 }, () => {
        const cells: Record<string, WorksheetCell> = {};
        // The cells stand in the last column, where addresses are longest. Five sheets with 20,000
        // each make the 100,000.
        for (let row = 1; row <= 20_000; row++) cells[`XFD${row}`] = { value: row };
        return { cells };
      });
      return workbookOf(
        { ...sheets[0], rowHeights, autoFilter: { ref: "A1:A100001", columns } },
        ...sheets.slice(1),
      );
    },
  ],
  [
    "4 MiB of pasted markup",
    () => {
      // Each value has 100,000 characters, and 41 of them make 4.1 million. Escaped, every four
      // characters would become 18, so these values take the CDATA way.
      const value = "&<>&".repeat(25_000);
      const cells: Record<string, WorksheetCell> = {};
      for (let row = 1; row <= 41; row++) cells[`A${row}`] = { value, type: "text" };
      return workbookOf({ cells });
    },
  ],
  [
    "formulas that give 10 million characters",
    () => {
      const cells: Record<string, WorksheetCell> = {};
      // 320 results of 32,000 characters are 10.24 million, and "é" takes two bytes in UTF-8.
      for (let row = 1; row <= 320; row++) cells[`A${row}`] = { formula: '=REPT("é",32000)' };
      return workbookOf({ cells });
    },
  ],
])("%s can be saved and opened", (_, build) => {
  const model = build();
  // The comparison gives a plain true or false, so a failure doesn't print the difference between
  // two models of this size.
  expect(isDeepStrictEqual(readWorkbook(writeWorkbook(model)).model, model)).toBe(true);
});
