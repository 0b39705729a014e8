/** What the server calls a letter or one of its files. It becomes part of a request's path. */
export function isMailId(value: unknown): value is string {
  return typeof value === "string" && /^[A-Za-z0-9-]{1,80}$/.test(value);
}
