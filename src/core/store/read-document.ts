// Which reader a file gets, and what becomes of it: the extension decides, and the
// first fitting row of the table below. Some files are edited where they are;
// all others open as copies, and the file itself is never written.

import path from "node:path";
import {
  kindSuffix,
  type DocumentModel,
  type ModelReadResult,
  type TextModel,
  type WorkbookContent,
} from "../model/document-model";
import type { OfficeKind } from "../office/office-files";
import { checkedJson } from "./checked-json";
import { spreadsheetImportFormats, type StoreFormats } from "./contract";
import { kindFormat } from "./kind-format";

export type OpenOptions = {
  /** Text files open as workbooks, too. */
  textAsWorkbook?: boolean | undefined;
  /** What web pages open as. */
  preferredKind?: string | undefined;
};

type ReadDocument = {
  result: ModelReadResult;
  /** The file stays as it is; what is edited needs a place of its own. */
  isCopy: boolean;
  reason: string | undefined;
  /** What the reader was given, which saves may patch. */
  archive: Uint8Array;
  /** For macro-bearing packages, with its dot. */
  macroExtension?: string;
};

export const macrosPreserved = "Macros are preserved. Supported macros run only when selected.";

/** A workbook that was converted before its file opens: the result, or the failure. */
export type Converted = () => ModelReadResult<WorkbookContent>;

type OpenedFile = {
  bytes: Uint8Array;
  /** In lower case, without its dot. */
  extension: string;
  options: OpenOptions;
  formats: StoreFormats;
  converted?: Converted | undefined;
};

type Row = {
  extensions: readonly string[];
  when?: (file: OpenedFile) => boolean;
  read: (file: OpenedFile) => ReadDocument;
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
  { extensions: [...spreadsheetImportFormats, "htm"], read: takeConverted },
  { extensions: ["docx", "xlsx"], read: readPackage },
  { extensions: ["txt"], read: readText },
];

/** What `convertAhead` gave for the same bytes comes as `converted`. */
export function readDocument(filename: string, file: Omit<OpenedFile, "extension">): ReadDocument {
  const opened = { ...file, extension: extensionOf(filename) };
  const row = rowOf(opened);
  if (!row)
    throw new Error("Choose a supported document, spreadsheet, template or UTF-8 text file.");
  return row.read(opened);
}

const extensionOf = (filename: string) => path.extname(filename).slice(1).toLowerCase();

function rowOf(file: OpenedFile): Row | undefined {
  const isFitting = ({ extensions, when }: Row) =>
    extensions.includes(file.extension) && (when?.(file) ?? true);
  return table.find(isFitting);
}

/** Whether `convertAhead` may have work to do for a file. */
export function mayBeConverted(filename: string): boolean {
  const extension = extensionOf(filename);
  return table.some(
    ({ extensions, read }) => read === takeConverted && extensions.includes(extension),
  );
}

/** Nothing for a file that `readDocument` reads itself. */
export async function convertAhead(
  filename: string,
  file: Omit<OpenedFile, "extension">,
): Promise<Converted | undefined> {
  const opened = { ...file, extension: extensionOf(filename) };
  if (rowOf(opened)?.read !== takeConverted) return undefined;
  const { bytes, extension, formats } = opened;
  try {
    // The readers know web pages under their long extension only.
    const known = extension === "htm" ? "html" : extension;
    const result = await formats.readers.readSpreadsheetFormat(bytes, known);
    return () => result;
  } catch (error) {
    return () => {
      throw error;
    };
  }
}

/** The name in the tab: a copy gets the extension that it will be saved with. */
export function shownName(
  filename: string,
  { isCopy, macroExtension, result }: ReadDocument,
): string {
  if (!isCopy) return path.basename(filename);
  return path.parse(filename).name + (macroExtension ?? kindSuffix(result.model.kind));
}

function readMacroPackage(file: OpenedFile): ReadDocument {
  const passive = file.formats.packages.normalizeMacroOffice(file.bytes, file.extension);
  const result = kindFormat(file.formats, passive.kind).read(passive.bytes);
  const notice = result.editable
    ? macrosPreserved
    : "VBA code is preserved in the unchanged source file.";
  return {
    result,
    isCopy: passive.template,
    reason: result.reason ? `${result.reason} ${notice}` : notice,
    archive: passive.bytes,
    macroExtension: passive.extension,
  };
}

function readTemplate(file: OpenedFile): ReadDocument {
  const kind = file.extension === "dotx" ? "document" : "workbook";
  const { normalizeStrictOffice, officeTemplateKind } = file.formats.packages;
  const ordinary = normalizeStrictOffice(file.bytes, kind).bytes;
  return readAs(kind, officeTemplateKind(ordinary, kind, false), file.formats, true);
}

function readPackage(file: OpenedFile): ReadDocument {
  const kind = file.extension === "docx" ? "document" : "workbook";
  const { bytes, strict } = file.formats.packages.normalizeStrictOffice(file.bytes, kind);
  const read = readAs(kind, bytes, file.formats, strict);
  if (!strict) return read;
  const notice =
    "Converted Strict Open XML copy. Saves use standard Open XML. The original file is unchanged.";
  return { ...read, reason: read.reason ? `${notice} ${read.reason}` : notice };
}

function readAs(
  kind: OfficeKind,
  archive: Uint8Array,
  formats: StoreFormats,
  isCopy: boolean,
): ReadDocument {
  const result = kindFormat(formats, kind).read(archive);
  return { result, isCopy, reason: result.reason, archive };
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

function takeConverted(file: OpenedFile): ReadDocument {
  if (!file.converted) throw new Error("This file changed while it was opened. Open it again.");
  return convertedCopy(file, file.converted());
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
