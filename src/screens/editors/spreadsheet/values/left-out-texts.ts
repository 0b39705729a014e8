// Amounts and dates that are texts, as files of other programs or an apostrophe leave them.
// Totals pass over them.

import { addresses } from "../../../../formula/cell-area";
import { isSameName } from "../../../../formula/identifiers";
import type { Argument } from "../../../../formula/types";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { numberReferences } from "../../../../functions/numbers/number-references";
import { writtenNumber } from "../../../../functions/text/written-values";
import { type FormulaPlace, locationOf } from "./formula-place";
import { namedCells } from "./named-cells";

/** Empty for a formula that adds up no such cells. */
export function leftOutTextsReason(place: FormulaPlace, tree: Argument): string {
  const texts = new Set(numberReferences(tree).flatMap((cells) => textAmounts(place, cells)));
  if (texts.size === 0) return "";
  return texts.size === 1
    ? `${[...texts][0]} is text, and this formula leaves it out.`
    : `${namedCells([...texts])} are texts, and this formula leaves them out.`;
}

function textAmounts(place: FormulaPlace, reference: Argument): string[] {
  const area = locationOf(place, reference);
  const sheet = area && place.model.sheets.find(({ name }) => isSameName(name, area.sheet));
  if (!sheet) return [];
  const prefix = sheet === place.sheet ? "" : sheetPrefix(sheet.name);
  const found: string[] = [];
  for (const address of addresses(area)) {
    const { formula, value, type = "text" } = sheet.cells[address] ?? {};
    const isText = !formula && typeof value === "string" && type === "text";
    if (isText && writtenNumber(value, false)) found.push(prefix + address);
  }
  return found;
}
