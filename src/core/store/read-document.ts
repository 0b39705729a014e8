// Which reader a file gets, and what becomes of it: the extension decides, and the
// first fitting row of the table below. Some files are edited where they are;
// all others open as copies, and the file itself is never written.

import path from "node:path";
import {
  kindSuffix,
  type DocumentKind,
  type DocumentModel,
  type ModelReadResult,
  type TextModel,
  type WorkbookContent,
} from "../model/document-model";
import type { ReadAhead } from "../model/first-look";
import type { OfficeKind, OfficePackage } from "../office/office-files";
import { checkedJson } from "./checked-json";
import { spreadsheetImportFormats, type StoreFormats } from "./contract";
import { kindFormat } from "./kind-format";

export type OpenOptions = {
  /** Text files open as workbooks, too. */
  textAsWorkbook?: boolean | undefined;
  /** What web pages open as. */
  preferredKind?: string | undefined;
};

/** Where a file goes on. */
type SavePlace = {
  /** The file stays as it is; what is edited needs a place of its own. */
  isCopy: boolean;
  /** For macro-bearing packages, with its dot. */
  macroExtension?: string;
};

type ReadDocument = SavePlace & {
  result: ModelReadResult;
  reason: string | undefined;
  /** What the reader was given, which saves may patch. */
  archive: Uint8Array;
};

export const macrosPreserved = "Macros are preserved. Supported macros run only when selected.";

/** Takes a workbook that can be looked at while it is still being read. */
export type LookAhead = (place: SavePlace) => ReadAhead<WorkbookContent>;

type OpenedFile = {
  bytes: Uint8Array;
  /** In lower case, without its dot. */
  extension: string;
  options: OpenOptions;
  formats: StoreFormats;
  lookAhead?: LookAhead | undefined;
};

type Row = {
  extensions: readonly string[];
  when?: (file: OpenedFile) => boolean;
  read: (file: OpenedFile) => ReadDocument | Promise<ReadDocument>;
};

const opensAsDocument = ({ options }: OpenedFile) => options.preferredKind !== "workbook";

const table: Row[] = [
  { extensions: ["docm", "dotm", "xlsm", "xltm"], read: readMacroPackage },
  { extensions: ["doc", "dot"], read: readLegacyWord },
  { extensions: ["dotx", "xltx"], read: readTemplate },
  { extensions: ["csv", "tsv"], read: readDelimited },
  {
    extensions: ["txt"],
    when: ({ options }) => options.textAsWorkbook === true,
    read: readDelimited,
  },
  { extensions: ["rtf", "odt"], read: readDocumentFormat },
  {
    extensions: ["html", "htm", "mht", "mhtml"],
    when: opensAsDocument,
    read: readDocumentFormat,
  },
  {
    extensions: ["xml"],
    when: ({ bytes, formats }) => formats.readers.looksLikeWordXml(bytes),
    read: readDocumentFormat,
  },
  { extensions: [...spreadsheetImportFormats, "htm"], read: readSpreadsheetFormat },
  { extensions: ["docx", "xlsx"], read: readPackage },
  { extensions: ["txt"], read: readText },
];

export async function readDocument(
  filename: string,
  file: Omit<OpenedFile, "extension">,
): Promise<ReadDocument> {
  const opened = { ...file, extension: path.extname(filename).slice(1).toLowerCase() };
  const isFitting = ({ extensions, when }: Row) =>
    extensions.includes(opened.extension) && (when?.(opened) ?? true);
  const row = table.find(isFitting);
  if (!row)
    throw new Error("Choose a supported document, spreadsheet, template or UTF-8 text file.");
  return row.read(opened);
}

/** The name in the tab: a copy gets the extension that it will be saved with. */
export function shownName(
  filename: string,
  { isCopy, macroExtension }: SavePlace,
  kind: DocumentKind,
): string {
  if (!isCopy) return path.basename(filename);
  return path.parse(filename).name + (macroExtension ?? kindSuffix(kind));
}

async function readMacroPackage(file: OpenedFile): Promise<ReadDocument> {
  const passive = file.formats.packages.normalizeMacroOffice(file.bytes, file.extension);
  const place = { isCopy: passive.template, macroExtension: passive.extension };
  const read = await readAs(passive.kind, passive, file, place);
  const notice = read.result.editable
    ? macrosPreserved
    : "VBA code is preserved in the unchanged source file.";
  return { ...read, reason: read.reason ? `${read.reason} ${notice}` : notice };
}

async function readTemplate(file: OpenedFile): Promise<ReadDocument> {
  const kind = file.extension === "dotx" ? "document" : "workbook";
  const { bytes, files } = await ordinaryPackage(file, kind);
  const opened = file.formats.packages.officeTemplateKind(bytes, kind, false, files);
  return readAs(kind, opened, file, { isCopy: true });
}

async function readPackage(file: OpenedFile): Promise<ReadDocument> {
  const kind = file.extension === "docx" ? "document" : "workbook";
  const { strict, ...opened } = await ordinaryPackage(file, kind);
  const read = await readAs(kind, opened, file, { isCopy: strict });
  if (!strict) return read;
  const notice =
    "Converted Strict Open XML copy. Saves use standard Open XML. The original file is unchanged.";
  return { ...read, reason: read.reason ? `${notice} ${read.reason}` : notice };
}

async function ordinaryPackage({ bytes, formats }: OpenedFile, kind: OfficeKind) {
  const { normalizeStrictOffice, readAside } = formats.packages;
  return normalizeStrictOffice(bytes, kind, await readAside(bytes));
}

async function readAs(
  kind: OfficeKind,
  opened: OfficePackage,
  { formats, lookAhead }: OpenedFile,
  place: SavePlace,
): Promise<ReadDocument> {
  const { bytes, files } = opened;
  const format = kindFormat(formats, kind);
  const result = format.readInSteps
    ? await format.readInSteps(opened, lookAhead?.(place))
    : format.read(bytes, files);
  return { ...place, result, reason: result.reason, archive: bytes };
}

function readLegacyWord(file: OpenedFile): ReadDocument {
  const copy = convertedCopy(file, file.formats.readers.readLegacyWord(file.bytes));
  checkedJson(copy.result.model, file.formats);
  return copy;
}

function readDelimited(file: OpenedFile): ReadDocument {
  const delimiter = file.extension === "csv" ? undefined : "\t";
  return convertedCopy(file, file.formats.readers.readDelimited(file.bytes, delimiter));
}

function readDocumentFormat(file: OpenedFile): ReadDocument {
  const { bytes, extension, formats } = file;
  return convertedCopy(file, formats.readers.readDocumentFormat(bytes, extension));
}

async function readSpreadsheetFormat(file: OpenedFile): Promise<ReadDocument> {
  const { bytes, extension, formats, lookAhead } = file;
  // The readers know web pages under their long extension only.
  const known = extension === "htm" ? "html" : extension;
  const ahead = lookAhead?.({ isCopy: true });
  return convertedCopy(file, await formats.readers.readSpreadsheetFormat(bytes, known, ahead));
}

function convertedCopy(
  { bytes }: OpenedFile,
  result: ModelReadResult<DocumentModel>,
): ReadDocument {
  return { result, isCopy: true, reason: result.reason, archive: bytes };
}

function readText({ bytes, formats }: OpenedFile): ReadDocument {
  const model: TextModel = { kind: "text", text: decodeText(bytes) };
  checkedJson(model, formats);
  return { result: { model, editable: true }, isCopy: false, reason: undefined, archive: bytes };
}

/** Without its byte-order mark. */
function decodeText(bytes: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    throw new Error("This text file is not UTF-8.");
  }
}
