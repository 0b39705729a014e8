// In XLSX files, cells that were filled down share a formula. The spreadsheet library would move all in
// it that looks like a cell, also texts and the names of worksheets: Q1!A1 became Q2!A2.

import type { OfficeFiles } from "../../../core/office/office-files";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { escapeText } from "../../../core/office/xml/write-xml";
import { textContent } from "../../../core/office/xml/xml-tree";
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

/** From a cell's tag to the end of its formula. As elements, a large worksheet would fill the memory. */
const sharedFormula =
  /(<(\w+:)?c\s[^<>]*?\br="([A-Z]+\d+)"[^<>]*>\s*<(?:\w+:)?f)\s([^<>]*\bt="shared"[^<>]*?)(?:\/>|>([^<]*)<\/(?:\w+:)?f>)/g;

function withOwnFormulas(worksheet: Uint8Array): Uint8Array {
  const shared = new Map<string, { text: string; origin: string }>();
  const written = Buffer.from(worksheet)
    .toString()
    .replace(
      sharedFormula,
      (markup, start: string, prefix = "", address: string, attributes: string, own = "") => {
        const group = /\bsi="(\d+)"/.exec(attributes)?.[1] ?? "";
        if (own) {
          const text = textContent(parseOfficeXml(`<f>${own}</f>`).root);
          shared.set(group, { text, origin: address });
        }
        const first = shared.get(group);
        if (!first) return markup;
        const formula = relativeFormula(first.text, first.origin, address);
        return `${start}>${escapeText(formula)}</${prefix}f>`;
      },
    );
  return Buffer.from(written);
}
