// What months and weekdays are called in a language, as the platform knows it.

type DateNames = {
  months: readonly string[];
  daysOfMonths: readonly string[]; // bent behind a day, as in "15. března"
  shortMonths: readonly string[];
  weekdays: readonly string[]; // from Sunday
  shortWeekdays: readonly string[];
};

/** Some languages count their months, and give numbers. */
export function dateNames(language: string): DateNames {
  const months = (options: Intl.DateTimeFormatOptions) => {
    const parts = datePartsIn(language, options);
    return Array.from({ length: 12 }, (_, at) => nameIn(parts(Date.UTC(2026, at, 5)), "month"));
  };
  const weekdays = (weekday: "long" | "short") => {
    const parts = datePartsIn(language, { weekday });
    return Array.from({ length: 7 }, (_, at) =>
      nameIn(parts(Date.UTC(2026, 2, at + 1)), "weekday"),
    );
  };
  return {
    months: months({ month: "long" }),
    daysOfMonths: months({ month: "long", day: "numeric" }),
    shortMonths: months({ month: "short" }),
    weekdays: weekdays("long"),
    shortWeekdays: weekdays("short"),
  };
}

function nameIn(parts: readonly Intl.DateTimeFormatPart[], wanted: "month" | "weekday"): string {
  return parts.find(({ type }) => type === wanted)!.value.replace(/\.$/, "");
}

/** In the calendar and with the digits that worksheets have. */
export function datePartsIn(
  language: string,
  options?: Intl.DateTimeFormatOptions,
): (time: number) => Intl.DateTimeFormatPart[] {
  const format = new Intl.DateTimeFormat(`${language}-u-ca-gregory-nu-latn`, {
    ...options,
    timeZone: "UTC",
  });
  return (time) =>
    format
      .formatToParts(time)
      .map((part) => ({ ...part, value: part.value.replace(/[\u200e\u200f]/g, "") }));
}
