// The look of a cell or of marked text as editors ask for it, checked and made ready
// for Office parts. The sentences are for the person who chose the format.

import { isColor } from "./color";
import { fail } from "./fail";

export type NumberFormatting = "general" | "number" | "currency" | "percent" | "date" | "text";

/** Holds only what was asked for. Colours are six upper-case digits without "#". */
export type CellFormatting = {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  color?: string;
  fill?: string;
  font?: string;
  size?: number; // in points
  align?: "left" | "center" | "right" | "justify";
  numberFormat?: NumberFormatting;
};

const isBoolean = (value: unknown) => typeof value === "boolean";
const isFont = (value: unknown) =>
  typeof value === "string" && /^[^<>\u0000-\u001f]{1,80}$/.test(value);
const isSize = (value: unknown) => typeof value === "number" && value >= 6 && value <= 96;
const isOneOf =
  (...values: string[]) =>
  (value: unknown) =>
    values.includes(value as string);

const numberFormats = ["general", "number", "currency", "percent", "date", "text"];

/** In the order of the checks, which decides the sentence. */
const members: [keyof CellFormatting, (value: unknown) => boolean, string][] = [
  ["bold", isBoolean, "Invalid font style"],
  ["italic", isBoolean, "Invalid font style"],
  ["underline", isBoolean, "Invalid font style"],
  ["color", isColor, "Use a six-digit color"],
  ["fill", isColor, "Use a six-digit color"],
  ["font", isFont, "Invalid font name"],
  ["size", isSize, "Font size must be 6–96"],
  ["align", isOneOf("left", "center", "right", "justify"), "Invalid alignment"],
  ["numberFormat", isOneOf(...numberFormats), "Invalid number format"],
];

/** Drops what it does not know. */
export function formatting(format: unknown = {}): CellFormatting {
  if (typeof format !== "object" || format === null || Array.isArray(format))
    return fail(400, "Invalid formatting");
  const checked: Record<string, unknown> = {};
  for (const [name, isValid, sentence] of members) {
    const value = (format as Record<string, unknown>)[name];
    if (value === undefined) continue;
    if (!isValid(value)) fail(400, sentence);
    const isHex = name === "color" || name === "fill";
    checked[name] = isHex ? (value as string).slice(1).toUpperCase() : value;
  }
  return checked;
}
