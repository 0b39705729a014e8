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

export function isSafeLink(url: URL): boolean {
  return (
    (url.protocol === "https:" || url.protocol === "mailto:") &&
    url.username === "" &&
    url.password === ""
  );
}
