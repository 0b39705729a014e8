// What leaves the editor, comes in from outside or opens elsewhere. Copies in other
// formats are made here; printing, mail merge and pictures have files of their own.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportCommands } from "../bridge/commands";
import type { WorkbookContent } from "../model/document-model";
import {
  delimiters,
  documentFormats,
  isDelimitedFormat,
  spreadsheetFormats,
} from "../model/export-formats";
import { normalLink, parseLink } from "../model/parse-link";
import { choosePicture } from "./choose-picture";
import { exportCopy, proposedCopy, writeCopy } from "./converted-copy";
import type { Handlers } from "./handlers";
import { mergeLetters } from "./merge-letters";
import { printFile } from "./print-file";
import { withoutAttachments } from "./without-attachments";

const longestLink = 4_000;

export const exportCommands: Handlers<ExportCommands> = {
  async exportDocument(zezavav, { id, model, format: key }) {
    zezavav.store.validate(id, model);
    const format = documentFormats.get(key);
    if (!format || model.kind !== "document") throw new Error("Unsupported document export.");
    const { writeDocumentFormat } = zezavav.services.documentConversions;
    return exportCopy(zezavav, id, format, {
      title: "Export document copy",
      folder: "Documents",
      write: () => writeDocumentFormat(model, key),
    });
  },

  async exportSpreadsheet(zezavav, { id, model, format: key, options = {} }) {
    zezavav.store.validate(id, model);
    if (key === "pivotxlsx" && model.kind === "workbook")
      return exportPivot(zezavav, id, model, options.sheetIndex);
    const format = spreadsheetFormats.get(key);
    if (!format || model.kind !== "workbook")
      throw new Error("Choose a supported spreadsheet export format.");
    const { writeSpreadsheetFormat } = zezavav.services.spreadsheetConversions;
    return exportCopy(zezavav, id, format, {
      title: "Export spreadsheet copy",
      folder: "Spreadsheets",
      write: () => writeSpreadsheetFormat(model, key, options),
    });
  },

  async exportDelimited(zezavav, { id, model, format, options = {} }) {
    zezavav.store.validate(id, model);
    if (!isDelimitedFormat(format) || model.kind !== "workbook")
      throw new Error("Choose CSV, TSV or tab-delimited TXT.");
    const { writeDelimited } = zezavav.services.delimitedText;
    const copy = writeDelimited(model, { ...options, delimiter: delimiters[format] });
    return writeCopy(zezavav, id, copy, {
      title: "Export active worksheet",
      path: proposedCopy(zezavav, id, "Spreadsheets", format),
      filter: { name: `${format.toUpperCase()} data`, extension: format },
      refusal: `Use .${format} for this export.`,
    });
  },

  print: printFile,
  mailMerge: mergeLetters,
  picture: choosePicture,

  async externalLink({ shell }, { url }): Promise<true> {
    await shell.openAddress(withoutAttachments(openableLink(url)));
    return true;
  },

  async website({ addresses, shell }): Promise<true> {
    if (!addresses.website) throw new Error("This version has no web address.");
    await shell.openAddress(addresses.website);
    return true;
  },

  async feedback({ addresses, shell }): Promise<true> {
    if (!addresses.feedback) throw new Error("This version has no address for feedback.");
    await shell.openAddress(`mailto:${addresses.feedback}?subject=Tamwick%20Zezavav%20feedback`);
    return true;
  },
};

async function exportPivot(zezavav: Zezavav, id: string, model: WorkbookContent, sheetIndex = 0) {
  const { exportExcelPivot } = zezavav.services.workbookTools;
  return writeCopy(zezavav, id, exportExcelPivot(model, sheetIndex), {
    title: "Export Excel PivotTable with its two source columns",
    path: path.join(zezavav.store.workspace, "Spreadsheets", "Pivot summary.xlsx"),
    filter: { name: "Excel workbook", extension: "xlsx" },
    refusal: "Use .xlsx for a PivotTable export.",
  });
}

function openableLink(text: string): string {
  const { password, protocol = "", username } = parseLink(text) ?? {};
  const isKnown = ["http:", "https:", "mailto:"].includes(protocol) && !username && !password;
  const href = isKnown && normalLink(text);
  if (!href || href.length > longestLink) throw new Error("This link cannot be opened.");
  return href;
}
