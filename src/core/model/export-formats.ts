// The formats that a file can be exported to, as menus, dialogs and converters
// know them. Keys come from the page, so these are maps.

export type ExportFormat = {
  name: string;
  /** Without its dot. */
  extension: string;
};

export const documentFormats: ReadonlyMap<string, ExportFormat> = new Map([
  ["doc", { name: "Word 97–2003 text copy", extension: "doc" }],
  ["dot", { name: "Word 97–2003 text template", extension: "dot" }],
  ["strictdocx", { name: "Strict Open XML document", extension: "docx" }],
  ["strictdotx", { name: "Strict Open XML document template", extension: "dotx" }],
  ["mhtml", { name: "Single-file web document", extension: "mhtml" }],
  ["rtf", { name: "Rich text", extension: "rtf" }],
  ["odt", { name: "OpenDocument text", extension: "odt" }],
  ["html", { name: "HTML document", extension: "html" }],
  ["wordxml", { name: "Word 2003 XML", extension: "xml" }],
  ["flatopc", { name: "Flat Open XML document", extension: "xml" }],
  ["txt", { name: "UTF-8 text", extension: "txt" }],
]);

export const spreadsheetFormats: ReadonlyMap<string, ExportFormat> = new Map([
  ["strictxlsx", { name: "Strict Open XML workbook", extension: "xlsx" }],
  ["strictxltx", { name: "Strict Open XML workbook template", extension: "xltx" }],
  ["xlt", { name: "Excel 97–2003 template", extension: "xlt" }],
  ["mhtml", { name: "Single-file web table", extension: "mhtml" }],
  ["mht", { name: "Single-file web table", extension: "mht" }],
  ["xls", { name: "Excel 97–2003", extension: "xls" }],
  ["xlsb", { name: "Excel binary", extension: "xlsb" }],
  ["ods", { name: "OpenDocument spreadsheet", extension: "ods" }],
  ["xml", { name: "Excel 2003 XML", extension: "xml" }],
  ["html", { name: "HTML table", extension: "html" }],
  ["dif", { name: "Data Interchange Format", extension: "dif" }],
  ["slk", { name: "SYLK", extension: "slk" }],
  ["prn", { name: "Formatted text", extension: "prn" }],
  ["dbf", { name: "dBASE", extension: "dbf" }],
]);
