// Format and its relatives, as functions.

import {
  type DisplayOptions,
  displayVbaDateTime,
  displayVbaNumber,
  type NumberFormatName,
} from "../format/display-formats";
import { formatVba } from "../format/format-value";
import type { BuiltinTable, ValueFunction } from "./builtin-function";

function numberFormat(name: NumberFormatName): ValueFunction {
  return {
    takes:
      "expression ? numdigitsafterdecimal includeleadingdigit useparensfornegativenumbers groupdigits",
    compute: (call) => {
      // An option that is Empty was given all the same, as 0.
      const option = (at: number) => call.values[at] ?? (call.isGiven(at) ? 0 : undefined);
      const options: DisplayOptions = [option(1), option(2), option(3), option(4)];
      return displayVbaNumber(name, call.values[0], options, call.locale);
    },
  };
}

export const formatFunctions: BuiltinTable = {
  format: {
    takes: "expression ? format firstdayofweek firstweekofyear",
    dollar: true,
    compute: ({ values: [value, style, firstDay, firstWeek], locale }) =>
      formatVba(value, style, firstDay, firstWeek, locale),
  },
  formatnumber: numberFormat("formatnumber"),
  formatcurrency: numberFormat("formatcurrency"),
  formatpercent: numberFormat("formatpercent"),
  formatdatetime: {
    takes: "date ? namedformat",
    compute: ({ values: [date, named], locale }) => displayVbaDateTime(date, named, locale),
  },
};
