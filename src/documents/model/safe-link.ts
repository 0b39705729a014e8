// The only links that documents and comments carry: HTTPS and email addresses, and never
// with a login in them.

export const longestLink = 2_000; // characters

export function parseUrl(text: string): URL | undefined {
  try {
    return new URL(text);
  } catch {
    return undefined;
  }
}

/**
 * Browsers take "https://my site" for an address and write "my%20site" for its host. No
 * other program does, and a document with such a link could not be saved.
 */
export function isSafeLink(url: URL): boolean {
  return (
    !url.host.includes("%") &&
    (url.protocol === "https:" || url.protocol === "mailto:") &&
    url.username === "" &&
    url.password === ""
  );
}
