import type { RichDocument } from "../../../documents/model/rich-document";
import { documentTextCopy, largestTextCopy } from "./document-text-copy";

/** The text copy as a file for text editors: UTF-8 with the line ends that all of them know. */
export function writeText(model: RichDocument): Uint8Array {
  const text = documentTextCopy(model, { maxCharacters: largestTextCopy });
  return Buffer.from(text.slice(0, -1).replace(/[\v\r]/g, "\r\n"));
}
