// The error values that a cell may store, and their numbers in macros and in binary
// workbooks. "#CIRCULAR!" is none of them: it arises only while calculating.

const codes = new Map([
  ["#NULL!", 2000],
  ["#DIV/0!", 2007],
  ["#VALUE!", 2015],
  ["#REF!", 2023],
  ["#NAME?", 2029],
  ["#NUM!", 2036],
  ["#N/A", 2042],
]);
const texts = new Map([...codes].map(([text, code]) => [code, text]));

export function isWorksheetError(value: unknown): value is string {
  return value === "#CALC!" || codes.has(value as string);
}

/**
 * The error that files and macros know for one of ours. They have none for a formula that
 * can't be calculated here.
 */
export function knownError(value: unknown): unknown {
  return value === "#ERROR!" ? "#VALUE!" : value;
}

/** None for "#CALC!". */
export function worksheetErrorCode(text: string): number | undefined {
  return codes.get(text);
}

export function worksheetErrorText(code: number): string | undefined {
  return texts.get(code);
}
