// Decodes texts in the old code pages that Office files still name. The platform's
// own decoders get windows-1252, Korean, Chinese and other pages wrong.

import { TextDecoder as StandardDecoder } from "@exodus/bytes/encoding.js";

type OfficeTextDecoder = { decode(bytes: Uint8Array): string };

/**
 * A decoder for an encoding by any of its usual names. It fails on malformed bytes;
 * windows-1252, under which Latin-1 and ASCII also go, has none.
 */
export function officeTextDecoder(label: string): OfficeTextDecoder {
  return new StandardDecoder(label, { fatal: true });
}
