// The children of the workbook part that saves create. Programs take a file for damaged
// that has them in another order.

import { NS } from "../office-xml";
import { ensureChild } from "../xml/ensure-child";
import type { XmlElement } from "../xml/xml-tree";

const workbookOrder = [
  "definedNames",
  "calcPr",
  "oleSize",
  "customWorkbookViews",
  "pivotCaches",
  "smartTagPr",
  "smartTagTypes",
  "webPublishing",
  "fileRecoveryPr",
  "webPublishObjects",
  "extLst",
] as const;

/** The child of that name, created at its place where there is none. */
export function workbookChild(
  workbook: XmlElement,
  name: "definedNames" | "calcPr",
  attributes: Record<string, string> = {},
): XmlElement {
  return ensureChild(workbook, NS.sheet, name, attributes, workbookOrder);
}
