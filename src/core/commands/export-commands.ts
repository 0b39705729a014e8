// What leaves the editor: converted copies, printed pages and merged documents;
// and what comes in or opens elsewhere: pictures and links.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportCommands } from "../bridge/commands";
import { readRegularFile } from "../files/read-regular-file";
import type { DocumentContent, DocumentModel, WorkbookContent } from "../model/document-model";
import { documentFormats, spreadsheetFormats } from "../model/export-formats";
import type { PrintJob } from "../services/printing";
import { chooseFile, examineFile, withoutExtension } from "./chosen-files";
import { confirmExport, proposedCopy, writeCopy } from "./converted-copy";
import { needed, type Handlers } from "./handlers";
import { openDrafts } from "./open-drafts";
import { kindFolder } from "./save-file";

const mostPrintJobs = 2;
const mostRecipients = 25;
const mebibyte = 1024 * 1024;
const largestRecipientFile = mebibyte;
const pictureLimits = { maxBytes: 2 * mebibyte, maxDimension: 8_000, maxPixels: 8_000_000 };
const longestLink = 4_000;

export const exportCommands: Handlers<ExportCommands> = {
  async exportDocument(zezavav, { id, model, format: key }) {
    const document = openModel(zezavav, id, model) as DocumentContent;
    const format = documentFormats.get(key);
    if (!format || document.kind !== "document") throw new Error("Unsupported document export.");
    const { writeDocumentFormat } = needed(
      zezavav.services.documentConversions,
      "Converted document copies",
    );
    if (!(await confirmExport(zezavav, format, documentDetail(key)))) return null;
    return writeCopy(zezavav, id, await writeDocumentFormat(document, key), {
      title: "Export document copy",
      path: proposedCopy(zezavav, id, "Documents", format.extension),
      filter: format,
      refusal: `Use .${format.extension} for this export.`,
    });
  },

  async exportSpreadsheet(zezavav, { id, model, format: key, options = {} }) {
    const workbook = openModel(zezavav, id, model) as WorkbookContent;
    if (key === "pivotxlsx" && workbook.kind === "workbook")
      return exportPivot(zezavav, id, workbook, options.sheetIndex);
    const format = spreadsheetFormats.get(key);
    if (!format || workbook.kind !== "workbook")
      throw new Error("Choose a supported spreadsheet export format.");
    const { writeSpreadsheetFormat } = needed(
      zezavav.services.spreadsheetConversions,
      "Converted spreadsheet copies",
    );
    if (!(await confirmExport(zezavav, format, spreadsheetDetail(key)))) return null;
    return writeCopy(zezavav, id, await writeSpreadsheetFormat(workbook, key, options), {
      title: "Export spreadsheet copy",
      path: proposedCopy(zezavav, id, "Spreadsheets", format.extension),
      filter: format,
      refusal: `Use .${format.extension} for this export.`,
    });
  },

  async exportDelimited(zezavav, { id, model, format, options = {} }) {
    const workbook = openModel(zezavav, id, model) as WorkbookContent;
    if (!["csv", "tsv", "txt"].includes(format) || workbook.kind !== "workbook")
      throw new Error("Choose CSV, TSV or tab-delimited TXT.");
    const { writeDelimited } = needed(zezavav.services.delimitedText, "Text exports");
    const delimiter = format === "csv" ? "," : "\t";
    return writeCopy(zezavav, id, writeDelimited(workbook, { ...options, delimiter }), {
      title: "Export active worksheet",
      path: proposedCopy(zezavav, id, "Spreadsheets", format),
      filter: { name: `${format.toUpperCase()} data`, extension: format },
      refusal: `Use .${format} for this export.`,
    });
  },

  async print(zezavav, { id, model, mode, options = {} }) {
    openModel(zezavav, id, model);
    if (!["preview", "pdf", "print"].includes(mode))
      throw new Error("Choose Print preview, Print or Export PDF.");
    const { prepareNativePrint } = needed(zezavav.services.printing, "Printing and PDF files");
    const { printJobs, store, window } = zezavav;
    if (printJobs.size >= mostPrintJobs)
      throw new Error("Close a print preview before opening another.");

    const slot = crypto.randomUUID();
    printJobs.set(slot, undefined);
    let job: PrintJob | undefined;
    let isPreviewOpen = false;
    try {
      const session = store.session(id);
      job = await prepareNativePrint(
        model,
        {
          sheetIndex: 0,
          range: "",
          ...options,
          title: session.name,
          copySources: store.copySources(id),
        },
        () => printJobs.delete(slot),
      );
      printJobs.set(slot, job);
      const pdf = session.path
        ? path.join(path.dirname(session.path), `${withoutExtension(session.path)}.pdf`)
        : proposedCopy(zezavav, id, kindFolder(model), "pdf");
      if (mode === "pdf") return (await job.exportPdf(window, pdf)) ?? null;
      if (mode === "print") return await job.print(window);
      const preview = await job.showPreview(window, pdf);
      isPreviewOpen = true;
      return preview;
    } finally {
      // A preview keeps its place until its window closes.
      if (!isPreviewOpen) {
        printJobs.delete(slot);
        await job?.close();
      }
    }
  },

  async mailMerge(zezavav, { id, model }) {
    const template = openModel(zezavav, id, model);
    const { services, shell, store, window } = zezavav;
    const session = store.session(id);
    if (session.sourceArchive || session.sourceMacroArchive || template.kind !== "document")
      throw new Error("Use a native document template for mail merge.");
    const { mergeDocument } = needed(services.documentTools, "Mail merge");
    const delimited = needed(services.delimitedText, "Mail merge");

    const file = await chooseFile(zezavav, "Choose recipients", {
      name: "Recipient data",
      extensions: ["csv", "tsv"],
    });
    if (!file) return null;
    const expected = examineFile(
      file,
      largestRecipientFile,
      "Choose a recipient file up to 1 MiB.",
    );
    const text = delimited.decodeDelimited(readRegularFile(file, { expected }));
    const delimiter = path.extname(file).toLowerCase() === ".tsv" ? "\t" : ",";
    const [headings = [], ...rows] = delimited.parseDelimited(text, delimiter);
    if (rows.length > mostRecipients) throw new Error("Merge up to 25 recipients per batch.");
    const merged = mergeDocument(template, headings, rows);
    for (const document of merged) store.validateModel(document);

    const answer = await shell.dialogs.ask({
      title: "Create merged documents",
      message: `Create ${merged.length} separate documents?`,
      detail: `Recipient columns: ${headings.join(", ")}. The original template and recipient file will remain unchanged.`,
      buttons: ["Create documents", "Cancel"],
      defaultButton: 1,
      cancelButton: 1,
      window,
    });
    if (answer !== 0) return null;
    const copySources = [...store.copySources(id), path.resolve(file)];
    const name = withoutExtension(session.name);
    return openDrafts(
      store,
      merged.map((model, index) => ({ model, name: `${name} ${index + 1}`, copySources })),
    );
  },

  async picture(zezavav) {
    const { pictureInfo, validateNativeRaster } = needed(zezavav.services.pictureTools, "Pictures");
    const file = await chooseFile(zezavav, "Insert a local picture", {
      name: "Pictures",
      extensions: ["png", "jpg", "jpeg"],
    });
    if (!file) return null;
    const { maxBytes } = pictureLimits;
    const expected = examineFile(
      file,
      maxBytes,
      "Choose a regular PNG or JPEG picture up to 2 MiB.",
    );
    const bytes = readRegularFile(file, { maxBytes, expected });
    const picture = pictureInfo(bytes);
    await validateNativeRaster(bytes, pictureLimits);
    // Other programs show a document's photos without the turn that their camera noted.
    const upright = await zezavav.shell.pictures.upright(bytes, maxBytes);
    return upright ? pictureInfo(upright) : picture;
  },

  async externalLink({ shell }, { url }): Promise<true> {
    const { href, password, protocol, username } = new URL(url);
    const isOpenable = ["http:", "https:", "mailto:"].includes(protocol);
    if (!isOpenable || username || password || href.length > longestLink)
      throw new Error("This link cannot be opened.");
    await shell.openAddress(href);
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

/** The model of an open file, checked against it. */
function openModel({ store }: Zezavav, id: string, model: DocumentModel): DocumentModel {
  store.session(id);
  store.validate(id, model);
  return model;
}

async function exportPivot(zezavav: Zezavav, id: string, model: WorkbookContent, sheetIndex = 0) {
  const { exportExcelPivot } = needed(zezavav.services.workbookTools, "Pivot table exports");
  return writeCopy(zezavav, id, exportExcelPivot(model, sheetIndex), {
    title: "Export Excel PivotTable with its two source columns",
    path: path.join(zezavav.store.workspace, "Spreadsheets", "Pivot summary.xlsx"),
    filter: { name: "Excel workbook", extension: "xlsx" },
    refusal: "Use .xlsx for a PivotTable export.",
  });
}

function documentDetail(format: string): string {
  switch (format) {
    case "doc":
    case "dot":
    case "txt":
      return "Creates a text-only copy of the final document text, including list labels and notes. Formatting, pictures, table layout, comments, headers, footers and macros are not included. Keep your DOCX original.";
    case "strictdocx":
    case "strictdotx":
      return "Creates a separate Strict Open XML copy of supported document content. Macros and source-only features are not included. Keep your original.";
    case "flatopc":
      return "Flat Open XML keeps the document package in XML form. Keep your DOCX original.";
    default:
      return "This format may omit unsupported layout, pictures, tables, references or review information. Keep your DOCX file as the editable original. Text exports contain text only.";
  }
}

function spreadsheetDetail(format: string): string {
  switch (format) {
    case "xlt":
      return "Creates an Excel 97–2003 template copy of all worksheets, with supported formulas and names. Legacy row, column and formula limits apply. Other formatting, charts, tables, validation and workbook features may not transfer. Keep your XLSX original.";
    case "strictxlsx":
    case "strictxltx":
      return "Creates a separate Strict Open XML copy of supported workbook content. Macros and source-only features are not included. Keep your original.";
    default:
      return "XLS, XLSB, ODS and Excel XML keep supported formulas and names. XLS uses legacy row, column and formula limits. Other formatting, charts, tables, validation and workbook features may not transfer. Text formats export only the active worksheet. Keep your XLSX file as the editable original.";
  }
}
