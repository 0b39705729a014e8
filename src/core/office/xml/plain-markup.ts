// Reads XML in the plain form in which programs write nearly all of it, several times as
// fast as a parser that has to expect everything. It judges nothing: at the first thing
// that it doesn't know, a fault included, it stops, and the parser goes on from there.

type PlainAttribute = { name: string; value: string };

type MarkupReader<Attribute extends PlainAttribute> = {
  attribute(name: string, value: string): Attribute;
  openTag(name: string, attributes: Attribute[]): void;
  closeTag(): void;
  text(text: string): void;
  /** May read the element that begins at a place by itself, and gives the place behind it. */
  element?: ((text: string, at: number) => number | undefined) | undefined;
};

/** How far the text was read, and the elements that are open there. */
type PlainMarkup = { end: number; open: string[] };

const nothing: PlainMarkup = { end: 0, open: [] };

const name = String.raw`[A-Za-z_][\w.-]*(?::[A-Za-z_][\w.-]*)?`;
const declaration =
  /^<\?xml version="1\.0"(?: encoding="[A-Za-z][\w.-]*")?(?: standalone="(?:yes|no)")? ?\?>/;
const startTag = new RegExp(`<(${name})((?: ${name}="[^"<\\t\\n\\r]*")*) ?(/?)>`, "y");

/** The declaration itself is for the caller. */
export function readPlainMarkup<Attribute extends PlainAttribute>(
  text: string,
  reader: MarkupReader<Attribute>,
): PlainMarkup {
  const start = declaration.exec(text)?.[0].length ?? 0;
  let at = text.indexOf("<", start);
  // What stands before the root, or behind it, is for the parser.
  if (at < 0 || !/^[ \t\r\n]*$/.test(text.slice(start, at))) return nothing;
  startTag.lastIndex = at;
  if (!startTag.test(text)) return nothing;
  if (at > start) reader.text(withLineFeeds(text.slice(start, at)));

  const open: string[] = [];
  for (;;) {
    if (text.charCodeAt(at + 1) === slash) {
      const end = at + 2 + open.at(-1)!.length;
      if (text.charCodeAt(end) !== greater || !text.startsWith(open.at(-1)!, at + 2)) break;
      reader.closeTag();
      open.pop();
      at = end + 1;
    } else {
      const behind = reader.element?.(text, at);
      if (behind !== undefined) at = behind;
      else {
        startTag.lastIndex = at;
        const tag = startTag.exec(text);
        const attributes = tag && readAttributes(tag[2]!, reader);
        if (!attributes) break;
        reader.openTag(tag[1]!, attributes);
        if (tag[3]) reader.closeTag();
        else open.push(tag[1]!);
        at = startTag.lastIndex;
      }
    }
    if (open.length === 0) break;
    const next = text.indexOf("<", at);
    if (next < 0) break;
    if (next > at) {
      const content = plainText(text.slice(at, next));
      if (content === undefined) break;
      reader.text(content);
      at = next;
    }
  }
  return { end: at, open };
}

const slash = 47;
const greater = 62;

/** Nothing where one is given twice. */
function readAttributes<Attribute extends PlainAttribute>(
  text: string,
  reader: MarkupReader<Attribute>,
): Attribute[] | undefined {
  const attributes: Attribute[] = [];
  for (let at = 1; at < text.length;) {
    const equals = text.indexOf("=", at);
    const end = text.indexOf('"', equals + 2);
    const name = text.slice(at, equals);
    const value = withoutEntities(text.slice(equals + 2, end));
    if (value === undefined || attributes.some((known) => known.name === name)) return undefined;
    attributes.push(reader.attribute(name, value));
    at = end + 2;
  }
  return attributes;
}

function plainText(text: string): string | undefined {
  return text.includes("]]>") ? undefined : withoutEntities(withLineFeeds(text));
}

function withLineFeeds(text: string): string {
  return text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text;
}

const entities: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

/** Nothing for a text with any but the usual five. */
export function withoutEntities(text: string): string | undefined {
  if (!text.includes("&")) return text;
  const parts = text.split("&");
  for (let at = 1; at < parts.length; at++) {
    const part = parts[at]!;
    const end = part.indexOf(";");
    const sign = end < 0 ? undefined : entities[part.slice(0, end)];
    if (sign === undefined) return undefined;
    parts[at] = sign + part.slice(end + 1);
  }
  return parts.join("");
}
