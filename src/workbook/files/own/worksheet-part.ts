// Puts the part of a worksheet together.

import { NS } from "../../../core/office/office-xml";
import { worksheetOrder, type WorksheetElement } from "../worksheet-order";

/** Finished markup by the name of the element, or of the first of several that belong together. */
export type WorksheetElements = Partial<Record<Exclude<WorksheetElement, "sheetData">, string>>;

export function worksheetPart(elements: WorksheetElements & { sheetData: Uint8Array }): Buffer {
  const start =
    `<?xml version="1.0" encoding="UTF-8"?>` +
    `<worksheet xmlns="${NS.sheet}" xmlns:r="${NS.relationship}">`;
  const content = worksheetOrder.map((name) => elements[name] ?? "");
  return Buffer.concat(
    [start, ...content, "</worksheet>"].map((piece) =>
      typeof piece === "string" ? Buffer.from(piece) : piece,
    ),
  );
}

/** Worksheets are numbered from 1 in the order of their tabs. */
export function worksheetName(index: number): string {
  return `xl/worksheets/sheet${index + 1}.xml`;
}
