import { expect, test } from "vitest";
import { NS } from "../../../core/office/office-xml";
import { readOfficeArchive } from "../../../core/office/zip/read-archive";
import { moveCells } from "../../edits/cells/move-cells";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { foreignWorkbook, titles } from "../../testing/foreign-workbook";
import { frozen } from "../../testing/frozen";
import { smallPackage, type SmallPackage } from "../../testing/small-package";
import { importWorkbook } from "../import/import-workbook";
import { readWorkbook } from "../own/read-workbook";
import { writeImportedWorkbook } from "./write-imported-workbook";

/** The parts of a package after an edit of its model. */
function saved(archive: Uint8Array, edit: (model: WorkbookModel) => void): Map<string, string> {
  const { model, reason } = importWorkbook(archive);
  expect(reason).toBe("");
  const edited = structuredClone(model);
  edit(edited);
  return texts(writeImportedWorkbook(archive, frozen(model), frozen(edited)));
}

const texts = (archive: Uint8Array) =>
  new Map(
    Array.from(readOfficeArchive(archive), ([name, part]) => [name, Buffer.from(part).toString()]),
  );

const sheet1 = "xl/worksheets/sheet1.xml";

/** The markup between two tags of the first worksheet. */
function savedSheet(
  content: SmallPackage | string,
  edit: (sheet: WorkbookModel["sheets"][0]) => void,
): string {
  const given = typeof content === "string" ? { sheets: { Data: content } } : content;
  const parts = saved(smallPackage(given), ({ sheets }) => edit(sheets[0]!));
  return /<worksheet[^>]*>(.*)<\/worksheet>/s.exec(parts.get(sheet1)!)![1]!;
}

test("a workbook without room for all results can be edited, and saves keep them", () => {
  const formula = `LEFT("${"x".repeat(8_000)}",5000)`;
  const row = (_: unknown, at: number) =>
    `<row r="${at + 1}"><c r="A${at + 1}" t="str"><f>${formula}</f><v>${"x".repeat(5_000)}</v></c></row>`;
  const rows = Array.from({ length: 330 }, row).join("");
  const written = savedSheet(`<sheetData>${rows}</sheetData>`, ({ cells }) => {
    cells.A331 = { value: 5, type: "number" };
  });
  const isKept =
    written === `<sheetData>${rows}<row r="331"><c r="A331"><v>5</v></c></row></sheetData>`;
  expect(isKept).toBe(true); // the text itself is too long to be shown
});

const usedRange = '<dimension ref="A1:C5"/>';
const someRows =
  '<sheetData><row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c></row>' +
  '<row r="2" spans="1:1"><c r="A2" t="str"><f>"é"&amp;A1</f><v>é1</v></c></row>' +
  '<row r="4"><c r="A4"><v>4</v></c></row><row r="5"><c r="C5"><v>5</v></c></row></sheetData>';

test("a small result takes the place of a 0", () => {
  const cells = '<c r="A1"><v>83000000</v></c><c r="B1"><v>0</v></c>';
  const share = '<c r="C1"><f>B1/A1</f><v>0</v></c>';
  const written = savedSheet(
    `<sheetData><row r="1">${cells}${share}</row></sheetData>`,
    (sheet) => {
      sheet.cells.B1 = { value: 1, type: "number" };
    },
  );
  expect(written).toContain(`<f>B1/A1</f><v>${1 / 83_000_000}</v>`);
});

test.each<[string, Record<string, WorksheetCell | undefined>]>([
  ["a number that formulas read", { A1: { value: 7 } }],
  ["a text", { C5: { value: "<é&" } }],
  ["a text that is markup itself", { A1: { value: "</row>".repeat(100), format: { bold: true } } }],
  ["a formula", { C5: { formula: "=A1+A2" } }],
  ["another look", { A4: { value: "4", type: "number", format: { bold: true } } }],
  ["an emptied cell", { A1: undefined }],
  ["a cell between others", { B2: { value: 1 }, A4: { value: 2 } }],
  ["a cell in a new row", { B3: { value: 1 } }],
  ["a cell outside the used range", { D2: { value: 1 } }],
])("%s is written into its row as into a whole worksheet", (_, changes) => {
  const comment = "<!-- Only a parser can tell that this is no cell. -->";
  const edit = ({ cells }: WorkbookModel["sheets"][0]) => {
    for (const [address, cell] of Object.entries(changes))
      if (cell) cells[address] = cell;
      else delete cells[address];
  };
  for (const start of [usedRange, ""])
    expect(savedSheet(start + someRows, edit)).toBe(
      savedSheet(start + someRows + comment, edit).replace(comment, ""),
    );
});

test("rows that no edit reaches keep their bytes, however they are written", () => {
  const unusual = `<row r="6"   ><c r='A6'><v>6</v ></c></row>`;
  const written = savedSheet(
    someRows.replace("</sheetData>", `${unusual}</sheetData>`),
    (sheet) => {
      sheet.cells.A4 = { value: 5 };
    },
  );
  expect(written).toContain(`<row r="4"><c r="A4"><v>5</v></c></row>`);
  expect(written).toContain(unusual);
});

test("a cell that stands in the row of others is changed there, and not added to its own", () => {
  const rows = (value: number) =>
    `<sheetData><row r="1"><c s="0" r="A2"><v>${value}</v></c></row>` +
    '<row r="2"><c r="B2"><v>2</v></c></row></sheetData>';
  const written = savedSheet(rows(1), ({ cells }) => {
    cells.A2 = { value: 5, type: "number" };
  });
  expect(written).toContain(rows(5));
});

test("only the parts that an edit reaches are written again", () => {
  const archive = foreignWorkbook();
  const before = texts(archive);
  const after = saved(archive, ({ sheets }) => {
    sheets[0]!.cells.B1 = { ...sheets[0]!.cells.B1, value: 0.5 };
  });
  const changed = [...new Set([...before.keys(), ...after.keys()])].filter(
    (name) => before.get(name) !== after.get(name),
  );
  expect(changed).toEqual([
    "[Content_Types].xml", // no longer lists the order of calculation
    "xl/workbook.xml", // asks for a calculation
    "xl/_rels/workbook.xml.rels",
    sheet1,
    "xl/worksheets/sheet2.xml", // a formula there reads the cell
    "xl/calcChain.xml",
    "customXml/tamwick-workbook.xml",
  ]);
  expect(after.has("xl/calcChain.xml")).toBe(false);
  expect([...after.values()].join("").match(/calcChain/g)).toBe(null);
  expect(after.get("xl/worksheets/sheet2.xml")).toContain("<f>Data!B1</f><v>0.5</v>");
  expect(after.get(sheet1)).toContain('<f ca="1">SUM(B1:B9)*Rate</f><v>0.095</v>');
});

test("the results on other worksheets are right after a workbook was saved and opened again", () => {
  let archive = foreignWorkbook();
  for (const value of [0.5, 0.25]) {
    const { model } = readWorkbook(archive);
    const edited = structuredClone(model);
    edited.sheets[0]!.cells.B1 = { value, type: "number" };
    archive = writeImportedWorkbook(archive, model, edited);
    expect(texts(archive).get("xl/worksheets/sheet2.xml")).toContain(
      `<f>Data!B1</f><v>${value}</v>`,
    );
  }
});

test("our own part has a type also where XML parts are workbooks unless they say otherwise", () => {
  const usual = texts(foreignWorkbook()).get("[Content_Types].xml")!;
  const workbook = /<Override PartName="\/xl\/workbook.xml" ContentType="([^"]*)"\/>/;
  const types = usual
    .replace('"application/xml"', `"${workbook.exec(usual)![1]}"`)
    .replace(workbook, "");
  const archive = foreignWorkbook({ parts: { "[Content_Types].xml": types } });
  expect(saved(archive, () => {}).get("[Content_Types].xml")).toContain(
    '<Override PartName="/customXml/tamwick-workbook.xml" ContentType="application/xml"/>',
  );
});

test.each<[string, WorksheetCell | undefined, string]>([
  [
    '<c r="A1" t="s" ph="1"><v>0</v></c>',
    { value: " a_x000D_\r<b>" },
    '<c r="A1" t="inlineStr" ph="1"><is><t xml:space="preserve"> a_x005F_x000D__x000D_&lt;b&gt;</t></is></c>',
  ],
  [
    '<c r="A1" vm="1" cm="1"><v>1</v></c>',
    { value: "007" },
    '<c r="A1" t="inlineStr"><is><t xml:space="preserve">007</t></is></c>',
  ],
  [
    '<c r="A1"><v>1</v></c>',
    { value: "no number", type: "number" },
    '<c r="A1" t="inlineStr"><is><t xml:space="preserve">no number</t></is></c>',
  ],
  [
    '<c r="A1"><v>1</v></c>',
    { formula: "=SUM(1," }, // other programs would guess what it means
    '<c r="A1" t="inlineStr"><is><t xml:space="preserve">=SUM(1,</t></is></c>',
  ],
  ['<c r="A1" t="s"><v>0</v></c>', { value: 1e21, type: "number" }, '<c r="A1"><v>1e+21</v></c>'],
  ['<c r="A1" t="s"><v>0</v></c>', { value: "1.50" }, '<c r="A1"><v>1.50</v></c>'],
  ['<c r="A1"><v>1</v></c>', { value: "true", type: "boolean" }, '<c r="A1" t="b"><v>1</v></c>'],
  ['<c r="A1"><v>1</v></c>', { value: "#N/A", type: "error" }, '<c r="A1" t="e"><v>#N/A</v></c>'],
  ['<c r="A1"><v>1</v></c>', { formula: "=1/0" }, '<c r="A1" t="e"><f>1/0</f><v>#DIV/0!</v></c>'],
  [
    '<c r="A1"><v>1</v></c>',
    { formula: '=CONCAT("#N/A")' },
    '<c r="A1" t="str"><f>_xlfn.CONCAT("#N/A")</f><v>#N/A</v></c>',
  ],
  ['<c r="A1"><f>1+1</f><v>2</v></c>', { value: 5 }, '<c r="A1"><v>5</v></c>'],
  ['<c r="A1"><v>1</v></c>', { value: "", type: "number" }, '<c r="A1"/>'],
  ['<c r="A1"><v>1</v></c>', undefined, '<c r="A1"/>'],
])("%s with %j becomes %s", (before, cell, after) => {
  const row = (content: string) => `<sheetData><row r="1">${content}</row></sheetData>`;
  const content = { sheets: { Data: row(before) }, sharedStrings: ["<t>Shared</t>"] };
  const written = savedSheet(content, ({ cells }) => {
    if (cell) cells.A1 = cell;
    else delete cells.A1;
  });
  expect(written).toBe(row(after));
});

test("new rows and cells go to their places", () => {
  const written = savedSheet(
    '<dimension ref="B2"/><sheetData><row r="2" spans="2:3"><c r="B2"><v>1</v></c><c><v>2</v></c></row><row><c><v>3</v></c></row></sheetData>',
    ({ cells }) => {
      for (const address of ["D2", "A9", "A2", "B3", "C1"]) cells[address] = { value: 0 };
    },
  );
  expect(written.replaceAll(/<v>.<\/v>/g, "")).toBe(
    '<dimension ref="A1:D9"/><sheetData><row r="1"><c r="C1"></c></row>' +
      '<row r="2"><c r="A2"></c><c r="B2"></c><c r="C2"></c><c r="D2"></c></row>' +
      '<row r="3"><c r="A3"></c><c r="B3"></c></row><row r="9"><c r="A9"></c></row></sheetData>',
  );
});

// --- Looks ------------------------------------------------------------------

test("each change of each style gives one new style, and keeps what the model doesn't know", () => {
  const rows = Array.from({ length: 9 }, (_, at) => `<row><c s="${at % 2}"><v>1</v></c></row>`);
  const archive = foreignWorkbook({
    sheets: {
      Data: `<sheetData>${rows.join("")}</sheetData>`,
      More: "<sheetData/>",
      Plain: "<sheetData/>",
    },
  });
  const styles = saved(archive, ({ sheets }) => {
    for (const cell of Object.values(sheets[0]!.cells))
      cell.format = { ...cell.format, bold: true, font: "Times", wrap: true };
  }).get("xl/styles.xml")!;
  const list = (name: string) => new RegExp(`<${name} .*</${name}>`, "s").exec(styles)![0];
  expect(list("fonts")).toContain('<fonts count="4">');
  expect(list("fonts")).toContain(
    '<font><b val="1"/><sz val="12"/><color theme="1"/><name val="Times"/><family val="2"/></font>',
  );
  expect(list("cellXfs").split("<xf ").slice(4)).toEqual([
    'numFmtId="0" fontId="2" fillId="0" borderId="0" xfId="0" applyFont="1" applyAlignment="1"><alignment wrapText="1"/></xf>',
    'numFmtId="170" fontId="3" fillId="0" borderId="1" xfId="0" applyFont="1" applyBorder="1" applyAlignment="1"><alignment wrapText="1"/></xf></cellXfs>',
  ]);
});

test("number formats are reused, and a removed look becomes the usual one", () => {
  const styles = saved(foreignWorkbook(), ({ sheets }) => {
    const { cells } = sheets[0]!;
    cells.A1!.format = { numberFormat: "custom", formatCode: '0.0" kg"' };
    cells.A2!.format = { numberFormat: "custom", formatCode: "0.000" };
    cells.A4!.format = { numberFormat: "percent" };
    delete cells.B1!.format;
  }).get("xl/styles.xml")!;
  expect(styles).toContain('<numFmt numFmtId="171" formatCode="0.000"/></numFmts>');
  const ids = Array.from(styles.matchAll(/<xf numFmtId="([0-9]+)"/g), ([, id]) => id);
  expect(ids.slice(4)).toEqual(["170", "0", "171", "10"]);
});

test.each([37, 38])(
  "a copy of a cell with format %i has no bare blank, which others take for thousands",
  (id) => {
    const styles = `<fonts><font/></fonts><cellXfs><xf/><xf numFmtId="${id}"/></cellXfs>`;
    const row = '<row r="1"><c r="A1" s="1"><v>1234567</v></c></row>';
    const sheets = { Data: `<sheetData>${row}</sheetData>` };
    const written = saved(smallPackage({ styles, sheets }), ({ sheets }) => {
      const { cells } = sheets[0]!;
      cells.A2 = cells.A1!;
    }).get("xl/styles.xml")!;
    expect(written).toMatch(/formatCode="[^ "]+"/);
  },
);

test("the font of most cells is named once, and is that of cells that lose theirs", () => {
  const styles =
    '<fonts><font><sz val="10"/><name val="Calibri"/></font><font><sz val="11"/><name val="Arial"/></font></fonts>' +
    '<cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs>';
  const cells = '<c r="A1"><v>1</v></c><c r="B1" s="1"><v>2</v></c>';
  const archive = smallPackage({
    sheets: { Data: `<sheetData><row r="1">${cells}</row></sheetData>` },
    styles,
  });
  const { model } = importWorkbook(archive);
  const { A1, B1 } = model.sheets[0]!.cells;
  expect([model.defaultFormat, A1!.format, B1!.format]).toEqual([
    { font: "Calibri", size: 10 },
    undefined,
    { font: "Arial", size: 11 },
  ]);
  const edited = structuredClone(model);
  edited.sheets[0]!.cells.B1 = { value: 2 };
  const again = importWorkbook(writeImportedWorkbook(archive, model, edited)).model;
  expect(again.sheets[0]!.cells.B1!.format).toBeUndefined();
});

test("where a moved cell stood, the place looks empty, but for borders of its own", () => {
  const styles =
    '<fonts count="2"><font><name val="Calibri"/></font><font><b/><name val="Cambria"/></font></fonts>' +
    '<fills count="3"><fill/><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFFF00"/></patternFill></fill></fills>' +
    '<borders count="2"><border/><border><left style="thin"/></border></borders>' +
    '<cellXfs count="3"><xf fontId="0" fillId="0"/><xf fontId="1" fillId="2"/><xf fontId="1" fillId="2" borderId="1"/></cellXfs>';
  const cells = '<c r="A1" s="1"><v>1</v></c><c r="B1" s="2"><v>2</v></c>';
  const sheets = { Data: `<sheetData><row r="1">${cells}</row></sheetData>` };
  const archive = smallPackage({ sheets, styles });
  const { model } = importWorkbook(archive);
  const edited = moveCells(
    model,
    { sheetIndex: 0, selection: "A1:B1" },
    { sheetIndex: 0, cell: "A2" },
  );
  const parts = texts(writeImportedWorkbook(archive, frozen(model), frozen(edited)));
  const style = (cell: string) =>
    new RegExp(`<c r="${cell}"(?: s="(\\d+)")?/>`).exec(parts.get(sheet1)!)![1];
  const records = parts.get("xl/styles.xml")!.split("<xf ").slice(1);
  expect(style("A1")).toBeUndefined();
  expect(records[Number(style("B1"))]).toMatch(
    /^fontId="0" fillId="0" borderId="1" applyBorder="1"/,
  );
});

test("a new cell in a coloured row takes its colours, not its number format", () => {
  const parts = saved(
    foreignWorkbook({
      sheets: {
        Data: '<cols><col min="2" max="2" width="9" style="2"/></cols><sheetData><row r="1" s="1" customFormat="1"/></sheetData>',
        More: "<sheetData/>",
        Plain: "<sheetData/>",
      },
    }),
    ({ sheets }) => {
      sheets[0]!.cells.B1 = { value: 1 };
      sheets[0]!.cells.B2 = { value: 1 }; // its column has nothing but a number format
    },
  );
  expect(parts.get(sheet1)).toContain('<c r="B1" s="3"><v>1</v></c>');
  expect(parts.get(sheet1)).toContain('<c r="B2"><v>1</v></c>');
  expect(parts.get("xl/styles.xml")).toContain(
    '<xf numFmtId="0" fontId="1" fillId="0" borderId="1" xfId="0" applyFont="1" applyFill="1" applyBorder="1"/></cellXfs>',
  );
});

test("a workbook without a style table gets one with the first look", () => {
  const relationships = "xl/_rels/workbook.xml.rels";
  const worksheet = `<Relationship Id="rId1" Type="${NS.relationship}/worksheet" Target="worksheets/sheet1.xml"/>`;
  const archive = smallPackage({
    sheets: { Data: '<sheetData><row r="1"><c r="A1"><v>1</v></c></row></sheetData>' },
    parts: {
      "xl/styles.xml": "",
      [relationships]: `<Relationships xmlns="${NS.package}">${worksheet}</Relationships>`,
    },
  });
  const change = (cell: WorksheetCell) =>
    saved(archive, ({ sheets }) => (sheets[0]!.cells.A1 = cell));
  expect(change({ value: 2 }).has("xl/styles.xml")).toBe(false);
  const parts = change({ value: 1, format: { bold: true } });
  expect(parts.get(sheet1)).toContain('<c r="A1" s="1"><v>1</v></c>');
  expect(parts.get("xl/styles.xml")).toContain('<font><b val="1"/>');
  expect(parts.get(relationships)).toContain('Target="styles.xml"');
});

// --- Layout -----------------------------------------------------------------

test.each<[string, Record<string, number | undefined>, string]>([
  [
    '<col min="2" max="6" width="9" style="1"/>',
    { D: 20 },
    '<col min="2" max="3" width="9" style="1"/><col min="4" max="4" width="20" style="1" customWidth="1"/><col min="5" max="6" width="9" style="1"/>',
  ],
  [
    '<col min="2" max="2" width="9" customWidth="1"/>',
    { A: 5, E: 7 },
    '<col min="1" max="1" width="5" customWidth="1"/><col min="2" max="2" width="9" customWidth="1"/><col min="5" max="5" width="7" customWidth="1"/>',
  ],
  ['<col min="2" max="2" width="9" customWidth="1" bestFit="1"/>', { B: undefined }, ""],
])("columns %s with the widths %j are written as %s", (before, widths, after) => {
  const written = savedSheet(`<cols>${before}</cols><sheetData/>`, (sheet) => {
    sheet.columnWidths = Object.fromEntries(
      Object.entries({ ...sheet.columnWidths, ...widths }).filter(([, width]) => width),
    ) as Record<string, number>;
  });
  expect(written).toBe(`${after && `<cols>${after}</cols>`}<sheetData/>`);
});

test("sizes, merged cells and the frozen row go to their places and back", () => {
  const scrolled = '<sheetViews><sheetView topLeftCell="A40" workbookViewId="0"/></sheetViews>';
  const plain =
    '<sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetFormatPr defaultRowHeight="15"/><sheetData><row r="2"/></sheetData><pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>';
  const changed =
    '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews>' +
    '<sheetFormatPr defaultRowHeight="20" customHeight="1" defaultColWidth="9"/><sheetData><row r="1" ht="30" customHeight="1"/><row r="2"/></sheetData>' +
    '<mergeCells count="1"><mergeCell ref="A1:B1"/></mergeCells><pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>';
  expect(
    savedSheet(plain.replace(/<sheetViews>.*<\/sheetViews>/, scrolled), (sheet) =>
      Object.assign(sheet, {
        rowHeights: { 1: 30 },
        merges: ["A1:B1"],
        freezeTopRow: true,
        defaultRowHeight: 20,
        defaultColumnWidth: 9,
        defaultRowHeightManual: true,
      }),
    ),
  ).toBe(changed);
  const selected = changed.replace(
    "</sheetView>",
    '<selection pane="bottomLeft" activeCell="B5"/></sheetView>',
  );
  expect(
    savedSheet(selected, (sheet) => {
      Object.assign(sheet, { merges: [], freezeTopRow: false, defaultRowHeight: 15 });
      delete sheet.rowHeights;
      delete sheet.defaultRowHeightManual;
    }),
  ).toBe(
    plain
      .replace('defaultRowHeight="15"', 'defaultRowHeight="15" defaultColWidth="9"')
      .replace("<sheetData>", '<sheetData><row r="1"/>'),
  );
});

// --- Names, print ranges and worksheets -------------------------------------

test("names keep their elements, with what the model doesn't know", () => {
  const names = saved(foreignWorkbook(), (model) => {
    const [cities, rate] = model.namedRanges!;
    const added = { name: "Added", scope: "More", sheet: "More", ref: "B1" };
    model.namedRanges = [added, { ...rate!, formula: "=0.07" }, cities!];
  }).get("xl/workbook.xml")!;
  expect(/<definedNames>.*<\/definedNames>/s.exec(names)![0]).toBe(
    '<definedNames><definedName name="Added" localSheetId="1">\'More\'!$B$1</definedName>' +
      '<definedName name="Rate">0.07</definedName>' +
      '<definedName name="Cities" comment="where" customMenu="kept">More!$A$1:$A$3</definedName>' +
      '<definedName name="_xlnm.Print_Area" localSheetId="0">Data!$A$1:$C$4</definedName></definedNames>',
  );
});

test("a worksheet's new name reaches formulas, rules, print ranges and titles", () => {
  const parts = saved(foreignWorkbook(), (model) => {
    model.worksheetNameEditVersion = 1;
    const [data, more] = model.sheets;
    data!.name = "Bob's";
    more!.name = "Data"; // the name that just became free
    more!.cells.B1!.formula = "='Bob''s'!B1";
    Object.assign(data!.validations![1]!, { formula: "='Data'!$A$1:$A$3" });
    model.namedRanges![0]!.sheet = "Data";
    model.namedRanges![1]!.sheet = "Bob's";
  });
  const workbook = parts.get("xl/workbook.xml")!;
  expect(workbook).toContain('<sheet name="Bob\'s" sheetId="1" r:id="rId1"/><sheet name="Data"');
  expect(workbook).toContain("'Bob''s'!$A$1:$C$4</definedName>");
  expect(workbook).toContain("'Data'!$A$1:$A$3</definedName>");
  expect(parts.get(sheet1)).toContain("<formula1>'Data'!$A$1:$A$3</formula1>");
  expect(parts.get("docProps/app.xml")).toBe(titles("Bob's", "Data", "Plain"));
});

test("added worksheets are known everywhere", () => {
  const archive = foreignWorkbook({ parts: { "xl/worksheets/tamwickSheet1.xml": "<taken/>" } });
  const parts = saved(archive, ({ sheets }) => {
    sheets.push({ name: "New & more", cells: { A1: { value: 1 } } }, { name: "Last", cells: {} });
  });
  expect(parts.get("xl/workbook.xml")).toContain(
    '<sheet name="New &amp; more" sheetId="4" r:id="rIdTamwick2"/><sheet name="Last" sheetId="5" r:id="rIdTamwick3"/></sheets>',
  );
  expect(parts.get("xl/_rels/workbook.xml.rels")).toContain(
    'Target="worksheets/tamwickSheet2.xml"',
  );
  expect(parts.get("[Content_Types].xml")).toContain('PartName="/xl/worksheets/tamwickSheet3.xml"');
  expect(parts.get("xl/worksheets/tamwickSheet2.xml")).toContain('<c r="A1"><v>1</v></c>');
  expect(parts.get("docProps/app.xml")).toBe(
    titles("Data", "More", "Plain", "New &amp; more", "Last"),
  );
});

test("changed print settings leave those of the printer and of other worksheets alone", () => {
  const printed = (content: string) => `<sheetData/>${content}`;
  const parts = saved(
    smallPackage({
      sheets: {
        One: printed(
          '<pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.4"/>' +
            '<pageSetup paperSize="9" horizontalDpi="300" copies="2" usePrinterDefaults="1"/>' +
            '<rowBreaks count="2" manualBreakCount="1"><brk id="5" max="16383" man="1"/><brk id="8" max="16383"/></rowBreaks>',
        ),
        Two: printed(""),
      },
      afterSheets:
        "<definedNames><definedName name=\"_xlnm.Print_Area\">One!$A$1:$B$2,'Two'!$A$1:$C$3</definedName></definedNames>",
    }),
    ({ sheets: [one] }) => {
      const { printSetup } = one!;
      one!.printSetup = {
        ...printSetup,
        landscape: true,
        area: "A1",
        footer: "R&D",
        rowBreaks: [3],
      };
    },
  );
  const sheet = parts.get(sheet1)!;
  expect(sheet).toContain('header="0.3" footer="0.4"/>');
  expect(sheet).toContain(
    '<pageSetup paperSize="9" horizontalDpi="300" copies="2" usePrinterDefaults="0" orientation="landscape"',
  );
  expect(sheet).toContain("<oddFooter>&amp;CR&amp;&amp;D</oddFooter>");
  expect(sheet).toContain(
    '<rowBreaks count="2" manualBreakCount="1"><brk id="2" min="0" max="16383" man="1"/><brk id="8" max="16383"/></rowBreaks>',
  );
  expect(parts.get("xl/workbook.xml")).toContain(
    '<definedNames><definedName name="_xlnm.Print_Area" localSheetId="1">\'Two\'!$A$1:$C$3</definedName>' +
      '<definedName name="_xlnm.Print_Area" localSheetId="0">\'One\'!$A$1:$A$1</definedName></definedNames>',
  );
});

test("cells that were emptied don't count against those that are there", () => {
  const column = (letter: string) =>
    Array.from({ length: 15_000 }, (_, at) => `${letter}${at + 1}`);
  const rows = column("A").map((address) => `<row><c r="${address}"><v>1</v></c></row>`);
  const archive = smallPackage({ sheets: { Data: `<sheetData>${rows.join("")}</sheetData>` } });
  const { model } = importWorkbook(archive);
  const cells = Object.fromEntries(column("B").map((address) => [address, { value: 1 }]));
  const edited = { ...model, sheets: [{ ...model.sheets[0]!, cells }] };
  const again = importWorkbook(writeImportedWorkbook(archive, model, edited));
  expect(Object.keys(again.model.sheets[0]!.cells)).toHaveLength(15_000);
});

test("a full worksheet whose cells don't name their places takes a cell in place of another", () => {
  const rows = Array.from(
    { length: 20_000 },
    (_, at) => `<row r="${at + 1}"><c><v>1</v></c></row>`,
  );
  const archive = smallPackage({ sheets: { Data: `<sheetData>${rows.join("")}</sheetData>` } });
  const { model } = importWorkbook(archive);
  const { A1: _, ...others } = model.sheets[0]!.cells;
  const cells = { ...others, B2: { value: 1 } };
  const edited = { ...model, sheets: [{ ...model.sheets[0]!, cells }] };
  const again = importWorkbook(writeImportedWorkbook(archive, model, edited));
  expect(Object.keys(again.model.sheets[0]!.cells)).toHaveLength(20_000);
});

test("a deleted text is nowhere in the file", () => {
  const cells = [0, 1, 2, 1].map((text, at) => `<c r="A${at + 1}" t="s"><v>${text}</v></c>`);
  const rows = cells.map((cell, at) => `<row r="${at + 1}">${cell}</row>`).join("");
  const archive = smallPackage({
    sheets: { Data: `<sheetData>${rows}</sheetData>` },
    sharedStrings: ["<t>Name</t>", "<t>Ada</t>", '<t>Grace</t><rPh sb="0" eb="1"><t>G</t></rPh>'],
  });
  const after = saved(archive, ({ sheets }) => {
    delete sheets[0]!.cells.A2; // Ada still stands in A4
    delete sheets[0]!.cells.A3;
  });
  expect(after.get("xl/sharedStrings.xml")).toContain(
    "<si><t>Name</t></si><si><t>Ada</t></si><si><t/></si>",
  );
  expect([...after.values()].join("")).not.toContain("Grace");
});

test("a replaced text goes also where the result of a formula was the same", () => {
  const cells = '<c r="A1" t="s"><v>0</v></c><c r="B1" t="s"><f>A1</f><v>0</v></c>';
  const archive = smallPackage({
    sheets: { Data: `<sheetData><row r="1">${cells}</row></sheetData>` },
    sharedStrings: ["<t>Ada</t>"],
  });
  const after = saved(archive, ({ sheets }) => {
    sheets[0]!.cells.A1 = { value: "Grace", type: "text" };
  });
  expect(after.get("xl/sharedStrings.xml")).toContain("<si><t/></si>");
});
