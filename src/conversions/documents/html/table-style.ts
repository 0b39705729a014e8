// What tables of web pages say about their looks. Whatever can't be read exactly refuses
// the page: a guessed width would look right and be wrong.

import { pointsOfUnit } from "../../../core/model/length-units";
import type { TableWidth } from "../../../documents/model/rich-document";
import { widestTable } from "../../../documents/tables/table-format";
import { htmlAttribute, type HtmlElement } from "../../parse-html";

const longestStyle = 10_000; // characters
const units = ["px", "pt", "in", "cm", "mm"];

export function refuseTable(): never {
  throw new Error("Unsupported or inconsistent HTML table. The original is unchanged.");
}

/** The declarations of a style attribute in their order, in lower case. */
export function styleOf(element: HtmlElement): Map<string, string> {
  const style = htmlAttribute(element, "style") ?? "";
  if (style.length > longestStyle) refuseTable();
  const declarations = new Map<string, string>();
  for (const declaration of style.split(";")) {
    if (declaration.trim() === "") continue;
    const colon = declaration.indexOf(":");
    const name = declaration.slice(0, Math.max(0, colon)).trim().toLowerCase();
    const value = declaration
      .slice(colon + 1)
      .replace(/!\s*important\s*$/i, "") // no other rule of the page is read
      .trim()
      .toLowerCase();
    const earlier = declarations.get(name);
    if (name === "" || (earlier !== undefined && (earlier !== value || /^padding/.test(name))))
      refuseTable();
    declarations.set(name, value);
  }
  return declarations;
}

const saysNothing = ["", "auto"];

/** The width in the style, or else that in the attribute, which may leave out the unit. */
export function widthOf(element: HtmlElement, style: Map<string, string>): TableWidth | undefined {
  const styled = style.get("width");
  if (styled !== undefined) return saysNothing.includes(styled) ? undefined : readWidth(styled);
  const attribute = htmlAttribute(element, "width") ?? "";
  return saysNothing.includes(attribute) ? undefined : readWidth(attribute, "px");
}

function readWidth(text: string, usualUnit?: string): TableWidth {
  const match = /^(\d+(?:\.\d+)?|\.\d+)(%|[a-z]+)?$/.exec(text.trim().toLowerCase());
  const [, digits, unit = usualUnit] = match ?? refuseTable();
  const number = Number(digits);
  if (unit === "%") return number > 0 && number <= 100 ? percent(number) : refuseTable();
  if (unit === undefined || !units.includes(unit)) return refuseTable();
  const twips = Math.round(number * pointsOfUnit.get(unit)! * 20);
  return twips >= 1 && twips <= widestTable ? { kind: "points", value: twips / 20 } : refuseTable();
}

const percent = (value: number): TableWidth => ({ kind: "percent", value });

/** How many columns or rows something spans, from 1. */
export function countOf(element: HtmlElement, name: string, most: number): number {
  const text = htmlAttribute(element, name) || "1";
  const count = /^\d{1,6}$/.test(text) ? Number(text) : 0;
  return count >= 1 && count <= most ? count : refuseTable();
}
