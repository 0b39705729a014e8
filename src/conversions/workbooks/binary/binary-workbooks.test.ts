/*
 * Writes small workbooks as XLS and XLSB, reads them back and compares what was read as lines of
 * text for cells, names and other facts. Later tests imitate the files of other programs: they
 * write a workbook, replace, move or insert single records in its bytes, and read the result.
 * These tests lean on the order in which the writers put their records, such as names before the
 * texts in XLS. Others check refusals, which have to name the cell or the name at fault.
 */
import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../../calculation/testing/small-workbook";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../workbook/model/workbook-name";
import { readSpreadsheetFormat, writeSpreadsheetFormat } from "../spreadsheet-formats";
import { workbookLines } from "../testing/workbook-lines";
import { nameRecord } from "../xls/xls-names";
import {
  withWorkbookStream,
  xlsRecord,
  xlsRecordIds,
  xlsRecords,
  xlsWorkbookStream,
  type XlsRecord,
} from "../xls/xls-records";
import { formulaRecord } from "../xlsb/xlsb-formula-parts";
import {
  uint32,
  xlsbRecord,
  xlsbRecordIds,
  xlsbRecords,
  type XlsbRecord,
} from "../xlsb/xlsb-records";

const formats = ["xls", "xlsb"] as const;

function read(file: Uint8Array, format: string) {
  const { model, reason } = readSpreadsheetFormat(file, format);
  return { lines: workbookLines(model as WorkbookModel), reason };
}

function written(
  sheets: Record<string, TypedCells>,
  format: string,
  rest?: Partial<WorkbookModel>,
) {
  return writeSpreadsheetFormat(smallWorkbook(sheets, rest), format);
}

/**
 * 32,766 characters, one below the limit of a cell. An XLS record holds at most 8,224 bytes, so
 * this text has to run over several of them. The two letters differ in width: the first fits in
 * one byte, the second doesn't.
 */
const longText = "ß€".repeat(16_383);

test.each(formats)("a workbook survives the way through %s", (format) => {
  // JavaScript lists the integer-like key 2024 before the others, which is why that sheet comes
  // first in the expected lines.
  const sheets = {
    Data: {
      ...{ A1: 1 / 3, A2: -0, A3: true, A4: { value: "#N/A", type: "error" as const } },
      ...{ A5: "007", A6: "", A7: longText, B1: "=(A1+1)*3", B2: '=IF(A3,"yes","no")' },
      ...{ B3: '=""', B4: "=A4", B5: "=1>2", B6: "=IFERROR(1/0,Rate)", B7: "=FALSE", B8: "=0" },
    },
    "My sheet": { A1: 5, A2: "='2024'!A1+Own", B2: "=Before" },
    2024: { A1: 7, B1: "=Own" },
  };
  // "Own" exists twice to test scope. On "My sheet" it is that sheet's A1, so A2 there gives 7 + 5
  // = 12; on 2024 it is the sum, 7. "Before" is relative: seen from A1 it wraps round to the last
  // cell, and from B2 it is Data!A1, hence 0.3333333333333333.
  const namedRanges: WorkbookName[] = [
    { name: "Rate", sheet: "Data", ref: "A1", comment: "per cent" },
    { name: "Own", sheet: "My sheet", ref: "A1", scope: "My sheet", hidden: true },
    { name: "Own", sheet: "2024", formula: "=SUM('2024'!$A$1:$A$2)" },
    { name: "Before", sheet: "Data", formula: "=Data!XFD1048576" }, // one up, one to the left
    { name: "Slot", sheet: "Data", formula: "=#NAME?", binaryDeleted: true },
  ];
  const file = written(sheets, format, { date1904: true, namedRanges });
  expect(read(file, format).lines).toEqual([
    "dates from 1904",
    ...["2024!A1 7", "2024!B1 7 =Own"],
    ...["Data!A1 0.3333333333333333", "Data!B1 4 =(A1+1)*3", "Data!A2 0"],
    ...['Data!B2 "yes" =IF(A3,"yes","no")', "Data!A3 TRUE", 'Data!B3 "" =""'],
    ...["Data!A4 #N/A", "Data!B4 #N/A =A4", 'Data!A5 "007"', "Data!B5 FALSE =1>2"],
    ...['Data!A6 ""', "Data!B6 0.3333333333333333 =IFERROR(1/0,Rate)", `Data!A7 "${longText}"`],
    ...["Data!B7 FALSE =FALSE", "Data!B8 0 =0"],
    ...["My sheet!A1 5", "My sheet!A2 12 ='2024'!A1+Own"],
    "My sheet!B2 0.3333333333333333 =Before",
    ...["Rate =Data!A1 (per cent)", "My sheet!Own =My sheet!A1 hidden"],
    ...["Own =SUM('2024'!$A$1:$A$2)", "Before =Data!XFD1048576", "Slot =#NAME?"],
  ]);
});

test.each(formats)(
  "formulas are read from the records where %s names depend on the sheet",
  (format) => {
    // The expected formulas come back with brackets around each operation and with numbers such as
    // 1e+21, so they were put together anew and are not the typed text. Spelling may change here,
    // meaning may not.
    const formulas = [
      ...[
        "=IF(A9>0,1,2)",
        '=CHOOSE(2,"a","b""c")',
        "=-A9%",
        "=(A9+1)*2",
        "=GCD(4,6)",
        "=XLOOKUP(1,A9:A10,B9:B10)",
      ],
      ...["='My sheet'!Own", "=SUM($A9:B$10,,0.1,1E+21,-1.5E-7)", "=Here"],
    ];
    const typed = Object.fromEntries(formulas.map((formula, row) => [`A${row + 1}`, formula]));
    // "Here" has no sheet before its exclamation mark, so it means C1 of whichever sheet uses it.
    const namedRanges = [
      { name: "Here", sheet: "Data", formula: "=!$C$1*2" },
      { name: "Own", sheet: "My sheet", ref: "A1", scope: "My sheet" },
    ];
    const file = written({ Data: typed, "My sheet": { A1: 5 } }, format, { namedRanges });
    // Cuts each line up to its first " =", which leaves the formula. A line without one, such as
    // "My sheet!A1 5", stays whole.
    expect(read(file, format).lines.map((line) => line.replace(/^.*? =/, "="))).toEqual([
      ...["=IF((A9>0),1,2)", '=CHOOSE(2,"a","b""c")', "=-((A9)%)", "=((A9+1)*2)", "=GCD(4,6)"],
      ...["=XLOOKUP(1,A9:A10,B9:B10)", "='My sheet'!Own", "=SUM($A9:B$10,,0.1,1e+21,-1.5e-7)"],
      ...["=Here", "My sheet!A1 5", "=(!$C$1*2)", "=My sheet!A1"],
    ]);
  },
);

// --- What other programs write --------------------------------------------------------

function changedXlsb(
  file: Uint8Array,
  part: string,
  change: (record: XlsbRecord) => Uint8Array[] | undefined,
): Uint8Array {
  const parts = validateOfficeArchive(file);
  const records = [...xlsbRecords(parts.get(part)!)];
  // A change that returns undefined keeps the record byte for byte, an empty list removes it, and
  // a longer list puts records in its place.
  parts.set(part, Buffer.concat(records.flatMap((record) => change(record) ?? [record.raw])));
  return writeOfficeArchive(parts);
}

/** Changes records before the first worksheet. */
function changedXls(
  file: Uint8Array,
  change: (record: XlsRecord) => Uint8Array | undefined,
): Uint8Array {
  const stream = xlsWorkbookStream(file);
  // Here an empty buffer removes a record, since undefined alone keeps it.
  const records = [...xlsRecords(stream.bytes)].map((record) => change(record) ?? record.raw);
  const changed = Buffer.concat(records);
  // The worksheet records hold the place in the stream where each sheet starts. What changes
  // before the first sheet moves all of them by the same distance, so the growth is added to each;
  // without that, the reader would look for the sheets at their old places. The 4 skips the
  // record's own header.
  const growth = changed.length - stream.bytes.length;
  for (const { id, start, payload } of xlsRecords(changed))
    if (id === xlsRecordIds.worksheet)
      changed.writeUInt32LE(payload.readUInt32LE(0) + growth, start + 4);
  return withWorkbookStream(stream, changed);
}

// The patterns are anchored, so the place has to open the sentence. In the first case a cell's
// formula is refused, in the second a name that uses an unknown one.
test.each(formats)("a refused %s copy names the cell or the name that it is about", (format) => {
  const sheet = { Data: { A1: 1, B5: "=COUNT(A:A)" } };
  expect(() => written(sheet, format)).toThrow(/^Data!B5: /);
  const namedRanges = [{ name: "Rate", sheet: "Data", formula: "=Missing+1" }];
  expect(() => written({ Data: { A1: 1 } }, format, { namedRanges })).toThrow(/^The name "Rate": /);
});

test("formulas that were filled down in XLSB are seen from their own cells", () => {
  const { row, numberResult, sharedFormula } = xlsbRecordIds;
  // Both formulas sit in column K, and the test replaces them with references to one shared
  // formula. K2 is written with a plus, so reading SUM there proves that the formula came from the
  // shared record.
  const file = written(
    { Data: { F1: 1, G1: 2, K1: "=SUM(F1:G1)", F2: 3, G2: 4, K2: "=F2+G2" } },
    "xlsb",
  );
  // K1 holds the formula, and each cell says so: the range from 5 to 4 columns to the left.
  const inK1 = Buffer.concat([uint32(5), Buffer.of(0x01, 0, 0, 0, 0), uint32(4), uint32(10)]);
  // The 10 in the line above is the column of K, counted from zero.
  const range = Buffer.from("2d0000000000000000fbfffcff42010400", "hex");
  const shared = [Buffer.alloc(16), uint32(range.length), range, uint32(0)];
  // Counts the row records, so the first row is 0. The shared formula has to follow the cell that
  // holds it, so it is added after K1 alone.
  let line = -1;
  const changed = changedXlsb(file, "xl/worksheets/sheet1.bin", ({ id, payload }) => {
    if (id === row) line += 1;
    if (id !== numberResult) return undefined;
    // The number starts after eight bytes of cell header. Those bytes are passed on unchanged, so
    // the new record stands for the same cell with the same result.
    const value = payload.readDoubleLE(8);
    const cell = formulaRecord(payload.subarray(0, 8), { type: "number", value }, inK1);
    return line === 0 ? [cell, xlsbRecord(sharedFormula, Buffer.concat(shared))] : [cell];
  });
  // Counted from K2, five to four columns to the left is F2:G2, and 3 + 4 = 7.
  expect(read(changed, "xlsb").lines.filter((text) => text.includes("K"))).toEqual([
    "Data!K1 3 =SUM(F1:G1)",
    "Data!K2 7 =SUM(F2:G2)",
  ]);
});

test("a formula that the library can't read doesn't take its worksheet away", () => {
  // A3 keeps the value that was stored with it and loses its formula. A2 next to it and the second
  // sheet show that the damage stays with that cell.
  const file = written({ Data: { A1: 5, A2: "=A1*2", A3: "=SUM(1:A1)" }, More: { A1: 7 } }, "xlsb");
  const { lines, reason } = read(file, "xlsb");
  expect(lines).toEqual(["Data!A1 5", "Data!A2 10 =A1*2", "Data!A3 #VALUE!", "More!A1 7"]);
  expect(reason).toContain(" 1 unsupported formulas were imported as values.");
});

test("a workbook that reads others is refused, though their names are not beside the cells", () => {
  const sheets = { Data: { A1: "=Prices!A1" }, Prices: { A1: 5 } };
  const otherBook = Buffer.from("0200050000" + "422e786c73" + "01000041" + "01000042", "hex");
  // The record that stands for the workbook itself is replaced by one for another workbook, so
  // "Prices!A1" points outside although the bytes of the cell haven't changed.
  const files = {
    xls: changedXls(written(sheets, "xls"), ({ id }) =>
      id === xlsRecordIds.book ? xlsRecord(id, otherBook) : undefined,
    ),
    xlsb: changedXlsb(written(sheets, "xlsb"), "xl/workbook.bin", ({ id, payload }) =>
      id === xlsbRecordIds.thisBook ? [xlsbRecord(xlsbRecordIds.otherBook, payload)] : undefined,
    ),
  };
  for (const format of formats)
    expect(() => readSpreadsheetFormat(files[format], format)).toThrow(
      "Data!A1: External references and links are not allowed in formulas. The source file is unchanged.",
    );
});

test("XLS files of other programs keep their names", () => {
  const namedRanges = [
    { name: "Rate", sheet: "Data", ref: "A1", comment: "per cent" },
    { name: "Other", sheet: "Data", ref: "A2" },
  ];
  const file = written({ Data: { A1: 1, B1: "=IFNA(Rate,0)" } }, "xls", { namedRanges });
  // The writer's comments are taken out as they pass and put back together in front of the texts.
  // Nothing is lost or added, so the sheets stay where they were.
  const comments: Uint8Array[] = [];
  const changed = changedXls(file, ({ id, payload, raw }) => {
    if (id === xlsRecordIds.nameComment) {
      comments.push(raw); // they follow all names
      return Buffer.alloc(0);
    }
    if (id === xlsRecordIds.texts) return Buffer.concat([...comments, raw]);
    // Records start with four bytes of header, so bytes 4 and 5 of the raw record are the flags
    // compared here. The replacement has the same length.
    const isPlaceholder = id === xlsRecordIds.name && payload.readUInt16LE(0) === 0xb;
    // The kind of function is told in the name.
    return isPlaceholder
      ? Buffer.concat([raw.subarray(0, 4), Buffer.of(0x8b, 3), raw.subarray(6)])
      : undefined;
  });
  // The placeholder must not show up as a name of the workbook, and IFNA must still be recognized.
  expect(read(changed, "xls").lines).toEqual([
    ...["Data!A1 1", "Data!B1 1 =IFNA(Rate,0)"],
    ...["Rate =Data!A1 (per cent)", "Other =Data!A2"],
  ]);
});

test("a name that programs keep for themselves may mean anything, another one is named", () => {
  // The same unreadable formula is filed under two names. Under the reserved one it is passed
  // over, under "Days" it ends the reading with an error that gives the name.
  const unreadable = Buffer.of(2, 0, 0x7f, 0x7f);
  const file = written({ Data: { A1: 1 } }, "xls");
  const withName = (name: string) =>
    changedXls(file, ({ id, raw }) =>
      id === xlsRecordIds.texts ? Buffer.concat([nameRecord(name, unreadable), raw]) : undefined,
    );
  expect(read(withName("_xlnm.Print_Titles"), "xls").lines).toEqual(["Data!A1 1"]);
  expect(() => read(withName("Days"), "xls")).toThrow('The name "Days": Unsupported');
});

test("repeated headings are no name in XLSB files, which mark them by a flag alone", () => {
  const namedRanges = [{ name: "Print_Titles", sheet: "Data", formula: "=Data!$A$1*2" }];
  // The same file is read twice. Unmarked, it gives a line for the cell and one for the name; with
  // the flag set in the first four bytes of the record, the name is gone.
  const file = written({ Data: { A1: 1 } }, "xlsb", { namedRanges });
  const marked = changedXlsb(file, "xl/workbook.bin", ({ id, payload }) =>
    id === xlsbRecordIds.name
      ? [xlsbRecord(id, Buffer.concat([uint32(0x20), payload.subarray(4)]))]
      : undefined,
  );
  expect(read(file, "xlsb").lines).toHaveLength(2);
  expect(read(marked, "xlsb").lines).toEqual(["Data!A1 1"]);
});

test("a template is the workbook with a mark", () => {
  const sheets = { Data: { A1: 5, B1: "=A1*2" }, More: { A1: "text" } };
  const { lines, reason } = read(written(sheets, "xlt"), "xlt");
  expect(lines).toEqual(read(written(sheets, "xls"), "xls").lines);
  expect(reason).toMatch(/^Converted Excel 97–2003 template\./);
  // The mark has to be the second record of the stream, right after the one that starts it.
  const ids = [...xlsRecords(xlsWorkbookStream(written(sheets, "xlt")).bytes)].map(({ id }) => id);
  expect(ids[1]).toBe(xlsRecordIds.template);
});

test("all merged cells of a long XLS worksheet are written", () => {
  const model = smallWorkbook({ Data: { A1: 1 } });
  // A merged range takes eight bytes, so 1,500 need 12,000, more than one XLS record can hold. The
  // writer has to spread them over several, and the count shows that none got lost.
  model.sheets[0]!.merges = Array.from({ length: 1_500 }, (_, row) => `A${row + 1}:B${row + 1}`);
  const { lines } = read(writeSpreadsheetFormat(model, "xls"), "xls");
  expect(lines.filter((line) => line.endsWith("merged"))).toHaveLength(1_500);
});

test("a chart between XLS worksheets leaves their formulas where they are", () => {
  const sheets = { Data: { A1: 1 }, Chart: {}, More: { A1: "=Data!A1+1", B1: "=Here" } };
  const namedRanges = [{ name: "Here", sheet: "Data", formula: "=!$A$1" }];
  let streams = 0;
  const file = changedXls(written(sheets, "xls", { namedRanges }), ({ id, raw }) => {
    // The workbook's own part has the first start record and Data the second, so the third belongs
    // to the sheet "Chart". The counter moves at start records alone, because the comparison
    // before it fails for others.
    if (id !== xlsRecordIds.start || ++streams !== 3) return undefined;
    const chart = Buffer.from(raw);
    // Byte 6 is the third byte after the header, where a start record tells its kind. The length
    // stays the same, so no sheet moves, although this record lies beyond the first one.
    chart[6] = 0x20;
    return chart;
  });
  // If the chart were left out of the count of sheets, the formulas of "More" would land on the
  // wrong sheet. "Here" gives 2 in B1 because it means A1 of "More", not of Data.
  expect(read(file, "xls").lines).toEqual([
    ...["Data!A1 1", "Chart is empty", "More!A1 2 =(Data!A1+1)", "More!B1 2 =Here"],
    "Here =!$A$1",
  ]);
});
