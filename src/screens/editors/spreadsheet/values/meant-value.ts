// The value that people read in a text, such as a date. Cells hold such texts behind an apostrophe, or
// as another program has left them; typed anew, they would be values.

import type { ScalarValue } from "../../../../formula/types";
import { writtenNumber } from "../../../../functions/text/written-values";
import { typedValue } from "../../../../workbook/edits/cells/typed-value";

// Every entry asks for all texts of a worksheet anew.
const known = new Map<string, ScalarValue | undefined>();
const mostKnown = 50_000;

/** None for any other text. */
export function meantValue(text: string, date1904: boolean): ScalarValue | undefined {
  const key = `${date1904 ? 1904 : 1900} ${text}`;
  if (known.has(key)) return known.get(key);
  if (known.size >= mostKnown) known.clear();
  const value = readValue(text, date1904);
  known.set(key, value);
  return value;
}

function readValue(text: string, date1904: boolean): ScalarValue | undefined {
  const typed = typedValue(text, { date1904 });
  if (typed) return typeof typed.value === "boolean" ? typed.value : Number(typed.value);
  const written = writtenNumber(text, date1904); // as somebody of another country would
  return typeof written === "object" ? written.number : undefined;
}
