import { utf8Length } from "../../core/model/text/text-length";

const largestPage = 12 * 1024 * 1024; // bytes

export function checkPageSize(html: string): void {
  checkLength(html.length);
  checkLength(utf8Length(html));
}

/**
 * For a page in the making, which has at least as many bytes as characters. A worksheet with
 * one value far down would otherwise fill the memory with empty cells.
 */
export function checkLength(length: number): void {
  if (length > largestPage)
    throw new Error("Print output is too large. Choose a smaller selection.");
}
