// Checks the names of the parts in a package, so that each is a plain relative
// path and no two could mean the same part, whatever program reads them.

import { crc32 } from "node:zlib";
import { fail } from "../../model/fail";

const utf8Name = 0x0800; // flag of an entry
const longestName = 1024; // UTF-16 code units
const unsafeCharacters = /[\\:?#\x7f\0-\x1f]/;

type PartName = {
  name: string; // as stored, not percent-decoded
  key: string; // equal for two names that could mean one part
  directory: boolean;
};

export function partName(raw: Uint8Array, flags: number): PartName {
  const name = decodeName(raw, flags);
  if (name === "" || name.length > longestName || name.startsWith("/") || isUnsafe(name))
    fail(400, "Invalid Office archive path.");

  const plain = percentDecoded(name);
  const segments = plain.replace(/\/$/, "").split("/");
  if (
    isUnsafe(plain) ||
    plain.split("/").length !== name.split("/").length ||
    segments.some((segment) => segment === "" || segment === "." || segment === "..")
  )
    fail(400, "Invalid Office archive path.");
  return { name, key: aliasKey(name), directory: name.endsWith("/") };
}

/** Equal for names that differ only in letter case, percent-escapes or Unicode form. */
export function aliasKey(name: string): string {
  return percentDecoded(name).normalize("NFC").toLowerCase();
}

function decodeName(raw: Uint8Array, flags: number): string {
  if (flags & utf8Name) return strictUtf8(raw) ?? fail(400, "Invalid Office archive filename.");
  if (raw.some((byte) => byte > 0x7f)) fail(400, "This archive filename encoding is unsupported.");
  return Buffer.from(raw).toString("latin1");
}

function percentDecoded(name: string): string {
  if (!name.includes("%")) return name;
  try {
    return decodeURIComponent(name);
  } catch {
    return fail(400, "Invalid Office archive path encoding.");
  }
}

const isUnsafe = (name: string) => unsafeCharacters.test(name);

const zip64 = 0x0001;
const encryption = 0x9901;
const unicodePath = 0x7075;

/** Checks the extra fields of one header. A second name in them must agree with the first. */
export function extraFields(
  bytes: Buffer,
  start: number,
  length: number,
  rawName: Uint8Array,
  name: string,
): void {
  const end = start + length;
  const seen = new Set<number>();
  for (let at = start; at < end;) {
    if (end - at < 4) fail(400, "Truncated Office archive extra field.");
    const id = bytes.readUInt16LE(at);
    const dataEnd = at + 4 + bytes.readUInt16LE(at + 2);
    if (dataEnd > end || seen.has(id)) fail(400, "Invalid Office archive extra field.");
    seen.add(id);
    if (id === zip64 || id === encryption)
      fail(400, "ZIP64 or encrypted Office archives are unsupported.");
    if (id === unicodePath) checkUnicodePath(bytes.subarray(at + 4, dataEnd), rawName, name);
    at = dataEnd;
  }
}

function checkUnicodePath(field: Buffer, rawName: Uint8Array, name: string) {
  const isIntact = field.length >= 5 && field[0] === 1 && field.readUInt32LE(1) === crc32(rawName);
  const unicodeName = isIntact ? strictUtf8(field.subarray(5)) : undefined;
  if (unicodeName === undefined) fail(400, "Invalid Unicode archive path.");
  if (unicodeName !== name) fail(400, "Conflicting Office archive paths.");
}

const utf8 = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });

function strictUtf8(bytes: Uint8Array): string | undefined {
  try {
    return utf8.decode(bytes);
  } catch {
    return undefined;
  }
}
