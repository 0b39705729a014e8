// Number format codes as data styles of OpenDocument, in which each part of a code is an element
// and each section but the last a style of its own.

import { escapeAttribute, escapeText } from "../../../../core/office/xml/write-xml";
import { formatTokens, type FormatToken } from "../../../../workbook/formats/number-formatter";
import { colourValue } from "./colours";

/** The styles of a code. The last one has the name; those before it are its sections. */
export function dataStyle(name: string, code: string): string {
  const sections = codeSections(code);
  const last = sections.pop()!;
  const conditions = usualConditions(sections.length, hasToken(last, "TEXT"));
  const styles = sections.map((section, index) =>
    sectionStyle(`style:name="${name}P${index}" style:volatile="true"`, section),
  );
  const maps = sections.map((section, index) => {
    const written = section.find(({ type }) => type === "CONDITION")?.value;
    const condition = escapeAttribute(`value()${written ?? conditions[index]}`);
    return `<style:map style:condition="${condition}" style:apply-style-name="${name}P${index}"/>`;
  });
  return styles.join("") + sectionStyle(`style:name="${name}"`, last, maps.join(""));
}

function codeSections(code: string): FormatToken[][] {
  const sections: FormatToken[][] = [[]];
  for (const token of formatTokens(code))
    if (token.type === "BREAK") sections.push([]);
    else sections.at(-1)!.push(token);
  return sections;
}

/** Which numbers the sections before the last one are for. The last may be for texts alone. */
function usualConditions(sections: number, endsInText: boolean): string[] {
  if (sections === 3) return [">0", "<0", "=0"];
  if (sections === 2) return endsInText ? [">=0", "<0"] : [">0", "<0"];
  return endsInText ? ["<=1.7976931348623157E+308"] : [">=0"];
}

function hasToken(section: readonly FormatToken[], ...types: string[]): boolean {
  return section.some(({ type }) => types.includes(type));
}

type Section = { kind: string; attributes?: string; parts: string };

function sectionStyle(name: string, section: FormatToken[], maps = ""): string {
  const isDate = hasToken(section, "DATETIME", "DURATION", "AMPM");
  const { kind, attributes = "", parts } = isDate ? dateSection(section) : numberSection(section);
  const colour = colourValue(String(section.find(({ type }) => type === "COLOR")?.value));
  const look = colour ? `<style:text-properties fo:color="${colour}"/>` : "";
  return `<number:${kind}-style ${name}${attributes}>${look}${parts}${maps}</number:${kind}-style>`;
}

/** What a token shows besides digits. */
function shownText({ type, raw, value }: FormatToken): string {
  switch (type) {
    case "COLOR":
    case "CONDITION":
      return "";
    case "SKIP":
      return " "; // a gap as wide as some character
    case "LOCALE":
      return String(value).replace(/-[^-]*$/, ""); // [$€-407] shows the euro
    case "STRING":
    case "ESCAPED":
      return String(value);
    default:
      return raw;
  }
}

function textPart(token: FormatToken): string {
  if (token.type === "FILL")
    return `<number:fill-character>${escapeText(String(token.value))}</number:fill-character>`;
  const text = shownText(token);
  return text && `<number:text>${escapeText(text)}</number:text>`;
}

// --- Dates and times --------------------------------------------------------------

function dateSection(section: FormatToken[]): Section {
  const fields = section.filter(({ type }) => /^(?:DATETIME|DURATION|AMPM)$/.test(type));
  const letter = (field: FormatToken | undefined) => String(field?.value).charAt(0).toLowerCase();
  let parts = "";
  let kind = "time";
  for (let at = 0; at < section.length; at++) {
    const token = section[at]!;
    const field = fields.indexOf(token);
    if (field < 0) {
      parts += textPart(token);
    } else if (token.type === "AMPM") {
      parts += "<number:am-pm/>";
    } else if (letter(token) === "s") {
      const end = endOfFraction(section, at + 1);
      parts += secondsPart(String(token.value), Math.max(0, end - at - 2));
      at = end - 1;
    } else {
      const isClock = letter(fields[field - 1]) === "h" || letter(fields[field + 1]) === "s";
      const part = datePart(String(token.value), isClock || token.type === "DURATION");
      if (!/hours|minutes/.test(part)) kind = "date";
      parts += part;
    }
  }
  const isElapsed = hasToken(section, "DURATION");
  return { kind, attributes: isElapsed ? ' number:truncate-on-overflow="false"' : "", parts };
}

/** Behind the point and the zeros that follow seconds. */
function endOfFraction(section: readonly FormatToken[], start: number): number {
  let end = start;
  if (section[start]?.type === "POINT") while (section[end + 1]?.type === "ZERO") end++;
  return end > start ? end + 1 : start;
}

function secondsPart(letters: string, decimals: number): string {
  const places = decimals > 0 ? ` number:decimal-places="${decimals}"` : "";
  return `<number:seconds number:style="${letters.length > 1 ? "long" : "short"}"${places}/>`;
}

/** Beside hours or seconds, one or two "m" are minutes. */
function datePart(letters: string, isClock: boolean): string {
  const { length } = letters;
  const part = (name: string, isLong: boolean, more = "") =>
    `<number:${name} number:style="${isLong ? "long" : "short"}"${more}/>`;
  switch (letters[0]!.toLowerCase()) {
    case "y":
      return part("year", length === 4);
    case "d":
      return length < 3 ? part("day", length === 2) : part("day-of-week", length === 4);
    case "h":
      return part("hours", length === 2);
    case "m":
      return length < 3 && isClock
        ? part("minutes", length === 2)
        : part("month", length % 2 === 0, ` number:textual="${length > 2}"`);
    default:
      return ""; // years of other calendars
  }
}

// --- Numbers ------------------------------------------------------------------------

const digit = /^(?:ZERO|HASH|QMARK|DIGIT|GROUP|SCALE|COMMA|POINT|EXP|SLASH)$/;

function numberSection(section: FormatToken[]): Section {
  const kinds = { PERCENT: "percentage", TEXT: "text" };
  const kind = Object.entries(kinds).find(([type]) => hasToken(section, type))?.[1] ?? "number";
  const first = section.findIndex(({ type }) => digit.test(type));
  const end = section.findLastIndex(({ type }) => digit.test(type)) + 1;
  const outside = (tokens: FormatToken[]) => tokens.map(outsidePart).join("");
  if (end === 0) return { kind, parts: outside(section) || "<number:text/>" };
  const digits = section.slice(first, end);
  const number = hasToken(digits, "SLASH") ? fractionPart(digits) : numberPart(digits);
  return { kind, parts: outside(section.slice(0, first)) + number + outside(section.slice(end)) };
}

function outsidePart(token: FormatToken): string {
  if (token.type === "GENERAL") return '<number:number number:min-integer-digits="1"/>';
  return token.type === "TEXT" ? "<number:text-content/>" : textPart(token);
}

const numberForm = /^([^.E]*?)(,*)(?:\.([^,E]*))?(,*)(?:E([+-])(.*))?$/i;

function numberPart(tokens: FormatToken[]): string {
  let pattern = "";
  const texts: { text: string; after: number }[] = [];
  for (const token of tokens)
    if (digit.test(token.type)) pattern += token.raw;
    else texts.push({ text: shownText(token), after: digitCount(pattern) });
  const [, integer = "", scale = "", decimal = "", moreScale = "", sign, exponent = ""] =
    numberForm.exec(pattern) ?? [];

  const thousands = scale.length + moreScale.length;
  const attributes = numberAttributes({
    "decimal-places": decimal.length,
    "min-decimal-places": zeros(decimal),
    "min-integer-digits": zeros(integer),
    ...(integer.includes(",") && { grouping: "true" }),
    ...(thousands > 0 && { "display-factor": 1000 ** thousands }),
    ...(sign && {
      "min-exponent-digits": exponent.length,
      "exponent-interval": integer.length,
      "forced-exponent-sign": String(sign === "+"),
    }),
  });
  const name = sign ? "scientific-number" : "number";
  const embedded = texts
    .filter(({ after }) => after < digitCount(integer))
    .map(({ text, after }) => {
      const position = digitCount(integer) - after; // counted from the decimal point
      return `<number:embedded-text number:position="${position}">${escapeText(text)}</number:embedded-text>`;
    });
  return `<number:${name}${attributes}>${embedded.join("")}</number:${name}>`;
}

function fractionPart(tokens: FormatToken[]): string {
  const text = tokens.map(({ raw }) => raw).join("");
  const [, integer, numerator = "?", denominator = "?"] =
    /^(?:(.*?) +)?([^ /]*) *\/ *(.*)$/.exec(text) ?? [];
  const isFixed = /^\d*[1-9]\d*$/.test(denominator);
  const attributes = numberAttributes({
    ...(integer !== undefined && { "min-integer-digits": zeros(integer) }),
    "min-numerator-digits": numerator.length,
    ...(isFixed
      ? { "denominator-value": denominator }
      : {
          "min-denominator-digits": denominator.length,
          "max-denominator-value": "9".repeat(denominator.length),
        }),
  });
  return `<number:fraction${attributes}/>`;
}

function numberAttributes(attributes: Record<string, string | number>): string {
  return Object.entries(attributes)
    .map(([name, value]) => ` number:${name}="${value}"`)
    .join("");
}

function digitCount(pattern: string): number {
  return pattern.replace(/[^0-9#?]/g, "").length;
}

function zeros(pattern: string): number {
  return pattern.replace(/[^0-9]/g, "").length;
}
