// The room that a cell has for a number. Sizes are in pixels.

import { documentFontFamily } from "../../../../documents/model/font-family";
import type { EffectiveCellFormat } from "../../../../workbook/look/effective-cell-format";

const usualSize = 11; // points

export function fontOf({ bold, italic, font, size = usualSize }: EffectiveCellFormat): string {
  const look = `${italic ? "italic" : "normal"} ${bold ? 700 : 400}`;
  return `${look} ${(size * 4) / 3}px ${fontFamily(font)}`;
}

export const fontFamily = (font?: string) => `${documentFontFamily(font)},sans-serif`;

const before = 6; // of padding
const line = 1;
const iconWidth = 20; // with the space behind it

export const roomFor = ({ icon }: EffectiveCellFormat, width: number) =>
  width - line - before - (icon ? iconWidth : 0);
