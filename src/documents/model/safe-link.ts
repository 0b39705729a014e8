// The only links that documents and comments carry: HTTPS and email addresses, and never
// with a login in them. The page and the main process both ask here, and what one of them
// takes the other must take, too, or a document could no longer be saved.

import { parseUrl } from "../../core/model/parse-url";

export const longestLink = 2_000; // characters

/** HTTPS up to the path or port, with a host of nothing but what a host may hold. */
const plainHost = /^(https:[/\\]*)([^\x00-\x20\x7f\s#%/:<>?@[\\\]^|]+)(?=[/\\?#:]|$)/i;

/**
 * Which hosts there are beyond ASCII, such as "münchen.de" or "xn--mnchen-3ya.de", changes with
 * each version of Unicode and from program to program. So nobody is asked about them.
 */
function withoutDisputedHost(text: string): string {
  return text.replace(plainHost, (whole, start: string, host: string) =>
    /xn--|[^\x00-\x7f]/i.test(host) ? `${start}host` : whole,
  );
}

/**
 * Browsers take "https://my site" for an address and write "my%20site" for its host. No
 * other program does.
 */
const hasEscapedHost = (text: string) => /^\s*https:[/\\]*[^/\\?#]*%/i.test(text);

export function isSafeLink(text: string): boolean {
  const url = parseUrl(withoutDisputedHost(text));
  return (
    url !== undefined &&
    !url.host.includes("%") &&
    !hasEscapedHost(text) &&
    (url.protocol === "https:" || url.protocol === "mailto:") &&
    url.username === "" &&
    url.password === ""
  );
}

/** The one form that the URL standard gives a link. Nothing for what is none. */
export function normalLink(text: string): string | undefined {
  const href = parseUrl(text)?.href;
  // One that another program has brought into this form stays as it is.
  return href ?? (isSafeLink(text) && /^https:\/\/[!-~]+$/.test(text) ? text : undefined);
}
