// Edits one file in its own format: plain text, the paragraphs of a Word file or the
// cells of a workbook. Whatever an edit does not reach stays as it is.

import { fail } from "../../model/fail";
import { openUploadedDocument, type DocumentParagraphs } from "./uploaded-document";
import { openUploadedWorkbook, type WorkbookCells } from "./uploaded-workbook";

export type UploadedFileEditor<Model = UploadedModel> = {
  model: Model;
  /** Applies edits on top of those of earlier calls, and gives the new file. */
  save(body: unknown): Uint8Array;
};

type UploadedModel = PlainText | DocumentParagraphs | WorkbookCells;
type PlainText = { kind: "text"; text: string };

const textExtensions = ["txt", "md", "csv", "tsv", "json", "xml", "log", "yaml", "yml"];
const largestText = 4 * 1024 * 1024; // bytes of UTF-8

export function openUploaded(name: string, bytes: Uint8Array): UploadedFileEditor {
  const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
  if (textExtensions.includes(extension)) return openText(bytes);
  if (extension === "docx") return openUploadedDocument(bytes);
  if (extension === "xlsx") return openUploadedWorkbook(bytes);
  return fail(
    400,
    "Editing supports UTF-8 text, DOCX and XLSX. Download other formats to edit them.",
  );
}

function openText(bytes: Uint8Array): UploadedFileEditor<PlainText> {
  const text = decodeUtf8(bytes);
  if (text.includes("\0")) fail(400, "Binary content cannot be edited as text");
  return {
    model: { kind: "text", text },
    save(body) {
      const changed = (body as { text?: unknown } | undefined)?.text;
      if (
        typeof changed !== "string" ||
        Buffer.byteLength(changed) > largestText ||
        changed.includes("\0")
      )
        return fail(400, "Text must be no larger than 4 MB");
      return new TextEncoder().encode(changed);
    },
  };
}

function decodeUtf8(bytes: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    return fail(400, "This text file is not UTF-8. Convert a copy to UTF-8 before editing.");
  }
}
