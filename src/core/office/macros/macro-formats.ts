// The Office formats that may carry macros, and what their main part is with and
// without them.

import type { OfficeKind } from "../office-files";
import { officeKinds } from "../office-kinds";

export type MacroFormat = {
  kind: OfficeKind;
  template: boolean;
  mainPart: string;
  macroType: string; // content type of the main part
  passiveType: string; // the same once the macros are out; never a template
};

const document = {
  kind: "document",
  mainPart: officeKinds.document.mainPart,
  passiveType: officeKinds.document.type,
} as const;
const workbook = {
  kind: "workbook",
  mainPart: officeKinds.workbook.mainPart,
  passiveType: officeKinds.workbook.type,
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
