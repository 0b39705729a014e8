// One cell as it looks in the end.

import { createContext, memo, useContext, type CSSProperties } from "react";
import { cutText } from "../../../../core/model/text/cut-text";
import { isGeneral } from "../../../../workbook/formats/number-format";
import type { EffectiveCellFormat } from "../../../../workbook/look/effective-cell-format";
import { shownNumber } from "../../../../print/runtime/shown-number";
import {
  worksheetIconDataUrl,
  type WorksheetIcon,
} from "../../../../workbook/look/worksheet-icons";
import type { SheetValues } from "../values/sheet-values";
import { fontFamily, fontOf, roomFor } from "./cell-room";

type GridCellProps = {
  values: SheetValues;
  address: string;
  column: number;
  /** How many columns of the table it takes. */
  span: number;
  width: number;
  isSelected: boolean;
  /** The classes of a cell that waits for its new place. */
  cut: string | undefined;
  /** Only the active cell has one. Screen readers read it out. */
  id: string | undefined;
};

/** Counts the fonts that have arrived: with each, numbers may need more or less room. */
export const LoadedFonts = createContext(0);

export const GridCell = memo(function GridCell(props: GridCellProps) {
  const { values, address, column, span, width, isSelected, cut, id } = props;
  useContext(LoadedFonts);
  const label = `${values.sheet.name} ${address}`;
  const note = values.cell(address)?.note;
  const format = values.format(address);
  const { icon } = format;
  const text = values.text(address);
  const number = values.number(address);
  const isNumber = number !== undefined;
  const classes = [
    note && "has-cell-note",
    isSelected && "range-selected",
    id && "active-cell",
    cut,
    format.wrap && !isNumber && "wraps",
  ];
  return (
    <td
      id={id}
      role="gridcell"
      aria-label={label}
      aria-description={
        [text, cut && "cut", values.refusal(address)].filter(Boolean).join(": ") || undefined
      }
      aria-selected={isSelected}
      aria-colindex={column + 1}
      data-cell={address}
      colSpan={span === 1 ? undefined : span}
      title={note && `${note.author}: ${note.text}`}
      className={classes.filter(Boolean).join(" ") || undefined}
      style={cellStyle(format)}
    >
      {(text || icon) && (
        <div className="cell-text">
          {icon && iconImage(icon, text)}
          {icon?.showValue !== false &&
            (isNumber
              ? shownNumber(text, {
                  font: fontOf(format),
                  room: roomFor(format, width),
                  general: isGeneral(values.cell(address)?.format) ? number : undefined,
                })
              : shownPart(text, format))}
        </div>
      )}
    </td>
  );
});

const mostShown = 10_000; // characters; no cell has room for more, and laying them out takes long

/** Tried once for each run of blanks, of which a text may have thousands. */
const blankToLineEnd = /(?<!\s)\s*\n/g;

function shownPart(text: string, { wrap }: EffectiveCellFormat): string {
  const part = cutText(text, mostShown);
  return wrap ? part : part.replace(blankToLineEnd, " ");
}

function iconImage(icon: WorksheetIcon, text: string) {
  return (
    <img
      className="worksheet-icon"
      src={worksheetIconDataUrl(icon)}
      alt={`${icon.label}, value ${text}`}
      width={16}
      height={16}
      draggable={false}
    />
  );
}

/** What differs from the usual look, which the style sheet gives. */
function cellStyle(format: EffectiveCellFormat): CSSProperties {
  const { bold, italic, underline, font, size, color, fill, dataBar, align } = format;
  return {
    ...(bold && { fontWeight: 700 }),
    ...(italic && { fontStyle: "italic" }),
    ...(underline && { textDecoration: "underline" }),
    ...(font && { fontFamily: fontFamily(font) }),
    ...(size && { fontSize: `${size}pt` }),
    ...(color && { color }),
    ...(fill && { backgroundColor: fill }),
    ...(dataBar && { backgroundImage: band(dataBar) }),
    ...(align && { textAlign: align }),
  };
}

function band({ color, start, end }: NonNullable<EffectiveCellFormat["dataBar"]>): string {
  const pale = `${color}55`;
  return `linear-gradient(to right, transparent ${start}%, ${pale} ${start}%, ${pale} ${end}%, transparent ${end}%)`;
}
