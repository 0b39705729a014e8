// Checks the note of a cell.

import { isPlainText, isRecord } from "./checks";

export const longestNoteAuthor = 120;
export const longestNote = 10_000;

/** An absent note passes. One sentence serves every fault, a too long text included. */
export function validateCellNote(note: unknown): void {
  if (note === undefined) return;
  if (
    !isRecord(note) ||
    !isWritten(note.author, longestNoteAuthor) ||
    !isWritten(note.text, longestNote)
  )
    throw new Error("Enter a note and an author name (up to 120 characters).");
}

function isWritten(value: unknown, most: number): boolean {
  return (
    typeof value === "string" && value.length <= most && value.trim() !== "" && isPlainText(value)
  );
}
