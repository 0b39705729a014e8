// Sizes of files as people read them.

import { numberLanguage } from "../core/model/user-language";

const oneDecimal = new Intl.NumberFormat(numberLanguage, {
  minimumFractionDigits: 1,
  maximumFractionDigits: 1,
  useGrouping: false,
});

const units = ["KB", "MB", "GB"] as const;

const sizeIn = (unit: (typeof units)[number], bytes: number) =>
  `${oneDecimal.format(bytes / 1024 ** (units.indexOf(unit) + 1))} ${unit}`;

export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const power = Math.min(units.length, Math.floor(Math.log2(bytes) / 10));
  return sizeIn(units[power - 1]!, bytes);
}

/** Also of small and large files, so that they can be compared at a glance. */
export const kilobytes = (bytes: number) => sizeIn("KB", bytes);

export const photoSize = (bytes: number) => sizeIn(bytes < 1024 ** 2 ? "KB" : "MB", bytes);
