// Numbers in fields, as people write them in the language of their system. The browser's own number
// fields go by the browser's language and drop the signs of others: "18,5" would become 185.

import { plainNumber } from "../../../functions/text/written-values";
import { localSpelling, type Spelling } from "../../../workbook/formats/local-spelling";

/** NaN for what is no number. Fields hold nothing else, so 18.5 is one in every country. */
export function typedNumber(text: string, spelling: Spelling = localSpelling): number {
  const typed = text.trim();
  const plain = plainNumber(typed, spelling) ?? typed.replace(",", ".");
  return /^[-+]?(?:\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : NaN;
}

/** With up to three decimals, and nothing for NaN. */
export function numberText(value: number, { decimalSign }: Spelling = localSpelling): string {
  return Number.isNaN(value) ? "" : `${Number(value.toFixed(3))}`.replace(".", decimalSign);
}
