// Opens and writes documents in all formats but Word's own packages. What opens is
// always a copy: the file it came from is never written.

import type { ModelReadResult } from "../../core/model/document-model";
import { documentFormats, type DocumentFormat } from "../../core/model/export-formats";
import { createStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { parseLargeXml } from "../../core/office/xml/bounded-xml";
import type { RichDocument } from "../../documents/model/rich-document";
import { validateRichDocument } from "../../documents/model/validate";
import { writeRichDocument } from "../../documents/word/write-document";
import { exportedHtml } from "../../print/page/create-print-document";
import { decodeWebPage } from "../decode-web-page";
import { readMhtml, writeMhtml } from "../mhtml";
import { convertedCopy, type ImportedDocument } from "./converted-copy";
import { flatPackage, readFlatPackage, writeFlatPackage } from "./flat-package/flat-package";
import { readHtmlDocument } from "./html/read-html-document";
import { readOdtDocument } from "./odt/read-odt-document";
import { writeOdtDocument } from "./odt/write-odt-document";
import { readRtfDocument } from "./rtf/read-rtf-document";
import { writeRtfDocument } from "./rtf/write-rtf-document";
import { documentTextCopy } from "./text-copy/document-text-copy";
import { writeText } from "./text-copy/write-text";
import { readWordXmlDocument } from "./word-2003/read-word-xml";
import { word2003 } from "./word-2003/vocabulary";
import { writeWordXmlDocument } from "./word-2003/write-word-xml";
import { writeLegacyWordText } from "./word-binary/write-legacy-word";

const largestFile = 10 * 1024 * 1024;

type Reader = (bytes: Uint8Array, extension: string) => ModelReadResult<RichDocument>;
type Writer = (model: RichDocument) => Uint8Array | Promise<Uint8Array>;

/**
 * By the extensions of their files. The store itself opens old Word files as text, and the
 * others as packages and text.
 */
const readers = new Map<string, Reader>([
  ["rtf", readRtf],
  ["odt", readOdt],
  ["html", readWebPage],
  ["htm", readWebPage],
  ["mhtml", readSingleFilePage],
  ["mht", readSingleFilePage],
  ["xml", readWordXml],
]);

const writers: Record<DocumentFormat, Writer> = {
  doc: writeWordText,
  dot: writeWordTemplate,
  strictdocx: writeStrict,
  strictdotx: writeStrictTemplate,
  rtf: writeRtfDocument,
  odt: writeOdtDocument,
  html: writeWebPage,
  mhtml: (model) => writeMhtml(writeWebPage(model)),
  wordxml: writeWordXmlDocument,
  flatopc: writeFlatPackage,
  txt: writeText,
};

/** A new document from a file's bytes. The extension is in lower case, without its dot. */
export function readDocumentFormat(
  bytes: Uint8Array,
  extension: string,
): ModelReadResult<RichDocument> {
  const read = readers.get(extension);
  // A page is measured once it is unpacked.
  if (read !== readSingleFilePage) checkSize(bytes);
  if (!read) throw new Error("Unsupported document format.");
  return read(bytes, extension);
}

/** A copy in the format with that key in `documentFormats`, at most 10 MiB. */
export async function writeDocumentFormat(
  model: RichDocument,
  format: string,
): Promise<Uint8Array> {
  validateRichDocument(model);
  if (!documentFormats.has(format)) throw new Error("Choose a document format.");
  const bytes = await writers[format as DocumentFormat](model);
  if (bytes.length > largestFile) throw new Error("Converted document exceeds 10 MiB.");
  return bytes;
}

function checkSize(bytes: Uint8Array) {
  if (bytes.length > largestFile) throw new Error("Import a document up to 10 MiB.");
}

function readRtf(bytes: Uint8Array): ModelReadResult<RichDocument> {
  return convertedCopy("RTF", readRtfDocument(bytes));
}

function readOdt(bytes: Uint8Array): ModelReadResult<RichDocument> {
  return convertedCopy("ODT", readOdtDocument(bytes));
}

function readWebPage(bytes: Uint8Array, extension: string): ModelReadResult<RichDocument> {
  return convertedCopy(extension.toUpperCase(), webPage(bytes));
}

function webPage(bytes: Uint8Array): ImportedDocument {
  const notices = new Set<string>();
  const doc = readHtmlDocument(decodeWebPage(bytes), { notices });
  return { doc, warning: [...notices].join(" ") };
}

function writeWebPage(model: RichDocument): Uint8Array {
  return Buffer.from(exportedHtml(model));
}

function readSingleFilePage(bytes: Uint8Array): ModelReadResult<RichDocument> {
  const page = readMhtml(bytes);
  checkSize(page);
  const { doc, warning } = webPage(page);
  const notice =
    "Converted single-file web document. Text, supported basic formatting and table grids are imported; attached pictures and other layout may be omitted. The original file is unchanged.";
  return {
    ...convertedCopy("HTML", { doc }),
    reason: warning ? `${notice} ${warning}` : notice,
  };
}

function readWordXml(bytes: Uint8Array): ModelReadResult<RichDocument> {
  const document = parseLargeXml(bytes, "Document XML");
  if (document.root.namespace === flatPackage) return readFlatPackage(document);
  if (document.root.namespace !== word2003) throw new Error("This is not a Word XML document.");
  const { doc, layout } = readWordXmlDocument(document);
  return convertedCopy("XML", { doc, layout });
}

async function writeStrict(model: RichDocument): Promise<Uint8Array> {
  return createStrictOffice(await writeRichDocument(model), "document");
}

async function writeStrictTemplate(model: RichDocument): Promise<Uint8Array> {
  return officeTemplateKind(await writeStrict(model), "document", true).bytes;
}

function writeWordText(model: RichDocument): Uint8Array {
  return writeLegacyWordText(documentTextCopy(model));
}

function writeWordTemplate(model: RichDocument): Uint8Array {
  return writeLegacyWordText(documentTextCopy(model), { template: true });
}
