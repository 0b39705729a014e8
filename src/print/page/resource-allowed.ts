// What the window of one print job may load: its own addresses and pictures within the page.
// What the browser shows PDF files with is the shell's business.

export function printResourceAllowed(
  url: string,
  sourceUrl: string,
  pdfUrl: string,
  runtimeUrl: string | undefined, // of paginated pages only
  fontUrls: Iterable<string>,
): boolean {
  if (url.startsWith("data:image/")) return true;
  return [sourceUrl, pdfUrl, runtimeUrl, ...fontUrls].includes(url);
}
