// Opens and writes documents in all formats but Word's own packages. What opens is
// always a copy: the file it came from is never written. A new format is a new row.

import type { ModelReadResult } from "../../core/model/document-model";
import { notAvailable } from "../../core/model/not-available";
import type { RichDocument } from "../../documents/model/rich-document";
import { validateRichDocument } from "../../documents/model/validate";
import { decodeWebPage } from "../decode-web-page";
import { readMhtml } from "../mhtml";
import { convertedCopy } from "./converted-copy";
import { readHtmlDocument } from "./html/read-html-document";

const largestFile = 10 * 1024 * 1024;

type Format = {
  /** Of the files that it opens, in lower case, without their dot. */
  extensions?: string[];
  read?: (bytes: Uint8Array, extension: string) => ModelReadResult<RichDocument>;
  /** By the keys of the export dialog. */
  write: Record<string, (model: RichDocument) => Uint8Array | Promise<Uint8Array>>;
};

const formats: Format[] = [
  { extensions: ["rtf"], read: missing("RTF files"), write: { rtf: missing("RTF copies") } },
  { extensions: ["odt"], read: missing("ODT files"), write: { odt: missing("ODT copies") } },
  {
    extensions: ["html", "htm"],
    read: readWebPage,
    write: { html: missing("Web page copies") },
  },
  {
    extensions: ["mhtml", "mht"],
    read: readSingleFilePage,
    write: { mhtml: missing("Single-file web page copies") },
  },
  {
    extensions: ["xml"],
    read: missing("Word XML files"),
    write: { wordxml: missing("Word 2003 XML copies"), flatopc: missing("Flat XML copies") },
  },
  // The store itself opens these: old Word files as text, the others as packages and text.
  { write: { doc: missing("DOC copies"), dot: missing("DOT copies") } },
  { write: { strictdocx: missing("Strict copies"), strictdotx: missing("Strict templates") } },
  { write: { txt: missing("Text copies") } },
];

function missing(part: string): () => never {
  return () => {
    throw new Error(notAvailable(part));
  };
}

const readers = new Map(
  formats.flatMap(({ extensions = [], read }) =>
    extensions.map((extension) => [extension, read!] as const),
  ),
);
const writers = new Map(formats.flatMap(({ write }) => Object.entries(write)));

/** A new document from a file's bytes. The extension is in lower case, without its dot. */
export function readDocumentFormat(
  bytes: Uint8Array,
  extension: string,
): ModelReadResult<RichDocument> {
  const read = readers.get(extension);
  // A page is measured once it is unpacked.
  if (bytes.length > largestFile && read !== readSingleFilePage)
    throw new Error("Import a document up to 10 MiB.");
  if (!read) throw new Error("Unsupported document format.");
  return read(bytes, extension);
}

/** A copy in the format with that key of the export dialog, at most 10 MiB. */
export async function writeDocumentFormat(
  model: RichDocument,
  format: string,
): Promise<Uint8Array> {
  validateRichDocument(model);
  const write = writers.get(format);
  if (!write) throw new Error("Choose a document format.");
  const bytes = await write(model);
  if (bytes.length > largestFile) throw new Error("Converted document exceeds 10 MiB.");
  return bytes;
}

function readWebPage(bytes: Uint8Array, extension: string): ModelReadResult<RichDocument> {
  return convertedCopy(extension.toUpperCase(), { doc: readHtmlDocument(decodeWebPage(bytes)) });
}

function readSingleFilePage(bytes: Uint8Array): ModelReadResult<RichDocument> {
  return {
    ...readDocumentFormat(readMhtml(bytes), "html"),
    reason:
      "Converted single-file web document. Text, supported basic formatting and table grids are imported; attached pictures and other layout may be omitted. The original file is unchanged.",
  };
}
