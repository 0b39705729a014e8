// Makes an XLT template of an XLS file that we wrote: one more record, which moves the
// worksheets. Nothing else in such a file counts bytes.

import {
  currentVersion,
  startsStream,
  streamTypes,
  withWorkbookStream,
  xlsRecord,
  xlsRecordIds as ids,
  xlsRecords,
  xlsWorkbookStream,
  type XlsRecord,
} from "./xls-records";

const largestFile = 10 * 1024 * 1024;
const mostSheets = 50;
const templateRecord = xlsRecord(ids.template, Buffer.alloc(0));

const unsupported: ReadonlySet<number> = new Set([
  ids.template,
  ids.textIndex,
  ids.password,
  ids.macros,
  ids.recalculation,
  ids.macroState,
]);

export function writeXlsTemplate(bytes: Uint8Array): Uint8Array {
  if (!(bytes instanceof Uint8Array) || bytes.length > largestFile)
    throw new Error("Use a generated XLS workbook up to 10 MiB.");
  const stream = xlsWorkbookStream(bytes);
  const records = [...xlsRecords(stream.bytes)];
  const globals = checkedGlobals(records);
  const { end } = globals[0]!;
  const changed = Buffer.concat([
    stream.bytes.subarray(0, end),
    templateRecord,
    stream.bytes.subarray(end),
  ]);
  moveWorksheets(globals, records, changed);
  verify(changed);
  const template = withWorkbookStream(stream, changed);
  if (template.length > largestFile) throw new Error("Converted XLT output exceeds 10 MiB.");
  return template;
}

function checkedGlobals(records: readonly XlsRecord[]): XlsRecord[] {
  const last = records.findIndex(({ id }) => id === ids.endOfStream);
  const isCurrent =
    last > 0 &&
    startsStream(records[0]!, streamTypes.globals) &&
    records[0]!.payload.readUInt16LE(0) === currentVersion;
  if (!isCurrent) throw new Error("XLT export requires generated BIFF8 workbook globals.");
  const globals = records.slice(0, last + 1);
  if (globals.some(({ id }) => unsupported.has(id)))
    throw new Error(
      "XLT export encountered unsupported template, index, encrypted or active workbook records. Keep the original file.",
    );
  return globals;
}

function moveWorksheets(
  globals: readonly XlsRecord[],
  records: readonly XlsRecord[],
  changed: Buffer,
) {
  const worksheets = globals.filter(({ id }) => id === ids.worksheet);
  if (worksheets.length < 1 || worksheets.length > mostSheets)
    throw new Error("XLT export requires 1–50 generated worksheets.");
  const starts = new Map(records.map((record) => [record.start, record]));
  let earliest = globals.at(-1)!.end;
  for (const { payload, start } of worksheets) {
    if (payload.length < 8) throw new Error("Invalid generated XLT worksheet entry.");
    const offset = payload.readUInt32LE(0);
    const first = starts.get(offset);
    if (offset < earliest || !first || !startsStream(first, streamTypes.worksheet))
      throw new Error("Invalid generated XLT worksheet offset.");
    earliest = offset + 1;
    changed.writeUInt32LE(offset + templateRecord.length, start + templateRecord.length + 4);
  }
}

function verify(stream: Buffer) {
  let templates = 0;
  let isFound = true;
  for (const { id, payload } of xlsRecords(stream)) {
    if (id === ids.template) templates++;
    if (id === ids.worksheet)
      isFound &&= stream.readUInt16LE(payload.readUInt32LE(0)) === ids.start;
  }
  if (templates !== 1 || !isFound) throw new Error("XLT worksheet offsets could not be verified.");
}
