import { officeTextDecoder } from "../core/office/office-text-decoder";

/** The text of a web page without its byte-order mark. */
export function decodeWebPage(bytes: Uint8Array, encoding = "utf-8"): string {
  try {
    return officeTextDecoder(encoding).decode(bytes);
  } catch {
    throw new Error(
      "The letters of this web page can’t be read. Save the page as UTF-8 and open it again. The original is unchanged.",
    );
  }
}
