// In XLSX files, cells that were filled down share a formula. The spreadsheet library would move all in
// it that looks like a cell, also texts and the names of worksheets: Q1!A1 became Q2!A2.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS } from "../../../core/office/office-xml";
import { addressedCells } from "../../../core/office/workbooks/sheet-cells";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  child,
  removeAttribute,
  setText,
  textContent,
} from "../../../core/office/xml/xml-tree";
import { relativeFormula } from "../../../formula/rewriting/relative-formula";
import { writeWorkbookPackage } from "../workbook-package";

/** The package with a formula of its own for each cell. */
export function withoutSharedFormulas(bytes: Uint8Array, files: OfficeFiles): Uint8Array {
  const worksheets = [...files].filter(
    ([name, part]) => name.startsWith("xl/worksheets/") && Buffer.from(part).includes('"shared"'),
  );
  if (worksheets.length === 0) return bytes;
  const written = worksheets.map(([name, part]) => [name, withOwnFormulas(part)] as const);
  return writeWorkbookPackage(new Map([...files, ...written]));
}

function withOwnFormulas(worksheet: Uint8Array): Uint8Array {
  const document = parseLargeXml(worksheet, "worksheet");
  const shared = new Map<string, { text: string; origin: string }>();
  for (const cell of addressedCells(document.root)) {
    const formula = child(cell, NS.sheet, "f");
    if (!formula || attribute(formula, "", "t") !== "shared") continue;
    const address = attribute(cell, "", "r");
    const group = attribute(formula, "", "si");
    const own = textContent(formula);
    if (own) shared.set(group, { text: own, origin: address });
    const first = shared.get(group);
    if (!first) continue;
    setText(formula, relativeFormula(first.text, first.origin, address));
    removeAttribute(formula, "", "t");
  }
  return packXml(document);
}
