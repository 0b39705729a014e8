// Functions of dates and times. The clock is the local one.

import { coerceNumeric } from "../values/conversions";
import { coerceDate, dateAt, dateParts, type DateParts } from "../values/dates";
import { VbaError } from "../values/failures";
import { singleNumber } from "../values/numbers";
import { truth } from "../values/text";
import { isVbaNull, VBA_NULL, type VbaValue } from "../values/vba-value";
import type { BuiltinCall, BuiltinTable, ValueFunction } from "./builtin-function";
import {
  clockDate,
  dateAdd,
  dateDiff,
  datePart,
  dateSerial,
  monthName,
  timeSerial,
  weekdayName,
} from "./date-arithmetic";

const integer = (number: number) => coerceNumeric("integer", number);

function ofClock(read: (date: DateParts) => VbaValue, dollar?: true): ValueFunction {
  return {
    takes: "",
    positional: true,
    ...(dollar && { dollar }),
    compute: () => read(dateParts(clockDate())),
  };
}

/** Null for Null. */
function ofDate(read: (date: DateParts) => VbaValue): ValueFunction {
  return {
    takes: "date",
    positional: true,
    compute: ({ values: [date] }) => (isVbaNull(date) ? VBA_NULL : read(dateParts(date))),
  };
}

export const dateFunctions: BuiltinTable = {
  now: { takes: "", positional: true, compute: () => clockDate() },
  date: ofClock(({ whole }) => dateAt(whole, 0), true),
  time: ofClock(({ fraction }) => dateAt(0, fraction), true),
  timer: ofClock(({ fraction }) => singleNumber(fraction * 86_400)),
  year: ofDate(({ year }) => integer(year)),
  month: ofDate(({ month }) => integer(month)),
  day: ofDate(({ day }) => integer(day)),
  hour: ofDate(({ hour }) => integer(hour)),
  minute: ofDate(({ minute }) => integer(minute)),
  second: ofDate(({ second }) => integer(second)),
  datevalue: ofDate(({ whole }) => dateAt(whole, 0)),
  timevalue: ofDate(({ fraction }) => dateAt(0, fraction)),
  dateserial: {
    takes: "year month day",
    compute: (call) => dateSerial(call.whole(0), call.whole(1), call.whole(2)),
  },
  timeserial: {
    takes: "hour minute second",
    compute: (call) => timeSerial(call.whole(0), call.whole(1), call.whole(2)),
  },
  weekday: { takes: "date ? firstdayofweek", compute: weekday },
  datepart: {
    takes: "interval date ? firstdayofweek firstweekofyear",
    compute: (call) => {
      const interval = call.text(0).toLowerCase();
      const options = [call.whole(2, 1), call.whole(3, 1)] as const;
      const date = call.values[1];
      return isVbaNull(date) ? VBA_NULL : integer(datePart(interval, date, ...options));
    },
  },
  datediff: {
    takes: "interval date1 date2 ? firstdayofweek firstweekofyear",
    compute: (call) => {
      const interval = call.text(0).toLowerCase();
      const options = [call.whole(3, 1), call.whole(4, 1)] as const;
      const [, from, to] = call.values;
      if (isVbaNull(from) || isVbaNull(to)) return VBA_NULL;
      return coerceNumeric("long", dateDiff(interval, from, to, ...options));
    },
  },
  dateadd: {
    takes: "interval number date",
    compute: (call) => {
      const interval = call.text(0).toLowerCase();
      const amount = call.whole(1);
      return isVbaNull(call.values[2]) ? VBA_NULL : dateAdd(interval, amount, call.values[2]);
    },
  },
  monthname: {
    takes: "month ? abbreviate",
    compute: (call) => monthName(call.whole(0), isAbbreviated(call)),
  },
  weekdayname: {
    takes: "weekday ? abbreviate firstdayofweek",
    compute: (call) => weekdayName(call.whole(0), isAbbreviated(call), call.whole(2, 1)),
  },
};

function isAbbreviated({ values }: BuiltinCall): boolean {
  if (isVbaNull(values[1])) throw new VbaError(94);
  return truth(values[1]);
}

function weekday(call: BuiltinCall): VbaValue {
  const date = call.values[0];
  if (isVbaNull(date)) return VBA_NULL;
  const first = call.whole(1, 1) || 1;
  if (first < 1 || first > 7) throw new VbaError(5);
  return integer(((dateParts(date).weekday - first + 7) % 7) + 1);
}

/** Date$ and Time$ have forms of their own. */
export function clockText(name: string): string | undefined {
  if (name !== "date" && name !== "time") return undefined;
  const now = dateParts(coerceDate(clockDate()));
  const two = (number: number) => String(number).padStart(2, "0");
  return name === "date"
    ? [two(now.month), two(now.day), String(now.year).padStart(4, "0")].join("-")
    : [now.hour, now.minute, now.second].map(two).join(":");
}
