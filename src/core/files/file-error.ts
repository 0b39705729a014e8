// A failure that the rest of the application tells apart by its code. The
// sentence is for the person at the screen.

type FileErrorCode = "FILE_CHANGED" | "EXTERNAL_CHANGE" | "FOLDER_GONE" | "NO_DRAFT";

export function fileError(
  code: FileErrorCode,
  message: string,
  options?: ErrorOptions,
): Error & { code: FileErrorCode } {
  return Object.assign(new Error(message, options), { code });
}
