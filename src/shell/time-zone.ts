// Some systems name the time zone by its file, as in TZ=:/etc/localtime. Neither the browser nor
// this process reads that: the window would show the hours of Greenwich, and nobody would be told.

/** For this process, and all programs that are started later. */
export function nameTimeZone() {
  const file = /^:?(\/.*)/.exec(process.env.TZ ?? "")?.[1];
  if (!file) return;
  const name = /\/zoneinfo\/(.+)/.exec(file)?.[1];
  if (name) process.env.TZ = name;
  else delete process.env.TZ; // the system's own
}
