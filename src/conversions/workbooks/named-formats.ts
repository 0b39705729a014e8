// What Excel calls number formats in web pages and in XML.

import { builtinNumberFormatCode } from "../../workbook/formats/builtin-codes";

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
