// Writes the properties of Word elements. Word calls a file damaged when they stand
// in another order than its schema wants, so the order is kept here, once for each
// element, and nobody else needs to know it.

import { word, type Attributes } from "./markup";

/** The names that we write, in the order of the schema. */
const order = {
  rPr: [
    "rStyle",
    "rFonts",
    "b",
    "bCs",
    "i",
    "iCs",
    "strike",
    "color",
    "kern",
    "sz",
    "szCs",
    "u",
    "shd",
    "vertAlign",
    "lang",
    "w14:ligatures",
  ],
  pPr: [
    "pStyle",
    "keepNext",
    "keepLines",
    "pageBreakBefore",
    "widowControl",
    "numPr",
    "pBdr",
    "spacing",
    "ind",
    "jc",
    "outlineLvl",
    "rPr",
  ],
  numPr: ["ilvl", "numId"],
  pBdr: ["left", "bottom"],
  tblPr: ["tblW", "tblBorders", "tblLayout", "tblCellMar"],
  tblBorders: ["top", "left", "bottom", "right", "insideH", "insideV"],
  tblCellMar: ["top", "left", "bottom", "right"],
  trPr: ["tblHeader"],
  tcPr: ["tcW", "gridSpan", "vMerge", "tcMar"],
  tcMar: ["top", "left", "bottom", "right"],
  sectPr: ["headerReference", "footerReference", "pgSz", "pgMar", "cols", "docGrid"],
  lvl: ["start", "numFmt", "lvlText", "lvlJc", "pPr"],
  style: ["name", "basedOn", "next", "uiPriority", "qFormat", "pPr", "rPr"],
  settings: ["trackRevisions", "updateFields", "footnotePr", "endnotePr", "compat"],
} as const;

type Owner = keyof typeof order;

/** Each as its attributes, or as a finished element. */
export type Properties<Name extends Owner> = {
  [Property in (typeof order)[Name][number]]?: Attributes | string | undefined;
};

/** The element that holds the properties, or nothing when there are none. */
export function properties<Name extends Owner>(
  owner: Name,
  values: Properties<Name>,
  attributes?: Attributes,
): string {
  const content = ordered(owner, values);
  return content === "" ? "" : word(owner, attributes, content);
}

/** The properties alone. */
export function ordered<Name extends Owner>(owner: Name, values: Properties<Name>): string {
  let content = "";
  for (const name of order[owner]) {
    const value = (values as Record<string, Attributes | string | undefined>)[name];
    if (value !== undefined) content += typeof value === "string" ? value : word(name, value);
  }
  return content;
}

/** A property that can be switched off where a style has it on. */
export function onOff(value: boolean | null | undefined): Attributes | undefined {
  if (value == null) return undefined;
  return value ? {} : { val: 0 };
}

export const twips = (points: number) => Math.round(points * 20);
