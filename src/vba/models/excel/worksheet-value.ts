// What a cell holds and what a macro makes of it: dates by the format of the cell and the
// date system of the workbook, money by its currency, worksheet errors as error values.

import {
  knownError,
  worksheetErrorCode,
  worksheetErrorText,
} from "../../../formula/values/worksheet-error-codes";
import type { CellFormat } from "../../../workbook/model/workbook-model";
import { coerceNumeric, numericNumber } from "../../runtime/values/conversions";
import { dateParts, isDate } from "../../runtime/values/dates";
import { vbaFailure } from "../../runtime/values/failures";
import type { VbaFloat } from "../../runtime/values/numbers";
import { isVbaErrorValue, isVbaNumeric, type VbaValue } from "../../runtime/values/vba-value";
import { isCurrencyFormat, isVbaCalendarFormat } from "./cell-formats";

const epoch1904 = 1_462; // the VBA day of serial 0
const lostDay = 60; // 29 February 1900, which only worksheets have

type CellReading = {
  format: CellFormat | undefined;
  date1904: boolean;
  isPlain: boolean; // as Value2, which keeps numbers as they are
};

export function readWorksheetValue(
  value: VbaValue,
  isError: boolean,
  { format, date1904, isPlain }: CellReading,
): VbaValue {
  if (isError) {
    const code = worksheetErrorCode(String(knownError(value)));
    if (code === undefined) throw vbaFailure("This worksheet error kind is not implemented yet.");
    return { tag: "error", code };
  }
  if (typeof value !== "number" || isPlain) return value;
  if (isVbaCalendarFormat(format)) return worksheetToDate(value, date1904);
  return isCurrencyFormat(format) ? coerceNumeric("currency", value) : value;
}

export function worksheetToDate(serial: number, date1904: boolean): VbaFloat {
  if (!Number.isFinite(serial) || serial < 0)
    throw vbaFailure("Negative worksheet Date values are not supported yet.");
  if (date1904) return coerceNumeric("date", serial + epoch1904);
  const day = Math.floor(serial);
  if (day === lostDay)
    throw vbaFailure(
      "The fictitious Excel date 1900-02-29 cannot be represented as a VBA Date and is not supported.",
    );
  return coerceNumeric("date", day >= 1 && day < lostDay ? serial + 1 : serial);
}

type WrittenValue = {
  value: VbaValue;
  isError: boolean;
  format: CellFormat | undefined; // of the cell from now on
};

export function writeWorksheetValue(
  value: VbaValue,
  { format, date1904 }: Omit<CellReading, "isPlain">,
): WrittenValue {
  if (isVbaErrorValue(value)) {
    const error = worksheetErrorText(value.code);
    if (error === undefined)
      throw vbaFailure("This VBA error code is not implemented as a worksheet error yet.");
    return { value: error, isError: true, format };
  }
  if (isDate(value))
    return {
      value: dateToWorksheet(value, date1904),
      isError: false,
      format: dateFormat(value, format),
    };
  return { value: storedNumber(value), isError: false, format };
}

/** A cell without a number format gets one that shows the date. */
function dateFormat(date: VbaFloat, format: CellFormat | undefined): CellFormat | undefined {
  if ((format?.numberFormat || "general") !== "general") return format;
  const { whole, fraction } = dateParts(date);
  const numberFormat = whole === 0 ? "time" : fraction === 0 ? "date" : "datetime";
  return { ...format, numberFormat };
}

function storedNumber(value: VbaValue): VbaValue {
  if (!isVbaNumeric(value)) return value;
  const number = numericNumber(value);
  return Math.abs(number) < 2 ** -1022 ? 0 : number;
}

/** Only the 1900 system stores a time without a day. */
export function dateToWorksheet({ value: serial }: VbaFloat, date1904: boolean): number {
  const day = Math.trunc(serial);
  if (day === 0 && !date1904) return Math.abs(serial);
  if (day < 2) throw vbaFailure("Pre-1900 Date-valued worksheet writes are not implemented yet.");
  if (!date1904) return day <= lostDay ? serial - 1 : serial;
  if (serial < epoch1904)
    throw vbaFailure("Dates before the workbook date epoch are not supported yet.");
  return serial - epoch1904;
}
