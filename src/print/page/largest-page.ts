import { utf8Length } from "../../core/model/text-length";

const largestPage = 12 * 1024 * 1024; // bytes

/**
 * Also for pages in the making: a worksheet with one value far down would otherwise fill the
 * memory with empty cells.
 */
export function checkPageSize(html: string, before = 0): void {
  if (before + html.length > largestPage || before + utf8Length(html) > largestPage)
    throw new Error("Print output is too large. Choose a smaller selection.");
}
