// The formats that a copy of a file can have, and what the user is told of each. A dialog
// offers them in this order. The converters have a writer for every row: without one they
// do not compile.

export type ExportFormat = {
  /** In the dialog, which offers only formats with one. */
  choice?: string;
  /** Of its files. */
  name: string;
  /** Without its dot. */
  extension: string;
  /** Says in the dialog what kind of copy this is. */
  note: string;
  /** What the copy leaves out, told before it is made. */
  detail: string;
};

/** What a dialog offers: keys with their choices. */
export function offeredFormats(formats: ReadonlyMap<string, ExportFormat>): [string, string][] {
  return Array.from(formats).flatMap(([key, { choice }]) => (choice ? [[key, choice]] : []));
}

// --- Documents ------------------------------------------------------------------

const documentNote =
  "This creates a separate copy. Keep DOCX as your editable original; some formats omit pictures, layout or advanced features.";

const textOnly = {
  note: "Text-only copies use Final text, including list labels and notes. Formatting, pictures, table layout, comments, headers, footers and macros are not included. Keep the DOCX original.",
  detail:
    "Creates a text-only copy of the final document text, including list labels and notes. Formatting, pictures, table layout, comments, headers, footers and macros are not included. Keep your DOCX original.",
} as const;

const strictDocument = {
  note: documentNote,
  detail:
    "Creates a separate Strict Open XML copy of supported document content. Macros and source-only features are not included. Keep your original.",
};

const simplerDocument = {
  note: documentNote,
  detail:
    "This format may omit unsupported layout, pictures, tables, references or review information. Keep your DOCX file as the editable original. Text exports contain text only.",
};

const documentRows = {
  doc: {
    choice: "Word 97–2003 (.doc) — text only",
    name: "Word 97–2003 text copy",
    extension: "doc",
    ...textOnly,
  },
  dot: {
    choice: "Word 97–2003 template (.dot) — text only",
    name: "Word 97–2003 text template",
    extension: "dot",
    ...textOnly,
  },
  strictdocx: {
    choice: "Strict Open XML (.docx)",
    name: "Strict Open XML document",
    extension: "docx",
    ...strictDocument,
  },
  strictdotx: {
    choice: "Strict Open XML template (.dotx)",
    name: "Strict Open XML document template",
    extension: "dotx",
    ...strictDocument,
  },
  rtf: {
    choice: "Rich text (.rtf)",
    name: "Rich text",
    extension: "rtf",
    ...simplerDocument,
  },
  odt: {
    choice: "OpenDocument text (.odt)",
    name: "OpenDocument text",
    extension: "odt",
    ...simplerDocument,
  },
  html: {
    choice: "Web document (.html)",
    name: "HTML document",
    extension: "html",
    ...simplerDocument,
  },
  mhtml: {
    choice: "Single-file web document (.mhtml)",
    name: "Single-file web document",
    extension: "mhtml",
    ...simplerDocument,
  },
  wordxml: {
    choice: "Word 2003 XML (.xml)",
    name: "Word 2003 XML",
    extension: "xml",
    ...simplerDocument,
  },
  flatopc: {
    choice: "Flat Open XML (.xml)",
    name: "Flat Open XML document",
    extension: "xml",
    note: documentNote,
    detail: "Flat Open XML keeps the document package in XML form. Keep your DOCX original.",
  },
  txt: {
    choice: "UTF-8 plain text (.txt)",
    name: "UTF-8 text",
    extension: "txt",
    ...textOnly,
  },
} satisfies Record<string, ExportFormat>;

export type DocumentFormat = keyof typeof documentRows;

/** Keys come from the page, so this is a map. */
export const documentFormats: ReadonlyMap<string, ExportFormat> = new Map(
  Object.entries(documentRows),
);

// --- Workbooks ------------------------------------------------------------------

const workbookNote =
  "Create a converted copy. Keep XLSX as your editable original; the next dialog explains format limits.";

const strictWorkbook = {
  note: workbookNote,
  detail:
    "Creates a separate Strict Open XML copy of supported workbook content. Macros and source-only features are not included. Keep your original.",
};

const simplerWorkbook = {
  note: workbookNote,
  detail:
    "XLS, XLSB, ODS and Excel XML keep supported formulas and names. XLS uses legacy row, column and formula limits. Other formatting, charts, tables, validation and workbook features may not transfer. Text formats export only the active worksheet. Keep your XLSX file as the editable original.",
};

const webPage = { name: "Single-file web table", ...simplerWorkbook };

const spreadsheetRows = {
  strictxlsx: {
    choice: "Strict XLSX",
    name: "Strict Open XML workbook",
    extension: "xlsx",
    ...strictWorkbook,
  },
  strictxltx: {
    choice: "Strict XLTX",
    name: "Strict Open XML workbook template",
    extension: "xltx",
    ...strictWorkbook,
  },
  xls: { choice: "XLS", name: "Excel 97–2003", extension: "xls", ...simplerWorkbook },
  xlt: {
    choice: "XLT",
    name: "Excel 97–2003 template",
    extension: "xlt",
    note: "Create a legacy Excel template from all worksheets. Keep your XLSX original; the next dialog explains format limits.",
    detail:
      "Creates an Excel 97–2003 template copy of all worksheets, with supported formulas and names. Legacy row, column and formula limits apply. Other formatting, charts, tables, validation and workbook features may not transfer. Keep your XLSX original.",
  },
  xlsb: { choice: "XLSB", name: "Excel binary", extension: "xlsb", ...simplerWorkbook },
  ods: { choice: "ODS", name: "OpenDocument spreadsheet", extension: "ods", ...simplerWorkbook },
  xml: { choice: "XML", name: "Excel 2003 XML", extension: "xml", ...simplerWorkbook },
  html: { choice: "HTML", name: "HTML table", extension: "html", ...simplerWorkbook },
  mhtml: { choice: "MHTML", extension: "mhtml", ...webPage },
  mht: { extension: "mht", ...webPage },
  dif: { choice: "DIF", name: "Data Interchange Format", extension: "dif", ...simplerWorkbook },
  slk: { choice: "SLK", name: "SYLK", extension: "slk", ...simplerWorkbook },
  prn: { choice: "PRN", name: "Formatted text", extension: "prn", ...simplerWorkbook },
  dbf: { choice: "DBF", name: "dBASE", extension: "dbf", ...simplerWorkbook },
} satisfies Record<string, ExportFormat>;

export type SpreadsheetFormat = keyof typeof spreadsheetRows;

export const spreadsheetFormats: ReadonlyMap<string, ExportFormat> = new Map(
  Object.entries(spreadsheetRows),
);

/** These hold the values of one worksheet, with this between them. */
export const delimiters = { csv: ",", tsv: "\t", txt: "\t" } as const;

export type DelimitedFormat = keyof typeof delimiters;

export function isDelimitedFormat(format: string): format is DelimitedFormat {
  return Object.hasOwn(delimiters, format);
}
