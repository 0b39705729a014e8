// Numbers in fields, as people write them in the language of their system. The browser's own number
// fields go by the browser's language and drop the signs of others: "18,5" would become 185.

import { localSpelling, type Spelling } from "../../../workbook/formats/local-spelling";

type Signs = Pick<Spelling, "decimalSign" | "groupSign">;

/** NaN for what is no number. Either sign begins the decimals, unless it stands between thousands. */
export function typedNumber(text: string, signs: Signs = localSpelling): number {
  const number = withoutGroups(text.trim().replace("−", "-"), signs);
  return /^[-+]?(\d+[.,]?\d*|[.,]\d+)$/.test(number) ? Number(number.replace(",", ".")) : NaN;
}

function withoutGroups(text: string, { decimalSign, groupSign }: Signs): string {
  const [whole = "", ...decimals] = text.split(decimalSign);
  const [first = "", ...others] = whole.split(groupSign.trim() || /\s/);
  const isGrouped = /^[-+]?[1-9]\d{0,2}$/.test(first) && others.every((one) => /^\d{3}$/.test(one));
  return isGrouped ? [first + others.join(""), ...decimals].join(decimalSign) : text;
}

/** With up to three decimals, and nothing for NaN. */
export function numberText(value: number, { decimalSign }: Signs = localSpelling): string {
  return Number.isNaN(value) ? "" : `${Number(value.toFixed(3))}`.replace(".", decimalSign);
}
