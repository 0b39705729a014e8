// Numbers in fields, as people write them in the language of their system. The browser's own number
// fields go by the browser's language and drop the signs of others: "18,5" would become 185.

import { amountOf } from "../../../functions/text/amount-parts";
import { possibleParts } from "../../../functions/text/written-amounts";
import { localSpelling, type Spelling } from "../../../workbook/formats/local-spelling";

/** NaN for what is no number. Fields hold nothing else, so 18.5 is one in every country. */
export function typedNumber(text: string, spelling: Spelling = localSpelling): number {
  const typed = text.trim().replace(/^([-+−]?)0+(?=\d)|[.,]$/g, "$1");
  const parts = possibleParts(typed, spelling);
  return parts && parts.before + parts.after === "" ? amountOf(parts) : NaN;
}

/** With up to three decimals, and nothing for NaN. */
export function numberText(value: number, { decimalSign }: Spelling = localSpelling): string {
  return Number.isNaN(value) ? "" : `${Number(value.toFixed(3))}`.replace(".", decimalSign);
}
