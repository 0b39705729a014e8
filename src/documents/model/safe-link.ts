// The only links that documents and comments carry: HTTPS and email addresses, and never
// with a login in them. The page and the main process both ask here, and what one of them
// takes the other must take, too, or a document could no longer be saved.

import { parseLink } from "../../core/model/parse-link";

export const longestLink = 2_000; // characters

/**
 * Browsers take "https://my site" for an address and write "my%20site" for its host. No
 * other program does.
 */
const hasEscapedHost = (text: string) => /^\s*https:[/\\]*[^/\\?#]*%/i.test(text);

export function isSafeLink(text: string): boolean {
  const url = parseLink(text);
  return (
    url !== undefined &&
    !url.host.includes("%") &&
    !hasEscapedHost(text) &&
    (url.protocol === "https:" || url.protocol === "mailto:") &&
    url.username === "" &&
    url.password === ""
  );
}
