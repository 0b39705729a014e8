// How pages write when something happened: as people do in the country of the system, and by the
// clocks of the place where the computer is now.

/** The moment at which clocks in UTC show what the local ones show now. */
export function inUtc(time: Date | number): Date {
  const date = new Date(time);
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
}

type WeekInfo = { firstDay: number }; // 1 is Monday, 7 Sunday

/** The day with which weeks begin there, counted from Sunday. */
export const firstWeekday = readFirstWeekday();

function readFirstWeekday(): number {
  // Older browsers have it as a value, newer ones as a function.
  const locale: Intl.Locale & { weekInfo?: WeekInfo; getWeekInfo?(): WeekInfo } = new Intl.Locale(
    new Intl.DateTimeFormat().resolvedOptions().locale,
  );
  const { firstDay = 7 } = locale.getWeekInfo?.() ?? locale.weekInfo ?? {};
  return firstDay % 7;
}

type LocalFormat = { format: (time: Date | number) => string };

/**
 * A format of the browser's own would stay in the zone in which the window was opened, wherever
 * the computer goes.
 */
export function localFormat(options: Intl.DateTimeFormatOptions): LocalFormat {
  const { format } = new Intl.DateTimeFormat(undefined, { ...options, timeZone: "UTC" });
  return { format: (time) => format(inUtc(time)) };
}

export const day = localFormat({ dateStyle: "medium" });

export const dateAndTime = localFormat({ dateStyle: "medium", timeStyle: "short" });

/** With seconds, for what may have happened several times within a minute. */
export const dateAndExactTime = localFormat({ dateStyle: "medium", timeStyle: "medium" });
