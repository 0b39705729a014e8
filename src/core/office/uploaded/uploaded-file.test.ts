/*
 * Builds small packages in memory, opens them through `openUploaded` by file name, and compares
 * either the model it gives or the parts that `save` writes. The reading tests cover cell
 * positions, values and styles. The editing tests match exact XML, because the order of elements
 * and attributes matters there. The rest are refusals, which must be errors with a status and a
 * telling message.
 */
import { expect, test } from "vitest";
import type { OfficeFiles } from "../office-files";
import { workbookFiles, wordFiles } from "../testing/own-package";
import { partText } from "../testing/package-of";
import { readOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { openUploaded } from "./uploaded-file";
import type { WorkbookCells } from "./uploaded-workbook";

const openWord = (files: OfficeFiles) => openUploaded("a.docx", writeOfficeArchive(files));
/**
 * The upper-case ending makes these tests also show that the case of a file name does not matter.
 */
const openSheets = (files: OfficeFiles) => openUploaded("A.XLSX", writeOfficeArchive(files));

const sheetNamespace = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";
/**
 * The first string is split into two runs and has a phonetic hint that must not be read as text.
 * In the second, `_x000D_` stands for a carriage return, while `_x005F_` is an escaped underscore,
 * so the `_x0041_` it begins stays literal and does not become "A".
 */
const strings =
  `<sst xmlns="${sheetNamespace}"><si><r><t>To</t></r><r><t>kyo</t></r>` +
  `<rPh sb="0" eb="1"><t>phonetic</t></rPh></si><si><t>a_x000D_b_x005F_x0041_</t></si></sst>`;
/**
 * Format 0 is empty. Format 1 joins the second font with number format 14, and its `protection`
 * child is there to show where an alignment gets inserted.
 */
const styles =
  `<styleSheet xmlns="${sheetNamespace}"><fonts count="2"><font/><font><b val="true"/><sz val="12"/>` +
  `<color rgb="FF1A2B3C"/><name val="Arial"/><scheme val="minor"/></font></fonts>` +
  `<fills count="1"><fill/></fills><cellXfs count="2"><xf/><xf numFmtId="14" fontId="1"><protection/></xf></cellXfs></styleSheet>`;

function cellsOf(rows: string, parts: Record<string, string> = {}) {
  const { model } = openSheets(workbookFiles([`<sheetData>${rows}</sheetData>`], parts));
  return (model as WorkbookCells).sheets[0]!.cells;
}

test("reads cells as they are meant", () => {
  // Positions are mostly left out on purpose. A cell without `r` follows the one before it, so the
  // cell after D1 is E1, and the row after row 5 is row 6.
  const cells = cellsOf(
    `<row><c t="s"><v>0</v></c><c t="s"><v>1</v></c><c r="D1" t="s"><v>9</v></c><c t="b"><v>1</v></c></row>` +
      `<row r="5"><c t="d"><v>2024-01-01</v></c><c t="d"><v>T12</v></c><c t="inlineStr"><is><t>in</t></is></c></row>` +
      `<row><c><f>A1+1</f><v>2</v></c><c t="e"><v>#N/A</v></c><c/></row>`,
    { "xl/sharedStrings.xml": strings },
  );
  // Shared string 9 does not exist and reads as empty text. The date 2024-01-01 becomes the serial
  // number 45292, whereas "T12" cannot be converted and stays text. An error value is text, and an
  // empty cell is a number without a value.
  expect(cells.map(({ id, value, type, formula }) => [id, value, type, formula])).toEqual([
    ["A1", "Tokyo", "text", null],
    ["B1", "a\rb_x0041_", "text", null],
    ["D1", "", "text", null],
    ["E1", "1", "boolean", null],
    ["A5", "45292", "number", null],
    ["B5", "T12", "text", null],
    ["C5", "in", "text", null],
    ["A6", "2", "number", "A1+1"],
    ["B6", "#N/A", "text", null],
    ["C6", "", "number", null],
  ]);
});

test("reads the look of cells", () => {
  // A1 names no format and gets format 0, B1 gets format 1, and C1 points past the end of the
  // table and gets no format at all.
  const cells = cellsOf(`<row r="1"><c r="A1"/><c r="B1" s="1"/><c r="C1" s="7"/></row>`, {
    "xl/styles.xml": styles,
  });
  // The first two digits of the stored colour are its opacity and are dropped.
  const bold = { bold: true, size: 12, color: "#1A2B3C", font: "Arial", numberFormat: "date" };
  expect(cells.map(({ format }) => format)).toEqual([{ numberFormat: "general" }, bold, {}]);
});

test("only a solid fill is the colour of its cell, and lets white text be white", () => {
  // In a solid fill the foreground is the visible colour, so the navy one has to be reported and
  // the white background ignored.
  const colours = `<fgColor rgb="FF000080"/><bgColor rgb="FFFFFFFF"/>`;
  const patterns = [`patternType="solid"`, `patternType="lightGray"`, ""];
  const fills = patterns.map(
    (type) => `<fill><patternFill ${type}>${colours}</patternFill></fill>`,
  );
  // Format n uses fill n, so A1 is solid, B1 is patterned and C1 has no pattern type.
  const formats = patterns.map((_, at) => `<xf fillId="${at}"/>`);
  const cells = cellsOf(`<row><c/><c s="1"/><c s="2"/></row>`, {
    "xl/styles.xml":
      `<styleSheet xmlns="${sheetNamespace}"><fonts><font><color theme="0"/></font></fonts>` +
      `<fills>${fills.join("")}</fills><cellXfs>${formats.join("")}</cellXfs></styleSheet>`,
  });
  // Theme colour 0 is white here. It is reported only together with the solid fill; for the other
  // two cells both colours are left out.
  const colour = { fill: "#000080", color: "#FFFFFF" };
  const numberFormat = "general";
  expect(cells.map(({ format }) => format)).toEqual([
    { ...colour, numberFormat },
    { numberFormat },
    { numberFormat },
  ]);
});

test("edits cells at their place and asks for calculation", () => {
  // C2 starts as a shared string with a `vm` attribute. Once it becomes a number, neither its old
  // type nor that attribute may remain.
  const rows = `<sheetData><row r="2"><c r="C2" t="s" vm="1"><v>0</v></c></row></sheetData>`;
  const editor = openSheets(workbookFiles([rows], { "xl/styles.xml": styles }));
  const format = { font: "Georgia", align: "center", fill: "#00ff00" };
  const files = readOfficeArchive(
    editor.save({
      newSheets: [{ id: "new-a", name: "Data" }],
      edits: [
        { sheet: "0", id: "C2", type: "number", value: "7" },
        { sheet: "0", id: "B2", type: "text", value: "_x0041_" },
        { sheet: "0", id: "A1", type: "formula", value: "=SUM(B2:C2)", format },
        { sheet: "new-a", id: "A1", type: "boolean", value: "1" },
      ],
    }),
  );
  // Row 1 goes in before row 2, and B2 before C2. The formula cell holds 0 until a program
  // calculates it. Text that looks like an escape has its first underscore escaped, so that it
  // reads back unchanged.
  expect(partText(files, "xl/worksheets/sheet1.xml")).toContain(
    `<row r="1"><c r="A1" t="n" s="2"><f>SUM(B2:C2)</f><v>0</v></c></row><row r="2">` +
      `<c r="B2" t="inlineStr"><is><t xml:space="preserve">_x005F_x0041_</t></is></c><c r="C2" t="n"><v>7</v></c></row>`,
  );
  // The new entries are appended: two fonts and one fill existed, so font 2 and fill 1 are new,
  // and the format becomes number 2, as `s="2"` on A1 shows.
  expect(partText(files, "xl/styles.xml")).toContain(
    `<xf fontId="2" applyFont="1" fillId="1" applyFill="1" applyAlignment="1"><alignment horizontal="center"/></xf>`,
  );
  expect(partText(files, "xl/workbook.xml")).toMatch(/fullCalcOnLoad="1" forceFullCalc="1"/);
  // Opening the result again proves that it is readable: A1, B2 and C2 in the first sheet, one
  // cell in the new one.
  const again = openUploaded("a.xlsx", writeOfficeArchive(files)).model as WorkbookCells;
  expect(again.sheets.map(({ name, cells }) => [name, cells.length])).toEqual([
    ["Sheet1", 3],
    ["Data", 1],
  ]);
});

test("a new font name also leaves the theme, and keeps the order of the font's properties", () => {
  const rows = `<sheetData><row r="1"><c r="A1" s="1"/></row></sheetData>`;
  const editor = openSheets(workbookFiles([rows], { "xl/styles.xml": styles }));
  const format = { font: "Georgia", italic: true, align: "left" };
  const saved = editor.save({ edits: [{ sheet: "0", id: "A1", formatOnly: true, format }] });
  const text = partText(readOfficeArchive(saved), "xl/styles.xml");
  // The `scheme` element is gone, since it would tie the font to the theme whatever its name. `i`
  // stands right after `b`, not at the end.
  expect(text).toContain(
    `<font><b val="true"/><i val="1"/><sz val="12"/><color rgb="FF1A2B3C"/><name val="Georgia"/></font></fonts>`,
  );
  // `alignment` has to come before the existing `protection`.
  expect(text).toContain(`<alignment horizontal="left"/><protection/></xf></cellXfs>`);
});

test("edits paragraphs with their look", () => {
  const run = (text: string) => `<w:r><w:rPr><w:b/></w:rPr><w:t>${text}</w:t></w:r>`;
  // The empty paragraph has no text element, so it is missing from the model but must survive in
  // the saved file. The section properties must stay last.
  const files = wordFiles(`<w:p>${run("one")}${run("two")}</w:p><w:p/><w:sectPr/>`);
  const editor = openWord(files);
  expect(editor.model).toMatchObject({
    paragraphs: [{ id: "0", text: "onetwo", format: { bold: true } }],
  });
  const format = { size: 10.5, font: "Arial", align: "justify" };
  const saved = editor.save({
    edits: [
      { id: "0", value: " 1", format },
      { id: "new-1", value: "2" },
    ],
  });
  // Word counts font sizes in half points, so 10.5 is written as 21. Both runs get the same
  // properties, also the one whose text becomes empty, and `b` stays because the edit does not
  // mention it.
  const properties = `<w:rPr><w:rFonts w:ascii="Arial" w:hAnsi="Arial"/><w:b/><w:sz w:val="21"/></w:rPr>`;
  expect(partText(readOfficeArchive(saved), "word/document.xml")).toContain(
    `<w:p><w:pPr><w:jc w:val="both"/></w:pPr><w:r>${properties}<w:t xml:space="preserve"> 1</w:t></w:r>` +
      `<w:r>${properties}<w:t xml:space="preserve"/></w:r></w:p><w:p/>` +
      `<w:p><w:r><w:t xml:space="preserve">2</w:t></w:r></w:p><w:sectPr/>`,
  );
});

/**
 * These helpers return functions, so that a refusal happens inside `expect` and not while the
 * table of cases is being built.
 */
const sheet = (content: string) => () => openSheets(workbookFiles([content]));
/**
 * The edit is spread over a target of cell A1 in the first sheet, so a case states only what is
 * wrong, or replaces the target itself.
 */
const save =
  (edit: object, content = "<sheetData/>") =>
  () =>
    openSheets(workbookFiles([content])).save({ edits: [{ sheet: "0", id: "A1", ...edit }] });
const formula = (value: string) => save({ type: "formula", value });

// Pairs part of the message with the call that must cause it. The byte 0xff is not valid UTF-8,
// while a zero byte is, yet still counts as binary. "1e999" looks like a number but overflows to
// infinity. The two size cases are one cell over the limit and 501,000 cells.
test.each<[string, () => unknown]>([
  ["This text file is not UTF-8.", () => openUploaded("a.txt", Uint8Array.of(0xff))],
  ["Binary content cannot be edited as text", () => openUploaded("a.csv", Uint8Array.of(0))],
  ["Editing supports UTF-8 text, DOCX and XLSX.", () => openUploaded("a.pdf", new Uint8Array())],
  ["Required Office part is missing", () => openSheets(wordFiles())],
  ["Tracked changes, fields", () => openWord(wordFiles("<w:ins/>"))],
  ["Invalid Office XML", () => openWord(wordFiles("<w:p>"))],
  ["Protected worksheets must be edited", sheet("<sheetProtection/>")],
  [
    "Worksheet exceeds 20,000 existing cells",
    sheet(`<sheetData><row>${"<c/>".repeat(20_001)}</row></sheetData>`),
  ],
  [
    "Worksheet exceeds 20,000 existing cells", // and more than any part may hold
    sheet(`<sheetData>${`<row>${"<c/>".repeat(1_000)}</row>`.repeat(501)}</sheetData>`),
  ],
  ["Invalid edit list", () => openWord(wordFiles()).save({})],
  ["Unknown paragraph", () => openWord(wordFiles()).save({ edits: [{ id: "01" }] })],
  ["Unknown worksheet", save({ sheet: "1" })],
  ["Invalid cell address", save({ id: "a1" })],
  ["Enter a valid number", save({ type: "number", value: "1e999" })],
  ["function: HYPERLINK", formula("=HYPERLINK(A1)")],
  ["External references and links", formula("=[1]Sheet1!A1")],
  [
    "Shared and array formulas",
    save({}, `<sheetData><row r="1"><c r="A1"><f t="shared"/></c></row></sheetData>`),
  ],
  ["This workbook has no style table", save({ formatOnly: true, format: {} })],
])("refuses: %s", (sentence, run) => {
  // Asking for a numeric status tells an intended refusal from an ordinary error thrown by
  // accident.
  expect(run).toThrow(
    expect.objectContaining({
      status: expect.any(Number) as number,
      message: expect.stringContaining(sentence) as string,
    }),
  );
});

test("only a workbook with a lock is protected", () => {
  // Only the first "Protection" is replaced, the one in the element `workbookProtection`, which
  // thereby gains the lock. The other workbook tests open the same element without it.
  const files = workbookFiles([]);
  const locked = partText(files, "xl/workbook.xml").replace(
    "Protection",
    `Protection lockStructure="1"`,
  );
  files.set("xl/workbook.xml", Buffer.from(locked));
  expect(() => openSheets(files)).toThrow("Protected or unsupported workbook");
});
