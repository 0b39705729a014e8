// What a cell of an OpenDocument spreadsheet holds.

import {
  attribute,
  childrenNamed,
  descendants,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { isoDateNumber } from "../cells/date-number";
import type { GridValue } from "../grid-workbook";
import { ods } from "./open-document";

/** Of a formula cell, its last result, if it was calculated. */
export function cellValue(cell: XmlElement, date1904: boolean): GridValue {
  const type = attribute(cell, ods.office, "value-type");
  const isFormula = !!attribute(cell, ods.table, "formula");
  if (isFormula) {
    // Programs store the error's name as the text, beside an empty text or a zero.
    const shown = cellText(cell);
    if (isWorksheetError(shown)) return { type: "error", value: shown };
    if (/^Err:\d+$/.test(shown)) return { type: "error", value: "#VALUE!" };
  }
  const number = type && numberValue(cell, type, date1904);
  if (typeof number === "number" && Number.isFinite(number))
    return { type: "number", value: number };
  if (type === "boolean")
    return { type: "boolean", value: attribute(cell, ods.office, "boolean-value") === "true" };
  const text = attribute(cell, ods.office, "string-value") || cellText(cell);
  return text || (isFormula && type) || isEmptyText(cell)
    ? { type: "text", value: text }
    : { type: "blank" };
}

/** Whether a cell that shows nothing holds a text all the same. */
export function isEmptyText(cell: XmlElement): boolean {
  const isText =
    cell.local === "table-cell" &&
    attribute(cell, ods.office, "value-type") === "string" &&
    attribute(cell, ods.office, "string-value") === "";
  if (!isText) return false;
  const paragraphs = descendants(cell, ods.text, "p");
  const holdsMore = (paragraph: XmlElement) =>
    textContent(paragraph) !== "" ||
    ["s", "tab", "line-break"].some((name) => descendants(paragraph, ods.text, name).length > 0);
  return paragraphs.length <= 1 && !paragraphs.some(holdsMore);
}

// --- Numbers --------------------------------------------------------------------

function numberValue(cell: XmlElement, type: string, date1904: boolean): number | undefined {
  switch (type) {
    case "float":
    case "percentage":
    case "currency": {
      const text = attribute(cell, ods.office, "value");
      return text === "" ? undefined : Number(text);
    }
    case "date":
      return isoDateNumber(attribute(cell, ods.office, "date-value"), date1904);
    case "time":
      return timeNumber(attribute(cell, ods.office, "time-value"));
    default:
      return undefined;
  }
}

const duration = /^(-?)P(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?(?:(\d+(?:\.\d*)?)S)?)?$/;

function timeNumber(text: string): number | undefined {
  const parts = duration.exec(text);
  if (!parts) return undefined;
  const [days = 0, hours = 0, minutes = 0, seconds = 0] = parts
    .slice(2)
    .map((digits) => Number(digits ?? 0));
  const number = days + (hours * 3_600 + minutes * 60 + seconds) / 86_400;
  return parts[1] ? -number : number;
}

// --- Texts ------------------------------------------------------------------------

const longestText = 100_000; // characters; a longer one is refused when the workbook is complete

function cellText(cell: XmlElement): string {
  let text = "";
  for (const [index, paragraph] of childrenNamed(cell, ods.text, "p").entries()) {
    if (text.length > longestText) break;
    text += (index > 0 ? "\n" : "") + paragraphText(paragraph);
  }
  return text;
}

/** Line breaks in the file are layout. Blanks are not: LibreOffice writes and shows all of them. */
function paragraphText(paragraph: XmlElement): string {
  let text = "";
  const add = (node: XmlElement) => {
    for (const inner of node.children) {
      if (text.length > longestText) return;
      if (inner.kind === "element") {
        const space = writtenSpace(inner);
        if (space === undefined) add(inner);
        else text += space;
      } else if (inner.kind === "text" || inner.kind === "cdata") {
        text += inner.text.replace(/[ \t\r\n]+/g, (blanks) =>
          /[\t\r\n]/.test(blanks) ? " " : blanks,
        );
      }
    }
  };
  add(paragraph);
  return text;
}

function blanks(count: number): string {
  return " ".repeat(Math.max(0, Math.min(count, longestText)));
}

function writtenSpace(element: XmlElement): string | undefined {
  switch (element.local) {
    case "s":
      return blanks(Number(attribute(element, ods.text, "c")) || 1);
    case "tab":
      return "\t";
    case "line-break":
      return "\n";
    case "annotation":
      return "";
    default:
      return undefined;
  }
}
