// Single-file web documents: a web page packed as a mail message, mostly with its
// pictures beside it. Reading takes the page out and leaves everything else.

import { decodeWebPage } from "./decode-web-page";

const mebibyte = 1024 * 1024;
const largestFile = 10 * mebibyte;
/**
 * Base64 turns 7 MiB into 9,786,712 characters, and the line ends add about 257,000 more, which is
 * still under 10,485,760.
 */
const largestPage = 7 * mebibyte; // packed it stays below the largest file
const mostParts = 100; // in one part, and in the whole file
const deepestPart = 4; // the message itself has depth 0
const longestHeaders = 16_384; // characters
const longestBoundary = 70;

const lineFeed = 0x0a;
const carriageReturn = 0x0d;
const equalsSign = 0x3d;

const encodings = ["utf-8", "utf8", "windows-1252", "iso-8859-1", "us-ascii", "utf-16le"];

/** The first web page in the file, as UTF-8. */
export function readMhtml(bytes: Uint8Array): Uint8Array {
  if (!(bytes instanceof Uint8Array) || bytes.length > largestFile)
    throw new Error("Open a single-file web document up to 10 MiB.");
  // A view of the caller's memory, not a copy. The parts cut from it below are views as well.
  const message = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  // The counter is an object because all levels of the recursion add to the same one.
  const page = findPage(message, 0, { parts: 0 });
  // An empty page is an empty string and passes; undefined alone means that no page was found.
  if (page === undefined)
    throw new Error("This single-file web document has no supported HTML body.");
  return Buffer.from(page);
}

/**
 * Bytes are packed as they are under a header that says UTF-8, so the caller has to pass UTF-8. A
 * string is encoded here, and the limit counts its bytes, not its characters.
 */
export function writeMhtml(page: Uint8Array | string): Uint8Array {
  const bytes = Buffer.from(page);
  if (bytes.length > largestPage) throw new Error("Export a single-file web document up to 7 MiB.");
  // The first empty string ends the headers and the last one ends the final line. An empty page
  // matches nothing, so it gets one empty line as its body.
  const lines = [
    "MIME-Version: 1.0",
    "Content-Type: text/html; charset=utf-8",
    "Content-Transfer-Encoding: base64",
    "Content-Location: file:///Tamwick-document.html",
    "",
    ...(bytes.toString("base64").match(/.{1,76}/g) ?? [""]),
    "",
  ];
  return Buffer.from(lines.join("\r\n"), "latin1");
}

/** The text of the first web page in a part, at any depth. */
function findPage(part: Buffer, depth: number, seen: { parts: number }): string | undefined {
  // Counted before the part is looked at, so pictures, attachments and the multipart containers
  // use up the bound too.
  seen.parts += 1;
  if (seen.parts > mostParts || depth > deepestPart)
    throw new Error("This single-file web document is too complex.");
  const { headers, body } = splitPart(part);
  const contentType = headers.get("content-type") ?? "";
  const type = contentType.split(";")[0]!.trim().toLowerCase();
  // This comes before the type is looked at: an attached web page is not the page, and an attached
  // multipart is skipped with all it holds.
  if (/^attachment\s*(;|$)/i.test(headers.get("content-disposition") ?? "")) return undefined;
  if (type === "text/html")
    return decodePage(body, contentType, headers.get("content-transfer-encoding"));
  if (!type.startsWith("multipart/")) return undefined;
  // Depth first, in the order of the file. The search stops at the first page, so the headers of
  // later parts are not checked, while an error in an earlier part ends the reading.
  for (const inner of partsOf(body, parameter(contentType, "boundary"))) {
    const page = findPage(inner, depth + 1, seen);
    if (page !== undefined) return page;
  }
  return undefined;
}

function splitPart(part: Buffer): { headers: Map<string, string>; body: Buffer } {
  // In latin1 one character is one byte, so an index in this text is also an offset in the part.
  // The four extra characters let a separator be seen that starts right at the limit.
  const start = part.toString("latin1", 0, longestHeaders + "\r\n\r\n".length);
  const end = /\r?\n\r?\n/.exec(start);
  // A separator of two bare line feeds can fit in the slice and still start beyond the limit, so
  // its place is checked too.
  if (!end || end.index > longestHeaders)
    throw new Error("Invalid single-file web document headers.");
  const headers = new Map<string, string>();
  // Continued lines are joined before the split; otherwise the second half of a folded header
  // would be refused for its missing colon.
  const unfolded = start.slice(0, end.index).replace(/\r?\n[ \t]+/g, " ");
  for (const line of unfolded.split(/\r?\n/)) {
    const colon = line.indexOf(":");
    if (colon < 1) throw new Error("Invalid MIME header.");
    const name = line.slice(0, colon).toLowerCase();
    // Names are in lower case here, so "Content-Type" and "CONTENT-TYPE" collide. A map would
    // silently keep the later one.
    if (headers.has(name)) throw new Error("Duplicate MIME header.");
    headers.set(name, line.slice(colon + 1).trim());
  }
  return { headers, body: part.subarray(end.index + end[0].length) };
}

/** A parameter of a header's value, such as the charset of a content type. */
function parameter(value: string, name: "boundary" | "charset"): string {
  // The name must stand at the start or after a semicolon, so "xcharset=a" gives nothing. A quoted
  // value may hold spaces and semicolons; a bare one ends at the first of them.
  const pattern = new RegExp(`(?:^|;)\\s*${name}\\s*=\\s*(?:"([^"\\r\\n]*)"|([^;\\s]+))`, "i");
  const found = pattern.exec(value);
  return found?.[1] ?? found?.[2] ?? "";
}

/** The parts between the lines that hold nothing but the boundary. */
function partsOf(body: Buffer, boundary: string): Buffer[] {
  if (boundary === "" || boundary.length > longestBoundary || /[\r\n]/.test(boundary))
    throw new Error("Invalid MIME boundary.");
  const delimiter = `--${boundary}`;
  const find = (from: number) => body.indexOf(delimiter, from, "latin1");
  const parts: Buffer[] = [];
  // Undefined until the first delimiter, so the text before it, meant for people, is dropped.
  let start: number | undefined;
  for (let at = find(0), next = 0; at >= 0 && parts.length <= mostParts; at = find(next)) {
    // Without a further line feed the search gives -1, the sum is 0, and the line reaches to the
    // end of the body.
    next = body.indexOf("\n", at) + 1 || body.length;
    // The delimiter counts at the start of a line alone. With the boundary "b", a line "--b1" is
    // found as well but differs from the delimiter below, so it stays content.
    const isWholeLine = at === 0 || body[at - 1] === lineFeed;
    const line = isWholeLine ? body.toString("latin1", at, next).trimEnd() : "";
    const isLast = line === `${delimiter}--`;
    if (!isLast && line !== delimiter) continue;
    if (start !== undefined) parts.push(withoutLastBreak(body.subarray(start, at)));
    // The closing line returns the parts unless there are too many. Then the loop ends by its own
    // condition and the error below is thrown, as it is when no closing line comes.
    if (isLast && parts.length <= mostParts) return parts;
    start = next;
  }
  throw new Error("Incomplete or oversized MIME document.");
}

/** The last line end before a boundary belongs to the boundary. */
function withoutLastBreak(lines: Buffer): Buffer {
  // A delimiter starts a line, so what precedes it ends in a line feed, with or without a carriage
  // return. Between two adjacent delimiters there is nothing, and the end of -1 leaves it empty.
  return lines.subarray(0, lines.length - (lines.at(-2) === carriageReturn ? 2 : 1));
}

function decodePage(body: Buffer, contentType: string, transferEncoding = ""): string {
  const encoding = parameter(contentType, "charset").toLowerCase() || "utf-8";
  if (!encodings.includes(encoding)) throw new Error("Unsupported web document text encoding.");
  // The transfer encoding is undone first, because the charset describes the bytes beneath it.
  return decodeWebPage(transferredBytes(body, transferEncoding.toLowerCase()), encoding);
}

function transferredBytes(body: Buffer, encoding: string): Buffer {
  switch (encoding) {
    case "base64":
      return fromBase64(body);
    case "quoted-printable":
      return fromQuotedPrintable(body);
    case "":
    case "7bit":
    case "8bit":
    case "binary":
      return body;
    default:
      throw new Error("Unsupported MIME text encoding.");
  }
}

// Byte by byte: as text, megabytes of short lines would take a gigabyte.

function fromBase64(body: Buffer): Buffer {
  const letters = Buffer.alloc(body.length);
  let length = 0;
  for (const byte of body) if (!isBlank(byte)) letters[length++] = byte;
  const text = letters.toString("latin1", 0, length);
  // Buffer.from skips characters that it doesn't know instead of failing, so the text is checked
  // first. Padding is taken off at the end alone: in "PH=+" the equals sign remains and is
  // refused.
  if (length % 4 !== 0 || /[^A-Za-z0-9+/]/.test(text.replace(/={1,2}$/, "")))
    throw new Error("Invalid MIME base64.");
  return Buffer.from(text, "base64");
}

function isBlank(byte: number): boolean {
  return byte === 0x20 || byte === 0x09 || byte === carriageReturn || byte === lineFeed;
}

/**
 * Each step reads at least one byte and writes at most one, so a buffer as long as the body is
 * enough.
 */
function fromQuotedPrintable(body: Buffer): Buffer {
  const decoded = Buffer.alloc(body.length);
  let length = 0;
  for (let at = 0; at < body.length; at += 1) {
    // Other bytes pass unchanged, line ends included. An equals sign before a line end is a soft
    // break: the index moves to the line feed and the loop steps past it.
    if (body[at] !== equalsSign) decoded[length++] = body[at]!;
    else if (isLineEnd(body, at + 1)) at = body.indexOf(lineFeed, at);
    else if (at === body.length - 1)
      break; // its line end belonged to the boundary
    else {
      const digits = body.toString("latin1", at + 1, at + 3);
      if (!/^[0-9a-f]{2}$/i.test(digits)) throw new Error("Invalid MIME quoted-printable.");
      decoded[length++] = parseInt(digits, 16);
      at += 2;
    }
  }
  return decoded.subarray(0, length);
}

/**
 * Takes CRLF or a line feed alone. Past the end the bytes are undefined, so the answer is false.
 */
function isLineEnd(bytes: Buffer, at: number): boolean {
  return bytes[bytes[at] === carriageReturn ? at + 1 : at] === lineFeed;
}
