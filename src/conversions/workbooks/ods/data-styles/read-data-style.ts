// Number format codes from the data styles of OpenDocument, in which each part of a code is an
// element. A style without a counterpart gives no code.

import { acceptedNumberFormatCode } from "../../../../workbook/formats/validate-number-format-code";
import {
  attribute,
  childrenNamed,
  elements,
  textContent,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { ods } from "../open-document";
import { colourName } from "./colours";

const value = (element: XmlElement, name: string) => attribute(element, ods.number, name);
/** A damaged file may say anything. */
const count = (element: XmlElement, name: string) =>
  Math.max(0, Math.min(Number(value(element, name)) || 0, 30));

/**
 * The code of a data style with its sections, which are styles of their own. `named` finds
 * them.
 */
export function dataStyleCode(
  style: XmlElement,
  named: (name: string) => XmlElement | undefined,
): string | undefined {
  const maps = childrenNamed(style, ods.style, "map");
  if (maps.length === 0) return sectionCode(style);
  const conditions = maps.map((map) => attribute(map, ods.style, "condition"));
  const isUsual = usualConditions.has(conditions.join());
  const sections = maps.map((map, index) => {
    const section = named(attribute(map, ods.style, "apply-style-name"));
    const code = section && sectionCode(section);
    return code && (isUsual ? code : `[${conditions[index]!.replace("value()", "")}]${code}`);
  });
  const last = sectionCode(style, maps);
  return last === undefined || sections.includes(undefined)
    ? undefined
    : acceptedNumberFormatCode([...sections, last].join(";"));
}

/** Those that a code has without saying so. The longest number stands for all of them. */
const usualConditions: ReadonlySet<string> = new Set([
  "value()>=0",
  "value()>=0,value()<0",
  "value()>0,value()<0",
  "value()>0,value()<0,value()=0",
  "value()<=1.7976931348623157E+308",
]);

function sectionCode(style: XmlElement, maps: readonly XmlElement[] = []): string | undefined {
  if (style.local === "date-style" || style.local === "time-style") return dateCode(style);
  const parts = elements(style).filter((part) => !maps.includes(part));
  const codes = parts.map((part) => numberPart(part, style));
  return codes.includes(undefined) ? undefined : acceptedNumberFormatCode(codes.join("") || '""');
}

// --- Dates and times ------------------------------------------------------------

const simpleDateText = /^[- /,:.]*$/;

/** The code of a date or time style. */
export function dateCode(style: XmlElement): string | undefined {
  const codes = elements(style).map((part) => (isPlain(part) ? datePart(part) : undefined));
  if (codes.includes(undefined)) return undefined;
  // The largest unit of a span of time goes on counting.
  const isElapsed = value(style, "truncate-on-overflow") === "false";
  const first = isElapsed
    ? elements(style).findIndex(({ local }) => /^(?:hours|minutes|seconds)$/.test(local))
    : -1;
  if (first >= 0)
    codes[first] = codes[first]!.replace(/^(?:h+|m+|s+)/, (unit) => `[${unit.replace("hh", "h")}]`);
  return acceptedNumberFormatCode(codes.join(""));
}

/** Of the calendar that worksheets have, and with nothing that could mean something else. */
function isPlain(part: XmlElement): boolean {
  const allows = (name: string, allowed: RegExp) => allowed.test(value(part, name));
  return (
    part.namespace === ods.number &&
    allows("calendar", /^(?:gregorian)?$/) &&
    allows("style", /^(?:short|long)?$/) &&
    allows("textual", /^(?:true|false|1|0)?$/) &&
    allows("decimal-places", /^\d?$/)
  );
}

function datePart(part: XmlElement): string | undefined {
  const isLong = value(part, "style") === "long";
  switch (part.local) {
    case "year":
      return isLong ? "yyyy" : "yy";
    case "month":
      return (/^(?:true|1)$/.test(value(part, "textual")) ? "mm" : "") + (isLong ? "mm" : "m");
    case "day":
      return isLong ? "dd" : "d";
    case "day-of-week":
      return isLong ? "dddd" : "ddd";
    case "hours":
      return isLong ? "hh" : "h";
    case "minutes":
      return isLong ? "mm" : "m";
    case "seconds": {
      const decimals = count(part, "decimal-places");
      return (isLong ? "ss" : "s") + (decimals > 0 ? `.${"0".repeat(decimals)}` : "");
    }
    case "am-pm":
      return "AM/PM";
    case "text":
      return elements(part).length > 0 ? undefined : literal(textContent(part), simpleDateText);
    default:
      return undefined;
  }
}

// --- Numbers --------------------------------------------------------------------

/** No blank: behind digits, others take a bare one for thousands. */
const simpleNumberText = /^[-+()]*$/;

function numberPart(part: XmlElement, style: XmlElement): string | undefined {
  switch (part.local) {
    case "text": {
      const text = textContent(part);
      const percent = style.local === "percentage-style" ? text.indexOf("%") : -1;
      if (percent < 0) return literal(text, simpleNumberText);
      const [before, after] = [text.slice(0, percent), text.slice(percent + 1)];
      return `${literal(before, simpleNumberText)}%${literal(after, simpleNumberText)}`;
    }
    case "currency-symbol":
      return literal(textContent(part) || "$", simpleNumberText);
    case "fill-character":
      return `*${textContent(part).slice(0, 1) || " "}`;
    case "text-content":
      return "@";
    case "boolean":
      return "General";
    case "text-properties": {
      const name = colourName(attribute(part, ods.look, "color"));
      return name ? `[${name}]` : "";
    }
    case "number":
      return numberCode(part);
    case "scientific-number": {
      const exponent = "0".repeat(count(part, "min-exponent-digits") || 1);
      const sign = value(part, "forced-exponent-sign") === "false" ? "-" : "+";
      const wide = Math.max(count(part, "exponent-interval"), 1);
      return `${integerCode(part).padStart(wide, "#")}${decimalCode(part)}E${sign}${exponent}`;
    }
    case "fraction":
      return fractionCode(part);
    default:
      return undefined;
  }
}

/** Without a word on decimal places, a number is shown as it is. */
function numberCode(part: XmlElement): string {
  const isGrouped = value(part, "grouping") === "true";
  const embedded = childrenNamed(part, ods.number, "embedded-text");
  if (!value(part, "decimal-places") && !isGrouped && embedded.length === 0) {
    const digits = count(part, "min-integer-digits");
    return digits > 1 ? "0".repeat(digits) : "General";
  }
  let integer = integerCode(part);
  if (isGrouped) integer = integer.padStart(4, "#").replace(/(?=(?:.{3})+$)(?!^)/g, ",");
  for (const text of embedded) {
    const at = integer.length - count(text, "position");
    integer = integer.slice(0, at) + literal(textContent(text), /^-*$/) + integer.slice(at);
  }
  const thousands = Math.round(Math.log10(Number(value(part, "display-factor")) || 1) / 3);
  return integer + decimalCode(part) + ",".repeat(Math.max(0, Math.min(thousands, 9)));
}

function integerCode(part: XmlElement): string {
  return "0".repeat(count(part, "min-integer-digits")) || "#";
}

/** Decimal places are always shown, unless the style asks for fewer. */
function decimalCode(part: XmlElement): string {
  const most = count(part, "decimal-places");
  const least = value(part, "min-decimal-places") ? count(part, "min-decimal-places") : most;
  return most > 0 ? `.${"0".repeat(Math.min(least, most)).padEnd(most, "#")}` : "";
}

function fractionCode(part: XmlElement): string {
  const whole = value(part, "min-integer-digits") && `${integerCode(part)} `;
  const digits = Math.max(
    count(part, "min-denominator-digits"),
    value(part, "max-denominator-value").length,
    1,
  );
  const denominator = value(part, "denominator-value") || "?".repeat(Math.min(digits, 5));
  return `${whole}${"?".repeat(count(part, "min-numerator-digits") || 1)}/${denominator}`;
}

/** Text as a code holds it: in quotes, unless it can't be taken for anything else. */
function literal(text: string, simple: RegExp): string {
  return simple.test(text) ? text : `"${text.replaceAll('"', '"\\""')}"`;
}
