// One cell of a printed worksheet. Cells that show a number, a date or a time are marked:
// only the print window knows whether there is room for all of it, or for how many decimals.

import type { EffectiveCellFormat } from "../../workbook/look/effective-cell-format";
import { worksheetIconSvg } from "../../workbook/look/worksheet-icons";
import { htmlEscape } from "./html-escape";
import type { PageLook } from "./page-look";
import type { PrintedCell } from "./sheet-cells";

type CellPlace = {
  column: number;
  span: number | undefined; // columns of a merged cell
  height: number | undefined; // of its row, in points
};

type CellLook = {
  /** The font list for an attribute. Thousands of cells share a few. */
  escapedFont(name: string | undefined): string;
  hasGridlines: boolean;
};

export function cellLook({ fontFamily }: PageLook, hasGridlines: boolean): CellLook {
  const known = new Map<string | undefined, string>();
  return {
    hasGridlines,
    escapedFont(name) {
      const font = known.get(name) ?? htmlEscape(fontFamily(name));
      known.set(name, font);
      return font;
    },
  };
}

const usualSize = 11; // points

export function cellHtml(cell: PrintedCell, place: CellPlace, look: CellLook): string {
  const { format } = cell;
  const { column, span, height } = place;
  const isMarked = cell.number !== undefined && format.icon?.showValue !== false;
  const mark = cell.hasFreeDecimals ? ` data-print-number="${cell.number}"` : " data-print-number";
  const attributes = `data-print-column="${column}"${span ? ` colspan="${span}"` : ""}${isMarked ? mark : ""}`;
  const style = cellStyle(cell, look);
  const content = contentHtml(cell);
  if (height === undefined) return `<td ${attributes} style="${style}">${content}</td>`;

  const size = format.size ?? usualSize;
  const padding = Math.max(0, Math.min(4, (height - 0.75 - size * 1.25) / 2));
  const inner = `height:calc(${height}pt - 1px);overflow:hidden;box-sizing:border-box;padding:${padding}pt 3pt;white-space:${whiteSpaceOf(cell)}`;
  return `<td ${attributes} style="${style};padding:0;vertical-align:top;height:${height}pt"><div style="${inner}">${content}</div></td>`;
}

function contentHtml({ text, format: { icon } }: PrintedCell): string {
  if (!icon) return htmlEscape(text);
  const picture = `<span style="display:inline-block;width:12pt;height:12pt;vertical-align:middle;margin-right:3pt">${worksheetIconSvg(icon)}</span>`;
  return icon.showValue === false ? picture : picture + htmlEscape(text);
}

/** A number on two lines would look like two. */
function whiteSpaceOf({ format, number }: PrintedCell): string {
  return format.wrap && number === undefined ? "pre-wrap" : "nowrap";
}

/** Nothing but the font needs to be escaped. */
function cellStyle(cell: PrintedCell, look: CellLook): string {
  const { format, standsRight } = cell;
  const { align, font, size, bold, italic, underline, color, fill, dataBar } = format;
  let style = `text-align:${align ?? (standsRight ? "right" : "left")};font-family:${look.escapedFont(font)};font-size:${size ?? usualSize}pt`;
  if (bold) style += ";font-weight:700";
  if (italic) style += ";font-style:italic";
  if (underline) style += ";text-decoration:underline";
  if (color) style += `;color:${color}`;
  if (fill) style += `;background:${fill}`;
  if (dataBar) style += `;background-image:${band(dataBar)}`;
  if (!look.hasGridlines) style += ";border:0";
  return `${style};white-space:${whiteSpaceOf(cell)};overflow:hidden`;
}

function band({ color, start, end }: NonNullable<EffectiveCellFormat["dataBar"]>): string {
  return `linear-gradient(to right,transparent ${start}%,${color}55 ${start}%,${color}55 ${end}%,transparent ${end}%)`;
}
