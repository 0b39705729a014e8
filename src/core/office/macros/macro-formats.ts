// The Office formats that may carry macros, and what their main part is with and
// without them.

import type { OfficeKind } from "../office-files";

export type MacroFormat = {
  kind: OfficeKind;
  template: boolean;
  mainPart: string;
  macroType: string; // content type of the main part
  passiveType: string; // the same once the macros are out; never a template
};

const document = {
  kind: "document",
  mainPart: "word/document.xml",
  passiveType: "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml",
} as const;
const workbook = {
  kind: "workbook",
  mainPart: "xl/workbook.xml",
  passiveType: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml",
} as const;

export const macroFormats = {
  docm: {
    ...document,
    template: false,
    macroType: "application/vnd.ms-word.document.macroEnabled.main+xml",
  },
  dotm: {
    ...document,
    template: true,
    macroType: "application/vnd.ms-word.template.macroEnabledTemplate.main+xml",
  },
  xlsm: {
    ...workbook,
    template: false,
    macroType: "application/vnd.ms-excel.sheet.macroEnabled.main+xml",
  },
  xltm: {
    ...workbook,
    template: true,
    macroType: "application/vnd.ms-excel.template.macroEnabled.main+xml",
  },
} satisfies Record<string, MacroFormat>;

export type MacroExtension = keyof typeof macroFormats;

export const macroOfficeExtensions = Object.keys(macroFormats) as MacroExtension[];
