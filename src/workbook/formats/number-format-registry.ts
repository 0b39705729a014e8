// Numbers the custom format codes of one spreadsheet file while it is written.

import {
  builtinNumberFormats,
  validateNumberFormat,
  type NumberFormatFields,
} from "./number-format";

export const firstCustomId = 164; // the ids below belong to the built-in codes
export const mostCustomFormats = 4_000;

type NumberFormatRegistry = {
  /** In the order of their first use. */
  readonly entries: readonly { id: number; code: string }[];
  idFor(format?: NumberFormatFields): number;
};

export function createNumberFormatRegistry(): NumberFormatRegistry {
  const entries: { id: number; code: string }[] = [];
  const ids = new Map<string, number>();

  return {
    entries,
    idFor(format = {}) {
      const { numberFormat, formatCode } = validateNumberFormat(format);
      if (numberFormat !== "custom") return builtinNumberFormats[numberFormat || "general"];

      const code = formatCode!;
      const known = ids.get(code);
      if (known !== undefined) return known;
      if (entries.length >= mostCustomFormats)
        throw new Error("Workbook has too many custom number formats.");
      const id = firstCustomId + entries.length;
      entries.push({ id, code });
      ids.set(code, id);
      return id;
    },
  };
}
