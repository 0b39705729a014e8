// Texts that name people and hold plain comments.

import { isCleanText } from "../model/text-controls";

const longestAuthor = 120;

export function cleanText(value: unknown, longest: number): value is string {
  return isCleanText(value) && value.length <= longest;
}

export function isAuthor(value: unknown): value is string {
  return cleanText(value, longestAuthor) && value.trim() !== "";
}

/** Initials may be empty, and hold no control character at all. */
export function isInitials(value: unknown): value is string {
  return cleanText(value, longestAuthor) && !/[\t\n\r]/.test(value);
}
