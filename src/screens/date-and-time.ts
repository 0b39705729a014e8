// How pages write when something happened: as people do in the country of the system.

export const dateAndTime = new Intl.DateTimeFormat(undefined, {
  dateStyle: "medium",
  timeStyle: "short",
});

/** With seconds, for what may have happened several times within a minute. */
export const dateAndExactTime = new Intl.DateTimeFormat(undefined, {
  dateStyle: "medium",
  timeStyle: "medium",
});
