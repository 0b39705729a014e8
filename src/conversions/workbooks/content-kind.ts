// What a file really is. Programs and web sites hand out web pages, XML and plain text under
// the name of an Excel workbook, so the content decides.

import { isCompoundFile } from "../../core/office/compound/read-compound";
import type { OfficeFiles } from "../../core/office/office-files";

export type ContentKind =
  "xls" | "xlsb" | "xlsx" | "ods" | "xml" | "html" | "dif" | "slk" | "prn" | "dbf" | "text";

/** `extension` decides between formats that look alike. */
export function contentKind(bytes: Uint8Array, extension: string): ContentKind {
  // Workbooks from before 1997 may be a bare stream of records.
  if (isCompoundFile(bytes) || (bytes[0] === 0x09 && bytes[1]! <= 0x08)) return "xls";
  // Formatted text may begin like any other format.
  if (extension === "dbf" || extension === "html" || extension === "prn") return extension;
  const start = startOfText(bytes);
  if (start.startsWith("<")) return isWorkbookXml(start) ? "xml" : "html";
  if (/^ID;/.test(start)) return "slk";
  if (/^TABLE\s+0,1\s/.test(start)) return "dif";
  if (extension === "dif" || extension === "slk") return extension;
  return "text";
}

const lookedAt = 64 * 1024; // bytes; some programs begin with long comments

function startOfText(bytes: Uint8Array): string {
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
  const start = Buffer.from(bytes.subarray(0, lookedAt)).toString(isUtf16 ? "utf16le" : "utf8");
  return start.replace(/^[\ufeff\s]+/, "");
}

function isWorkbookXml(start: string): boolean {
  return (
    start.includes("urn:schemas-microsoft-com:office:spreadsheet") &&
    /<(?:\w+:)?Workbook\b/.test(start)
  );
}

/** The same for a ZIP package. Nothing when it holds no workbook. */
export function packageKind(files: OfficeFiles): "xlsb" | "xlsx" | "ods" | undefined {
  if (files.has("xl/workbook.bin")) return "xlsb";
  if (files.has("xl/workbook.xml")) return "xlsx";
  return files.has("content.xml") ? "ods" : undefined;
}
