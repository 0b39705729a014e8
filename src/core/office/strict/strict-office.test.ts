/*
 * Runs whole packages through the Strict conversion and back. Helpers build ordinary parts, which
 * are zipped, converted and read again, so that the assertions see the text of single parts. The
 * document tests cover the round trip, the stored model and lengths with units. The workbook tests
 * turn an ordinary workbook into a Strict one by its namespaces and then follow dates into cells
 * and styles. The last table collects the refusals.
 */
import { expect, test } from "vitest";
import type { OfficeFiles } from "../office-files";
import { ownPackage, wordFiles, workbookFiles } from "../testing/own-package";
import { partText } from "../testing/package-of";
import { readOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { createStrictOffice, normalizeStrictOffice, zezavavState } from "./strict-office";

/**
 * Each piece has a name or value that differs in Strict files: an attribute, an attribute value,
 * an element and a percentage. The border "left" is an element here, while the alignment "left" is
 * a value.
 */
const body =
  `<w:p><w:pPr><w:ind w:leftChars="1" w:right="2"/><w:jc w:val="left"/></w:pPr></w:p>` +
  `<w:tbl><w:tblPr><w:tblBorders><w:left/></w:tblBorders></w:tblPr>` +
  `<w:tr><w:tc><w:tcPr><w:textDirection w:val="tbRl"/></w:tcPr></w:tc></w:tr></w:tbl>` +
  `<a:lumMod xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" val="12500"/>`;

const strictBody =
  `<w:p><w:pPr><w:ind w:startChars="1" w:end="2"/><w:jc w:val="start"/></w:pPr></w:p>` +
  `<w:tbl><w:tblPr><w:tblBorders><w:start/></w:tblBorders></w:tblPr>` +
  `<w:tr><w:tc><w:tcPr><w:textDirection w:val="tb"/></w:tcPr></w:tc></w:tr></w:tbl>` +
  `<a:lumMod xmlns:a="http://purl.oclc.org/ooxml/drawingml/main" val="12.5%"/>`;

/**
 * Has a Strict namespace although it sits in an ordinary package. It would change on the way back
 * if parts under "customXml" were translated.
 */
const other = `<x xmlns="http://purl.oclc.org/ooxml/drawingml/main"/>`;

test("a Strict copy of an own document comes back exactly", () => {
  const files = wordFiles(body, { "customXml/item1.xml": other });
  const own = ownPackage(files, "document");
  // A package that is not Strict and has the usual part names is handed back with the bytes it
  // came with.
  expect(normalizeStrictOffice(own, "document")).toMatchObject({ bytes: own, strict: false });

  const strict = createStrictOffice(own, "document");
  const strictFiles = readOfficeArchive(strict);
  expect(partText(strictFiles, "word/document.xml")).toBe(
    `<w:document xmlns:w="http://purl.oclc.org/ooxml/wordprocessingml/main" w:conformance="strict">` +
      `<w:body>${strictBody}</w:body></w:document>`,
  );
  expect(partText(strictFiles, "_rels/.rels")).toContain(
    `"http://purl.oclc.org/ooxml/officeDocument/relationships/officeDocument"`,
  );
  expect(partText(strictFiles, "customXml/item1.xml")).toBe(other);

  const opened = normalizeStrictOffice(strict, "document");
  const back = readOfficeArchive(opened.bytes);
  expect(opened.strict).toBe(true);
  for (const [name, part] of files) expect(partText(back, name)).toBe(Buffer.from(part).toString());
  // The translation changes the other parts, so the model is found here only because its digest
  // was renewed after each conversion.
  expect(zezavavState(back, "document")?.value.model).toEqual({ kind: "document" });

  // This change is made outside the converter, so the digest no longer fits. The file still opens,
  // but its state is not renewed and the model stays unfound.
  strictFiles.set("word/styles.xml", Buffer.from("<a/>"));
  const edited = normalizeStrictOffice(writeOfficeArchive(strictFiles), "document");
  expect(zezavavState(readOfficeArchive(edited.bytes), "document")).toBeUndefined();
});

test("lengths with a unit become the numbers that they stand for", () => {
  // Twentieths of a point: -0.5pt is -10, 1.27cm is 36pt and so 720, 8.5in is 612pt and so 12240.
  // Font size counts half points, so 10.5pt is 21. The style name "12pt", the "50%" and the bare
  // 15840 have to stay.
  const body =
    `<w:rPr><w:rStyle w:val="12pt"/><w:spacing w:val="-0.5pt"/><w:sz w:val="10.5pt"/></w:rPr>` +
    `<w:ind w:start="1.27cm" w:hanging="18pt"/><w:tcW w:w="50%"/><w:pgSz w:w="8.5in" w:h="15840"/>`;
  const files = wordFiles();
  const strict = `<w:document xmlns:w="http://purl.oclc.org/ooxml/wordprocessingml/main">${body}</w:document>`;
  files.set("word/document.xml", Buffer.from(strict));
  const { bytes } = normalizeStrictOffice(writeOfficeArchive(files), "document");
  expect(partText(readOfficeArchive(bytes), "word/document.xml")).toContain(
    `<w:rPr><w:rStyle w:val="12pt"/><w:spacing w:val="-10"/><w:sz w:val="21"/></w:rPr>` +
      `<w:ind w:left="720" w:hanging="360"/><w:tcW w:w="50%"/><w:pgSz w:w="12240" w:h="15840"/>`,
  );
});

test("a long text opens, however many marks it has", () => {
  // Two marks in each of 60,000 runs make 120,000 in one paragraph.
  const run = `<w:r><w:rPr><w:b w:val="1"/><w:i w:val="1"/></w:rPr></w:r>`;
  const own = ownPackage(wordFiles(`<w:p>${run.repeat(60_000)}</w:p>`), "document");
  expect(normalizeStrictOffice(own, "document").strict).toBe(false);
});

/**
 * Style 0 has no number format and needs a copy for dates. Style 1 has one and is kept.
 */
const styles = `<styleSheet xmlns="http://purl.oclc.org/ooxml/spreadsheetml/main"><cellXfs count="2"><xf/><xf numFmtId="15"/></cellXfs></styleSheet>`;

/**
 * The styles given by default are Strict already, so only the workbook and its sheet are
 * rewritten.
 */
function strictWorkbook(
  cells: string,
  parts: Record<string, string> = { "xl/styles.xml": styles },
) {
  const files = workbookFiles([`<sheetData><row r="1">${cells}</row></sheetData>`], parts);
  for (const name of ["xl/workbook.xml", "xl/worksheets/sheet1.xml"]) {
    // Strict names have another host and no year: "spreadsheetml/2006/main" ends up as
    // "spreadsheetml/main".
    const text = partText(files, name)
      .replaceAll("http://schemas.openxmlformats.org/", "http://purl.oclc.org/ooxml/")
      .replaceAll("/2006/", "/");
    files.set(name, Buffer.from(text));
  }
  return files;
}

const open = (files: OfficeFiles) =>
  readOfficeArchive(normalizeStrictOffice(writeOfficeArchive(files), "workbook").bytes);

// A1 and C1 share new style 2, since a cell without "s" has style 0. B1 has a time and gets style
// 3, and noon adds .5 to its serial. D1 keeps style 1.
test("dates that are texts become numbers, with one date style for each style they had", () => {
  const files = open(
    strictWorkbook(
      `<c r="A1" t="d"><v>2024-01-01</v></c><c r="B1" t="d"><v>2024-01-01T12:00</v></c>` +
        `<c r="C1" s="0" t="d"><v>1900-01-01</v></c><c r="D1" s="1" t="d"><v>1900-01-01</v></c>`,
    ),
  );
  expect(partText(files, "xl/worksheets/sheet1.xml")).toContain(
    `<c r="A1" t="n" s="2"><v>45292</v></c><c r="B1" t="n" s="3"><v>45292.5</v></c>` +
      `<c r="C1" s="2" t="n"><v>1</v></c><c r="D1" s="1" t="n"><v>1</v></c>`,
  );
  expect(partText(files, "xl/styles.xml")).toContain(
    `<cellXfs count="4"><xf/><xf numFmtId="15"/><xf numFmtId="14" applyNumberFormat="1"/><xf numFmtId="22" applyNumberFormat="1"/></cellXfs>`,
  );
});

const date = `<c r="A1" t="d"><v>2024-01-01</v></c>`;

// In the second case the table has only styles 0 and 1, so "2" points past its end. The empty
// array is enough for the unknown kind, because the kind is checked before the bytes are read. The
// last two packages lack a state or are marked to be preserved, and neither may be exported.
test.each<[string, () => unknown]>([
  ["has no supported style table", () => open(strictWorkbook(date, {}))],
  ["Invalid Strict date style.", () => open(strictWorkbook(date.replace("<c", `<c s="2"`)))],
  [
    "Required Office main part",
    () => normalizeStrictOffice(ownPackage(wordFiles(), "document"), "workbook"),
  ],
  [
    "Unsupported Strict Office kind.",
    () => normalizeStrictOffice(new Uint8Array(), "text" as never),
  ],
  [
    "freshly generated Tamwick copy",
    () => createStrictOffice(writeOfficeArchive(wordFiles()), "document"),
  ],
  [
    "freshly generated Tamwick copy",
    () =>
      createStrictOffice(
        ownPackage(wordFiles(), "document", { preserveArchive: true }),
        "document",
      ),
  ],
])("refuses: %s", (sentence, run) => {
  expect(run).toThrow(sentence);
});
