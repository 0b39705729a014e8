// Decides which number format codes the application accepts.

import { formatExcelCode } from "./format-excel-code";
import { Recent } from "./recent";

export const longestFormatCode = 256; // UTF-16 code units
const mostSections = 4;

const accepted = new Recent<true>();
const trialValues = [0, 1234.567, -1234.567, "Text"];

/** Gives the code back unchanged, or fails with the sentence for the person who wrote it. */
export function validateNumberFormatCode(code: unknown): string {
  if (
    typeof code !== "string" ||
    !code ||
    code.length > longestFormatCode ||
    /[\0-\x1f\x7f]/.test(code)
  )
    throw new Error("Use an Excel number format code of 1–256 characters.");
  if (accepted.has(code)) return code;

  checkStructure(code);
  try {
    for (const value of trialValues) formatExcelCode(code, value);
  } catch {
    throw new Error("This number format code is not supported.");
  }
  accepted.store(code, true);
  return code;
}

/** For codes from files, whose values are there all the same: nothing for one that fails. */
export function acceptedNumberFormatCode(code: string): string | undefined {
  try {
    return validateNumberFormatCode(code);
  } catch {
    return undefined;
  }
}

function checkStructure(code: string): void {
  let inQuotes = false;
  let inBrackets = false;
  let sections = 1;

  for (let position = 0; position < code.length; position++) {
    const character = code[position];
    if (/[\\_*]/.test(character)) {
      position += 1;
      if (position === code.length) throw new Error("A format escape needs a following character.");
    } else if (character === '"') {
      inQuotes = !inQuotes;
    } else if (inQuotes) {
      continue;
    } else if (character === "[" || character === "]") {
      if (inBrackets === (character === "[")) throw new Error("Invalid format brackets.");
      inBrackets = !inBrackets;
    } else if (character === ";" && !inBrackets) {
      sections += 1;
      if (sections > mostSections) throw new Error("Use at most four number format sections.");
    }
  }
  if (inQuotes || inBrackets) throw new Error("Close the format quotes and brackets.");
}
