// Small questions that the checks of a workbook ask of values whose type is only
// claimed: stored models come from strangers.

export { isRecord } from "../../core/model/is-record";

export function isNumberWithin(value: unknown, least: number, most: number): value is number {
  return typeof value === "number" && value >= least && value <= most;
}

export function isIntegerWithin(value: unknown, least: number, most: number): value is number {
  return Number.isInteger(value) && isNumberWithin(value, least, most);
}

const controlCharacter = /[\u0000-\u001f]/;
const controlCharacterInLines = /[\u0000-\u0008\u000b\u000c\u000e-\u001f]/;

/** A text of one line. Lengths count UTF-16 code units. */
export function isLine(value: unknown, most: number): value is string {
  return typeof value === "string" && value.length <= most && !controlCharacter.test(value);
}

/** Tabs and line breaks may stand in a text of several lines. */
export function isPlainText(text: string): boolean {
  return !controlCharacterInLines.test(text);
}
