// The formatting of a run, as its properties say it.

import { NS } from "../../../../core/office/office-xml";
import { attribute, child, elements, type XmlElement } from "../../../../core/office/xml/xml-tree";
import { largestText, smallestText } from "../../../model/layout";
import { ligatureValues, type LigatureSetting } from "../../../model/ligatures";
import { w14 } from "../../namespaces";
import { saysNothing } from "../says-nothing";
import { enabled, wordValue, type ImportIssues } from "../word-values";
import type { WordTheme } from "./theme";

/** What is absent is inherited; false and empty text override what is inherited. */
export type RunProperties = {
  fontFamily?: string;
  fontSize?: string; // as in "10.5pt"
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  color?: string; // "#" and six hexadecimal digits
  colorAutomatic?: boolean;
  highlight?: string; // lies over the shading
  shading?: string;
  ligatures?: LigatureSetting;
  vertical?: "superscript" | "subscript" | "";
};

/** What formatting is read with. */
type FormatSources = { issues: ImportIssues; theme: WordTheme };

// Some of them mean nothing here: other scripts, kerning, spelling.
const known = new Set(
  "rStyle rFonts b bCs i iCs u strike sz szCs color shd highlight vertAlign lang kern noProof".split(
    " ",
  ),
);

const highlights = new Map([
  ["yellow", "#ffff00"],
  ["green", "#00ff00"],
  ["cyan", "#00ffff"],
  ["magenta", "#ff00ff"],
  ["blue", "#0000ff"],
  ["red", "#ff0000"],
  ["darkBlue", "#000080"],
  ["darkCyan", "#008080"],
  ["darkGreen", "#008000"],
  ["darkMagenta", "#800080"],
  ["darkRed", "#800000"],
  ["darkYellow", "#808000"],
  ["darkGray", "#808080"],
  ["lightGray", "#c0c0c0"],
  ["black", "#000000"],
  ["white", "#ffffff"],
]);

/** Reads an `rPr`. Its character style is the caller's to look up. */
export function runProperties(
  element: XmlElement | undefined,
  { issues, theme }: FormatSources,
): RunProperties {
  if (!element) return {};
  const ligatures = checkChildren(element, issues);
  const part = (local: string) => child(element, NS.word, local);
  return {
    ...(ligatures ? { ligatures } : {}),
    ...switches({ bold: part("b"), italic: part("i"), strike: part("strike") }),
    ...underline(part("u"), issues),
    ...fontFamily(part("rFonts"), theme),
    ...fontSize(part("sz"), issues),
    ...textColor(part("color"), { issues, theme }),
    ...shading(part("shd")),
    ...highlight(part("highlight"), issues),
    ...vertical(part("vertAlign")),
  };
}

function checkChildren(element: XmlElement, issues: ImportIssues): LigatureSetting | undefined {
  let setting: LigatureSetting | undefined;
  for (const part of elements(element)) {
    if ((part.namespace === NS.word && known.has(part.local)) || saysNothing(part)) continue;
    if (part.namespace === w14 && part.local === "ligatures") {
      setting = ligatureValues.find((value) => value === attribute(part, w14, "val"));
      if (!setting) issues.add("unsupported ligature setting");
    } else issues.add(`text formatting: ${part.local}`);
  }
  return setting;
}

function switches(parts: Record<string, XmlElement | undefined>): RunProperties {
  const given = Object.entries(parts).filter(([, part]) => part);
  return Object.fromEntries(given.map(([name, part]) => [name, enabled(part)]));
}

function underline(part: XmlElement | undefined, issues: ImportIssues): RunProperties {
  if (!part) return {};
  if (!["", "single", "none"].includes(wordValue(part))) issues.add("special underline styles");
  return { underline: enabled(part) };
}

function fontFamily(fonts: XmlElement | undefined, theme: WordTheme): RunProperties {
  const either = (...names: string[]) =>
    names.map((name) => attribute(fonts, NS.word, name)).find((value) => value !== "") ?? "";
  const place = either("asciiTheme", "hAnsiTheme");
  const themeFont = place.startsWith("major") ? theme.majorFont : place && theme.minorFont;
  const name = either("ascii", "hAnsi") || themeFont;
  return name ? { fontFamily: name } : {};
}

function fontSize(part: XmlElement | undefined, issues: ImportIssues): RunProperties {
  const size = Number(wordValue(part)) / 2;
  if (!size) return {};
  const nearest = Math.min(largestText, Math.max(smallestText, size));
  if (nearest !== size) issues.add("font sizes outside the editor range");
  return { fontSize: `${nearest}pt` };
}

// ── Colours ──────────────────────────────────────────────────────────────────

export const isHexColor = (text: string) => /^[0-9a-f]{6}$/i.test(text);

/** Word's names for theme colours that the theme itself calls otherwise. */
const schemeNames = new Map([
  ["dark1", "dk1"],
  ["dark2", "dk2"],
  ["light1", "lt1"],
  ["light2", "lt2"],
]);

function textColor(part: XmlElement | undefined, { issues, theme }: FormatSources): RunProperties {
  if (!part) return {};
  const given = (name: string) => attribute(part, NS.word, name);
  if (given("themeTint") || given("themeShade")) issues.add("tinted theme colors");
  const value = wordValue(part);
  if (value === "auto") return { color: "#000000", colorAutomatic: true };
  const name = given("themeColor");
  const color = isHexColor(value) ? value : theme.colors.get(schemeNames.get(name) ?? name);
  return color && isHexColor(color) ? { color: `#${color}`, colorAutomatic: false } : {};
}

function shading(part: XmlElement | undefined): RunProperties {
  if (!part) return {};
  const fill = attribute(part, NS.word, "fill");
  return { shading: isHexColor(fill) ? `#${fill}` : "" };
}

function highlight(part: XmlElement | undefined, issues: ImportIssues): RunProperties {
  const name = wordValue(part);
  if (name === "") return {};
  const color = name === "none" ? "" : highlights.get(name);
  if (color === undefined) issues.add("unsupported text highlight");
  return color === undefined ? {} : { highlight: color };
}

function vertical(part: XmlElement | undefined): RunProperties {
  const value = wordValue(part);
  if (value === "superscript" || value === "subscript") return { vertical: value };
  return value ? { vertical: "" } : {};
}
