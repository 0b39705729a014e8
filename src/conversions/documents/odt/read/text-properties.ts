// Reads what a style says of its text. What has no counterpart here is passed over; a font,
// size or colour that can't be kept refuses the file.

import { isColor } from "../../../../core/model/color";
import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { isFontName } from "../../../../documents/model/layout";
import { isFontSize } from "../../../../documents/model/mark-rules";
import type { OdtRunProperties } from "../run-properties";
import { odtAttributes } from "../vocabulary";

/** Families of the declared fonts, by the names that styles use. */
export type OdtFonts = ReadonlyMap<string, string>;

/**
 * The fields are worked out first, and stated then drops those without a value. fo:font-family
 * wins over style:font-name, and a font name that isn't declared leaves the inherited font. Of a
 * position such as "super 58%" only the first word counts; one that starts with a percentage other
 * than "0%" is passed over.
 */
export function properties(element: XmlElement | undefined, fonts: OdtFonts): OdtRunProperties {
  if (!element) return {};
  const given = odtAttributes(element);
  const run: OdtRunProperties = {
    bold: isBold(given.get("fo:font-weight")),
    italic: choice(given.get("fo:font-style"), { italic: true, normal: false }),
    underline: line(given, "style:text-underline"),
    strike: line(given, "style:text-line-through"),
    position: choice(given.get("style:text-position")?.trim().split(/\s+/)[0], {
      super: "superscript",
      sub: "subscript",
      "0%": null,
    }),
    fontFamily: given.has("fo:font-family")
      ? fontName(given.get("fo:font-family"))
      : fonts.get(given.get("style:font-name") ?? ""),
    fontSize: fontSize(given.get("fo:font-size")),
    ...colors(given),
    backgroundColor: highlight(given.get("fo:background-color")),
    hidden: choice(given.get("text:display"), { none: true, true: false }),
  };
  return stated(run);
}

/** Fields without a value would hide what is inherited. */
function stated(run: OdtRunProperties): OdtRunProperties {
  return Object.fromEntries(Object.entries(run).filter(([, value]) => value !== undefined));
}

function choice<Value>(given: string | undefined, values: Record<string, Value>) {
  // hasOwn keeps words such as "constructor" from finding what objects inherit. A value of null is
  // handed on as it is.
  return given !== undefined && Object.hasOwn(values, given) ? values[given] : undefined;
}

function isBold(weight: string | undefined): boolean | undefined {
  // Weights in hundreds are bold from 600: "500" gives false, "700" true.
  if (weight && /^[1-9]00$/.test(weight)) return Number(weight) >= 600;
  return choice(weight, { bold: true, normal: false });
}

function line(given: Map<string, string>, name: string): boolean | undefined {
  // A style other than solid or none, such as "dotted", leaves the question to the type, which can
  // only take a line away.
  const style = choice(given.get(`${name}-style`), { solid: true, none: false });
  return style ?? (given.get(`${name}-type`) === "none" ? false : undefined);
}

/** Without its quotation marks. The empty text stands for no font. */
export function fontName(given: string | undefined): string {
  if (!given) return "";
  // Quotation marks go only as a pair of the same kind. A pair with nothing between leaves an
  // empty name, which is refused, unlike an absent one.
  const name = given.trim().replace(/^(["'])(.*)\1$/s, "$2");
  if (name === "" || !isFontName(name)) throw new Error("Invalid OpenDocument font name.");
  return name;
}

function fontSize(size: string | undefined): string | undefined {
  if (size !== undefined && !isFontSize(size))
    throw new Error(
      "This OpenDocument font size is not qualified for editable conversion. The original is unchanged.",
    );
  return size;
}

function colors(given: Map<string, string>): OdtRunProperties {
  const color = given.get("fo:color");
  if (color !== undefined && !isColor(color)) throw new Error("Invalid OpenDocument text color.");
  // A colour alone also sets the flag to false; otherwise an inherited true would win over it.
  const automatic = choice(given.get("style:use-window-font-color"), { true: true, false: false });
  return {
    color: color?.toLowerCase(),
    colorAutomatic: automatic ?? (color === undefined ? undefined : false),
  };
}

function highlight(color: string | undefined): string | null | undefined {
  if (color === undefined) return undefined;
  // Null takes an inherited highlight away, where undefined would keep it.
  if (color === "transparent") return null;
  if (!isColor(color)) throw new Error("Invalid OpenDocument highlight color.");
  return color.toLowerCase();
}
