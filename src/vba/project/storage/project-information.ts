// What the first records of a project's `dir` stream tell about the project itself.

import { definedConstants, type CompilerConstants } from "../../project-rules";
import { decoder, decodeUtf16, unsupportedCodePage } from "./code-pages";
import { kinds, recordHeader } from "./directory";

const largestRecord = 1024 * 1024;
const longestConstants = 1015; // bytes in the code page

/** Those that may stand before the code page. */
const beforeCodepage = [0x01, 0x02, 0x14, 0x4a];

/**
 * The kinds that `constantsText` walks over. Any other kind ends its walk without an error. The
 * Unicode constants are left out because they are read only together with the constants before
 * them.
 */
const information = new Set([
  ...beforeCodepage,
  ...[0x04, 0x05, 0x06, 0x07, 0x08, 0x3d, 0x40],
  ...[kinds.codepage, kinds.version, kinds.constants],
]);

type InformationRecord = { kind: number; size: number; start: number; end: number };

/** Nothing where there is no room for one more record. */
function recordAt(dir: Buffer, at: number): InformationRecord | undefined {
  // Only the header is sure to lie within `dir`. `end` may point behind it, so callers check it
  // before they read the data.
  const start = at + recordHeader;
  if (start > dir.length) return undefined;
  const size = dir.readUInt32LE(at + 2);
  return { kind: dir.readUInt16LE(at), size, start, end: start + size };
}

export function projectCodepage(dir: Buffer): number {
  let record = recordAt(dir, 0);
  // A skipped record that reaches beyond the stream needs no check here: the next `recordAt` then
  // finds no room, and the code page counts as missing.
  while (record && beforeCodepage.includes(record.kind) && record.size <= 8)
    record = recordAt(dir, record.end);
  if (record?.kind !== kinds.codepage || record.end > dir.length) throw unsupportedCodePage("none");
  if (record.size !== 2) throw new Error("Invalid VBA code page.");
  // The bytes e4 04 give 0x04e4, which is 1252.
  return dir.readUInt16LE(record.start);
}

export function readVbaProjectConstants(dir: Buffer, codepage: number): CompilerConstants {
  const text = constantsText(dir, codepage);
  return definedConstants(text ?? "", {
    unreadable: "Unsupported VBA project compilation constant.",
    repeated: () => "Duplicate VBA project compilation constant.",
  });
}

/** Nothing in a project without constants. */
function constantsText(dir: Buffer, codepage: number): string | undefined {
  let text: string | undefined;
  let record = recordAt(dir, 0);
  while (record && information.has(record.kind)) {
    let { end } = record;
    if (record.size > largestRecord || end > dir.length)
      throw new Error("Invalid VBA project information record.");
    // Such a record takes 6 + 4 + 2 = 12 bytes. Without the two extra ones the next record would
    // be read from the wrong place.
    if (record.kind === kinds.version) {
      end += 2; // its size leaves out the last two bytes
      if (record.size !== 4 || end > dir.length) throw new Error("Invalid VBA project version.");
    }
    if (record.kind === kinds.constants) {
      // The Unicode form must follow at once. Both are consumed in one step, and a second pair is
      // refused even if the first was empty.
      const unicode = recordAt(dir, end);
      if (
        text !== undefined ||
        record.size > longestConstants ||
        unicode?.kind !== kinds.constantsUnicode
      )
        throw new Error("Invalid VBA project compilation constants.");
      text = textOfBoth(dir, record, unicode, codepage);
      end = unicode.end;
    }
    // `end` lies at least one header further on, so the walk comes to an end even with records of
    // size 0.
    record = recordAt(dir, end);
  }
  return text;
}

/** The constants stand there twice, the second time in UTF-16. */
function textOfBoth(
  dir: Buffer,
  record: InformationRecord,
  unicode: InformationRecord,
  codepage: number,
): string {
  // At most 2,030 bytes, two for each of the 1,015 allowed in the code page. The end is checked
  // here because `recordAt` doesn't do it.
  if (unicode.size > 2 * longestConstants || unicode.size % 2 !== 0 || unicode.end > dir.length)
    throw new Error("Invalid VBA project Unicode constants.");
  const text = decoder(codepage)(dir.subarray(record.start, record.end));
  // Neither form is preferred: if they differ, it is unclear which constants hold, and the project
  // is refused.
  if (text !== decodeUtf16(dir.subarray(unicode.start, unicode.end)) || text.includes("\0"))
    throw new Error("VBA project constants encodings do not match.");
  return text;
}
