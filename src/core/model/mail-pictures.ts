// The remote pictures of a letter. The server has taken their addresses out of reach of any
// browser: that of an <img> stands in `data-remote-src`, and those of backgrounds in one list.

/** Of one letter. */
export const mostPictures = 100;
const longestAddress = 4_000; // in UTF-16 units

/** Addresses are compared as they are written, so nothing in them may be put in order. */
export function isPictureAddress(value: unknown): value is string {
  return typeof value === "string" && value.length <= longestAddress && /^https:\/\//i.test(value);
}

/** What `data-mail-images` holds. Styles name each by its position, so gaps keep theirs. */
export function backgroundPictures(list: string): (string | undefined)[] {
  let entries: unknown;
  try {
    entries = JSON.parse(list);
  } catch {
    return []; // a stranger wrote it
  }
  if (!Array.isArray(entries)) return [];
  return entries
    .slice(0, mostPictures)
    .map((entry) => (isPictureAddress(entry) ? entry : undefined));
}
