const escapes: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};
const special = /[&<>"']/g;

/** A value as HTML text or as part of an attribute. Absent ones give the empty text. */
export function htmlEscape(value: unknown): string {
  return value == null ? "" : String(value).replace(special, (character) => escapes[character]);
}

/** What `pre` begins with. A browser drops a line feed there, as if it only laid out the file. */
export function preText(html: string): string {
  return html.startsWith("\n") ? `\n${html}` : html;
}
