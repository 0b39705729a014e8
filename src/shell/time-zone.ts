// In which time zone this process lives. Some systems name it by its file, as in
// TZ=:/etc/localtime. Neither the browser nor this process reads that: the window would show the
// hours of Greenwich, and nobody would be told. And who travels sets another one while the
// application runs. The window follows by itself, but this process only when it looks again.

const timeBetweenLooks = 10_000; // ms

/** For this process, and all programs that are started later. */
export function followTimeZone() {
  nameTimeZone();
  setInterval(nameTimeZone, timeBetweenLooks).unref();
}

export function nameTimeZone() {
  const { TZ } = process.env;
  const file = /^:?(\/.*)/.exec(TZ ?? "")?.[1];
  if (TZ !== undefined && !file) return;
  const name = /\/zoneinfo\/(.+)/.exec(file ?? "")?.[1];
  if (name) process.env.TZ = name;
  else delete process.env.TZ; // the system's own, which this looks up, also where there was none
}
