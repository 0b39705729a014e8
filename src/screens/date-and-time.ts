// How pages write when something happened: as people do in the country of the system, and by the
// clocks of the place where the computer is now.

/** The moment at which clocks in UTC show what the local ones show now. */
export function inUtc(time: Date | number): Date {
  const date = new Date(time);
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
}

type LocalFormat = { format: (time: Date | number) => string };

/**
 * A format of the browser's own would stay in the zone in which the window was opened, wherever
 * the computer goes. It is made when there is something to write: the first one takes a browser
 * 20 ms, for which the window would wait when it opens.
 */
export function localFormat(options: Intl.DateTimeFormatOptions): LocalFormat {
  let inZone: Intl.DateTimeFormat | undefined;
  return {
    format(time) {
      inZone ??= new Intl.DateTimeFormat(undefined, { ...options, timeZone: "UTC" });
      return inZone.format(inUtc(time));
    },
  };
}

export const day = localFormat({ dateStyle: "medium" });

export const dateAndTime = localFormat({ dateStyle: "medium", timeStyle: "short" });

/** With seconds, for what may have happened several times within a minute. */
export const dateAndExactTime = localFormat({ dateStyle: "medium", timeStyle: "medium" });
