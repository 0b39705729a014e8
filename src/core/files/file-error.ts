// A failure that the rest of the application tells apart by its code. The
// sentence is for the person at the screen.

export type FileErrorCode = "FILE_CHANGED" | "EXTERNAL_CHANGE" | "FOLDER_GONE";

export function fileError(code: FileErrorCode, message: string): Error & { code: FileErrorCode } {
  return Object.assign(new Error(message), { code });
}
