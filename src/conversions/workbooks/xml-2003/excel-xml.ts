// What Excel 2003 XML calls its elements and number formats.

import { builtinNumberFormatCode } from "../../../workbook/formats/builtin-codes";

export const ss = "urn:schemas-microsoft-com:office:spreadsheet";
export const excel = "urn:schemas-microsoft-com:office:excel";

const builtin = (id: number) => builtinNumberFormatCode(id)!;

const namedFormats = new Map([
  ["General Number", "General"],
  ["General Date", builtin(22)],
  ["Long Date", "dddd, mmmm dd, yyyy"],
  ["Medium Date", builtin(15)],
  ["Short Date", builtin(14)],
  ["Long Time", builtin(19)],
  ["Medium Time", builtin(18)],
  ["Short Time", builtin(20)],
  ["Currency", builtin(8)],
  ["Euro Currency", "[$€-2] #,##0.00_);[Red]\\([$€-2] #,##0.00\\)"],
  ["Fixed", builtin(2)],
  ["Standard", builtin(4)],
  ["Percent", builtin(10)],
  ["Scientific", builtin(11)],
  ["Yes/No", '"Yes";"Yes";"No"'],
  ["True/False", '"True";"True";"False"'],
  ["On/Off", '"On";"On";"Off"'],
]);

/** The code of a format that a file names or spells out. Some begin with a language that nobody reads. */
export function formatCodeOf(written: string): string {
  return namedFormats.get(written) ?? written.replace(/^\[ENG\]/i, "");
}

/** Names that programs keep for themselves. Elsewhere they begin with "_xlnm.". */
export const builtinNames: ReadonlySet<string> = new Set([
  "Print_Area",
  "Print_Titles",
  "_FilterDatabase",
]);
