// By what the two kinds of Office packages are known: the part with their text or their
// list of worksheets, its content type and namespace, and the part with our exact model.

import type { OfficeKind } from "./office-files";
import { NS } from "./office-xml";
import { documentStatePart, workbookStatePart } from "./state-part";

const openXml = "application/vnd.openxmlformats-officedocument";

export const documentPart = "word/document.xml";

export const officeKinds = {
  document: {
    mainPart: documentPart,
    type: `${openXml}.wordprocessingml.document.main+xml`,
    templateType: `${openXml}.wordprocessingml.template.main+xml`,
    namespace: NS.word,
    statePart: documentStatePart,
  },
  workbook: {
    mainPart: "xl/workbook.xml",
    type: `${openXml}.spreadsheetml.sheet.main+xml`,
    templateType: `${openXml}.spreadsheetml.template.main+xml`,
    namespace: NS.sheet,
    statePart: workbookStatePart,
  },
} satisfies Record<OfficeKind, object>;

export const stateParts = [documentStatePart, workbookStatePart];
