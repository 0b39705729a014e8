// `URL.canParse` would ask the same, but after some thousand calls Node 20 refuses addresses
// with letters such as "ß".

/** Nothing for a text that is no address. */
export function parseUrl(text: string, base?: string | URL): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}
