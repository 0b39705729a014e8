// Why the text of a PDF can't be had, for people and, as a code, for programs.

const sentences = {
  PDF_INVALID: "This PDF could not be read safely.",
  PDF_PASSWORD: "Password-protected PDFs are not supported. Open an unprotected copy instead.",
  PDF_LIMIT: "This PDF exceeds the text import limit.",
  PDF_EMPTY: "No readable text was found. Scanned PDFs need OCR.",
  PDF_CANCELLED: "PDF import cancelled.",
  PDF_BUSY: "Wait for the current PDF import or cancel it.",
  PDF_UNAVAILABLE:
    "PDF text import requires the local process memory limiter. Other file formats remain available.",
  PDF_TIMEOUT: "PDF import took too long. The original file is unchanged.",
};

export type PdfErrorCode = keyof typeof sentences;

export class PdfError extends Error {
  constructor(readonly code: PdfErrorCode) {
    super(sentences[code]);
  }
}

/** Codes come from a program that has read a stranger's file: an unknown one says only that. */
export function pdfError(code: unknown): PdfError {
  return new PdfError(isPdfErrorCode(code) ? code : "PDF_INVALID");
}

function isPdfErrorCode(code: unknown): code is PdfErrorCode {
  return typeof code === "string" && Object.hasOwn(sentences, code);
}
