// Files that claim or contain as much as 10 MiB can, to find out what they cost.

import { writeGrid } from "../../../src/conversions/workbooks/grid-library/spreadsheet-library";
import { writeSpreadsheetFormat } from "../../../src/conversions/workbooks/spreadsheet-formats";
import {
  withWorkbookStream,
  xlsRecord,
  xlsRecordIds,
  xlsRecords,
  xlsWorkbookStream,
} from "../../../src/conversions/workbooks/xls/xls-records";
import {
  xlsbRecord,
  xlsbRecordIds,
  xlsbRecords,
} from "../../../src/conversions/workbooks/xlsb/xlsb-records";
import { validateOfficeArchive } from "../../../src/core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../src/core/office/zip/write-archive";
import type { WorkbookModel } from "../../../src/workbook/model/workbook-model";
import { amount } from "../../lib/trial";

const sheet = { name: "A", merges: [], columnWidths: new Map<number, number>() };
const cells = new Map([["A1", { type: "number" as const, value: 1 }]]);
const oneCellModel: WorkbookModel = {
  kind: "workbook",
  sheets: [{ name: "Data", cells: { A1: { value: 1 } } }],
};
const oneCell = { sheets: [{ ...sheet, cells }], date1904: false, names: [] };

type WorstFile = { name: string; extension: string; file: () => Uint8Array };

const size = amount(10 * 1024 * 1024, 1024);

/** As many times as there is room between the start and the end. */
function filled(repeated: string, start = "", end = ""): () => Uint8Array {
  const times = Math.floor((size - start.length - end.length) / repeated.length);
  return () =>
    Buffer.concat([Buffer.from(start), Buffer.from(repeated.repeat(times)), Buffer.from(end)]);
}

const xlsbNumber = xlsbRecord(xlsbRecordIds.shortNumber, Buffer.alloc(12));
const xlsNumber = xlsRecord(xlsRecordIds.number, Buffer.alloc(14));

export const worstFiles: WorstFile[] = [
  { name: "CSV of commas", extension: "csv", file: filled(",") },
  { name: "CSV of quotation marks", extension: "csv", file: filled('""', '"', '"') },
  { name: "web page of cells", extension: "html", file: filled("<td>", "<table><tr>") },
  { name: "web page of tables", extension: "html", file: filled("<table>") },
  {
    name: "web page of spans",
    extension: "html",
    file: filled("<td rowspan=9999 colspan=1000>", "<table><tr>"),
  },
  { name: "web page of text in a table", extension: "html", file: filled("a b ", "<table>") },
  {
    name: "single-file page of line ends",
    extension: "mhtml",
    file: filled("\n", "Content-Type: text/html\n\n"),
  },
  { name: "formatted text in one line", extension: "prn", file: filled("a ") },
  { name: "formatted text in short lines", extension: "prn", file: filled("a\n") },
  { name: "formatted text of tabs", extension: "prn", file: filled("\t") },
  { name: "SYLK of cells", extension: "slk", file: filled("C;K1\n", "ID;P\n", "E\n") },
  { name: "SYLK of semicolons", extension: "slk", file: filled("; ", "ID;P\nC", "\nE\n") },
  { name: "SYLK of columns", extension: "slk", file: filled("F;W1 16384 9\n", "ID;P\n", "E\n") },
  {
    name: "DIF of pairs",
    extension: "dif",
    file: filled('1,0\n""\n', "TABLE\n0,1\nDATA\n0,0\n\n-1,0\nBOT\n", "-1,0\nEOD\n"),
  },
  {
    name: "DIF of an endless text",
    extension: "dif",
    file: filled('"\n', 'TABLE\n0,1\nDATA\n0,0\n\n-1,0\nBOT\n1,0\n"'),
  },
  { name: "dBASE of empty records", extension: "dbf", file: dbaseRecords },
  {
    name: "Excel 2003 XML of cells",
    extension: "xml",
    file: excelXml('<Cell><Data ss:Type="Number">1</Data></Cell>'),
  },
  {
    name: "Excel 2003 XML of merged cells",
    extension: "xml",
    file: excelXml(
      '<Cell ss:MergeDown="999999999" ss:MergeAcross="9999"><Data ss:Type="Number">1</Data></Cell>',
    ),
  },
  { name: "OpenDocument of a repeated cell", extension: "ods", file: openDocumentRepeats },
  { name: "OpenDocument of cells", extension: "ods", file: openDocumentOf(textCell("a")) },
  {
    name: "OpenDocument of long texts",
    extension: "ods",
    file: openDocumentOf(textCell("\u20ac ".repeat(500))),
  },
  { name: "XLSB of a column without end", extension: "xlsb", file: xlsbColumn },
  {
    name: "XLSB of empty records",
    extension: "xlsb",
    file: xlsbCells(Buffer.of(0x3b, 0), 2 ** 21),
  },
  { name: "XLSB of cells", extension: "xlsb", file: xlsbCells(xlsbNumber, 400_000) },
  { name: "XLSB of a long formula, filled down", extension: "xlsb", file: xlsbFilledDown },
  { name: "XLS of empty records", extension: "xls", file: xlsCells(Buffer.alloc(4)) },
  { name: "XLS of cells", extension: "xls", file: xlsCells(xlsNumber) },
  { name: "XLS of long formulas", extension: "xls", file: xlsCells(xlsFormula()) },
];

function excelXml(cell: string): () => Uint8Array {
  const start =
    '<?xml version="1.0"?><Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" ' +
    'xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="A"><Table><Row>';
  return filled(cell, start, "</Row></Table></Worksheet></Workbook>");
}

function openDocumentRepeats(): Uint8Array {
  return changed("ods", "content.xml", (part) =>
    Buffer.from(
      part
        .toString()
        .replace("<table:table-row>", '<table:table-row table:number-rows-repeated="1048576">')
        .replace("<table:table-cell ", '<table:table-cell table:number-columns-repeated="16384" '),
    ),
  );
}

function textCell(text: string): string {
  return `<table:table-cell office:value-type="string"><text:p>${text}</text:p></table:table-cell>`;
}

/** As many rows of five cells as a package may unpack to. */
function openDocumentOf(cell: string): () => Uint8Array {
  const row = `<table:table-row>${cell.repeat(5)}</table:table-row>`;
  const times = Math.floor((31 * 1024 * 1024) / Buffer.byteLength(row));
  return () =>
    changed("ods", "content.xml", (part) =>
      Buffer.from(part.toString().replace("<table:table-row>", row.repeat(times) + "$&")),
    );
}

/** Behind the header of the first row. */
function xlsbCells(record: Buffer, times: number): () => Uint8Array {
  return () => withXlsbCells(Buffer.alloc(record.length * times, record));
}

function withXlsbCells(cells: Uint8Array): Uint8Array {
  return changed("xlsb", "xl/worksheets/sheet1.bin", (part) =>
    Buffer.concat(
      [...xlsbRecords(part)].flatMap(({ id, raw }) =>
        id === xlsbRecordIds.row ? [raw, cells] : raw,
      ),
    ),
  );
}

/** One formula of 16,000 signs, in 16,000 cells. */
function xlsbFilledDown(): Uint8Array {
  const long = 16_000;
  const number = (value: number) => {
    const bytes = Buffer.alloc(4);
    bytes.writeUInt32LE(value);
    return bytes;
  };
  const cell = (col: number) =>
    xlsbRecord(
      xlsbRecordIds.numberResult,
      Buffer.concat([
        ...[number(col), Buffer.alloc(14), number(5), Buffer.of(1, 0, 0, 0, 0)],
        ...[number(4), number(0)], // the formula of A1
      ]),
    );
  const tokens = Buffer.alloc(long, 0x13);
  tokens.set([0x1e, 1, 0]);
  const formula = Buffer.concat([Buffer.alloc(16), number(long), tokens, number(0)]);
  const cells = Array.from({ length: long }, (_, col) => cell(col));
  cells.splice(1, 0, xlsbRecord(xlsbRecordIds.sharedFormula, formula));
  return withXlsbCells(Buffer.concat(cells));
}

function xlsFormula(): Buffer {
  const formula = Buffer.alloc(8_200, 0x13);
  formula.fill(0, 0, 22);
  formula.writeUInt16LE(formula.length - 22, 20);
  formula.set([0x1e, 1, 0], 22);
  return xlsRecord(xlsRecordIds.formula, formula);
}

/** Behind the first record of the worksheet, as many as there is room for. */
function xlsCells(record: Buffer): () => Uint8Array {
  return () => {
    const stream = xlsWorkbookStream(writeGrid(oneCell, "xls"));
    const records = [...xlsRecords(stream.bytes)];
    const start = records.findLast(({ id }) => id === xlsRecordIds.start)!.end;
    const times = Math.floor((0.98 * size) / record.length);
    return withWorkbookStream(
      stream,
      Buffer.concat([
        stream.bytes.subarray(0, start),
        Buffer.alloc(record.length * times, record),
        stream.bytes.subarray(start),
      ]),
    );
  };
}

function xlsbColumn(): Uint8Array {
  const column = Buffer.alloc(20);
  column.set([0x3c, 18]);
  column.writeUInt32LE(0xffffffff, 6); // the last column
  const cells = Buffer.of(0x91, 0x01, 0); // the record before them
  return changed("xlsb", "xl/worksheets/sheet1.bin", (part) => {
    const at = part.indexOf(cells);
    return Buffer.concat([part.subarray(0, at), column, part.subarray(at)]);
  });
}

/** A workbook of one cell, with a part that claims more. */
function changed(
  format: "ods" | "xlsb",
  part: string,
  change: (part: Buffer) => Buffer,
): Uint8Array {
  const files = validateOfficeArchive(writeSpreadsheetFormat(oneCellModel, format));
  files.set(part, change(Buffer.from(files.get(part)!)));
  return writeOfficeArchive(files);
}

function dbaseRecords(): Uint8Array {
  const file = Buffer.alloc(size, " ");
  file.fill(0, 0, 65);
  file.writeUInt8(3, 0);
  file.writeUInt32LE(Math.floor((size - 65) / 2), 4);
  file.writeUInt16LE(65, 8);
  file.writeUInt16LE(2, 10);
  file.write("A", 32);
  file.write("C", 43);
  file.writeUInt8(1, 48);
  file.writeUInt8(0x0d, 64);
  return file;
}
