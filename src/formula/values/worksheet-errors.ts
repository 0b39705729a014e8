// The error values of worksheets. Inside a calculation they travel as exceptions
// whose message is the error text; where a formula ends they become its value.

const errors = [
  "#REF!",
  "#DIV/0!",
  "#VALUE!",
  "#NAME?",
  "#N/A",
  "#NUM!",
  "#NULL!",
  "#CALC!",
  "#CIRCULAR!",
] as const;

export type WorksheetError = (typeof errors)[number];

/** A failure with one of these messages is a worksheet error. "#ERROR!" is none. */
const worksheetError: ReadonlySet<string> = new Set(errors);

export function isWorksheetErrorText(text: unknown): text is WorksheetError {
  return typeof text === "string" && worksheetError.has(text);
}

// Errors are ordinary results and are raised by the thousand, so each has one
// object that is made once: collecting a stack costs more than most formulas.
const failures = new Map<string, Error>();

/** Ends the function or expression being calculated with this error. */
export function failWith(error: WorksheetError): never {
  throw worksheetFailure(error);
}

/** The exception that stands for a worksheet error, for those who throw it later. */
export function worksheetFailure(error: string): Error {
  let failure = failures.get(error);
  if (!failure) {
    failure = Object.freeze(new Error(error));
    if (worksheetError.has(error)) failures.set(error, failure);
  }
  return failure;
}

/** The text of a caught failure: a worksheet error, or a plain sentence. */
export function failureText(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}
