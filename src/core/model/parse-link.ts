// Links that a browser shall open. Which hosts there are beyond ASCII, such as "münchen.de" or
// "xn--mnchen-3ya.de", changes with each version of Unicode and from program to program. So
// nobody is asked about them.

import { parseUrl } from "./parse-url";

/** HTTP up to the path or port, with a host of nothing but what a host may hold. */
const plainHost = /^(https?:[/\\]*)([^\x00-\x20\x7f\s#%/:<>?@[\\\]^|]+)(?=[/\\?#:]|$)/i;

/** Gives "host" for a disputed one. Nothing for a text that is no link. */
export function parseLink(text: string): URL | undefined {
  const undisputed = text.replace(plainHost, (whole, start: string, host: string) =>
    /xn--|[^\x00-\x7f]/i.test(host) ? `${start}host` : whole,
  );
  return parseUrl(undisputed);
}

/** The one form that the URL standard gives a link. Nothing for what is none. */
export function normalLink(text: string): string | undefined {
  const href = parseUrl(text)?.href;
  // One that another program has brought into this form stays as it is.
  return href ?? (parseLink(text) && /^https?:\/\/[!-~]+$/.test(text) ? text : undefined);
}
