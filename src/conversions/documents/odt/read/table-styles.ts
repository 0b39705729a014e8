// Reads the styles of tables with their columns, rows and cells. Only what a table can keep
// here is allowed in them.

import {
  attribute,
  elements,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { elementText } from "../../../../core/office/xml/write-xml";
import { sides } from "../../../../documents/tables/cell-margins";
import { parseDocumentCellPadding } from "../../../../documents/tables/cell-padding";
import { ns, odtAttributes } from "../vocabulary";
import { saysNothing } from "./says-nothing";
import { longestChain, longestStyleName, styleGroups } from "./text-styles";

/**
 * Counts the table styles of both parts together, with default styles and those written twice.
 */
const mostStyles = 10_000;

/**
 * The general name comes first, then one for each side, such as "fo:padding" before
 * "fo:padding-left". `withPadding` hands them on in this order.
 */
const sidesOf = (property: string) => [property, ...sides.map((side) => `${property}-${side}`)];

/** By family, what its properties may say. */
const allowed = {
  table: [
    "style:width",
    "style:rel-width",
    "table:align",
    "table:border-model",
    "style:writing-mode",
  ],
  "table-column": [
    "style:column-width",
    "style:rel-column-width",
    "style:use-optimal-column-width",
  ],
  "table-row": [],
  "table-cell": [...sidesOf("fo:border"), ...sidesOf("fo:padding"), "style:vertical-align"],
} satisfies Record<string, string[]>;

type TableFamily = keyof typeof allowed;

/** What a style says together with all those that it builds on, by attribute. */
export type TableStyle = ReadonlyMap<string, string>;

/**
 * `isSupported` is kept rather than acted on at once, so that an unsupported property in a style
 * that no table uses doesn't refuse the file.
 */
type OwnStyle = { parent: string; values: TableStyle; isSupported: boolean };

/**
 * As it returns `never`, callers can use it in place of a value, and the compiler knows that
 * nothing after it runs.
 */
export function refuseTable(): never {
  throw new Error(
    "This OpenDocument table has unsupported or inconsistent formatting. The original is unchanged.",
  );
}

/** Takes the roots of both parts. The styles of the content win. */
export function readTableStyles(content: XmlElement, styles: XmlElement | undefined) {
  const own = new Map<string, OwnStyle>(); // by family and name; a default style has no name
  let count = 0;
  // The content comes last, because a later `own.set` replaces an earlier style of the same family
  // and name.
  for (const group of (styles ? [styles, content] : [content]).flatMap(styleGroups)) {
    const known = new Map<string, string>(); // LibreOffice writes those of nested tables twice
    for (const element of elements(group)) {
      const isDefault = isElement(element, ns.style, "default-style");
      if (!isDefault && !isElement(element, ns.style, "style")) continue;
      const family = attribute(element, ns.style, "family");
      if (!isTableFamily(family)) continue;
      const name = isDefault ? "" : attribute(element, ns.style, "name");
      const key = `${family}:${name}`;
      const isNamed = isDefault || (name !== "" && name.length <= longestStyleName);
      const text = elementText(element);
      // Within one group, a name may come again only with the very same text. Between groups, the
      // later style simply wins.
      if (++count > mostStyles || !isNamed || (known.get(key) ?? text) !== text) refuseTable();
      known.set(key, text);
      own.set(key, readStyle(element, family));
    }
  }
  return styleResolver(own);
}

function isTableFamily(family: string): family is TableFamily {
  return Object.hasOwn(allowed, family);
}

function readStyle(element: XmlElement, family: TableFamily): OwnStyle {
  const found = elements(element).filter((each) =>
    isElement(each, ns.style, `${family}-properties`),
  );
  // Refuses at once, whether or not a table uses the style.
  if (found.length > 1) refuseTable();
  const [properties] = found;
  const given = properties ? odtAttributes(properties) : new Map<string, string>();
  const names: readonly string[] = allowed[family];
  // The check looks at the attributes as the file gives them, before the padding is split up.
  // Values that say nothing pass it and stay in `values`.
  return {
    parent: attribute(element, ns.style, "parent-style-name"),
    values: family === "table-cell" ? withPadding(given) : given,
    isSupported:
      elements(properties).length === 0 &&
      [...given].every(([n, value]) => names.includes(n) || saysNothing(n, value)),
  };
}

/** With the padding of each side by itself, so that styles can override one side alone. */
function withPadding(given: Map<string, string>): TableStyle {
  // `fo:padding="1pt 2pt" fo:padding-left="0.1in"` becomes 1pt at the top and bottom, 2pt on the
  // right and 7.2pt on the left. If the general name stayed, a parent's `fo:padding` and a child's
  // `fo:padding-left` would be separate entries in the merged map.
  const names = sidesOf("fo:padding");
  const stated = names.filter((name) => given.has(name));
  const padding = parseDocumentCellPadding(
    stated.map((name) => [name.slice("fo:".length), given.get(name)!] as const),
  );
  const values = new Map([...given].filter(([name]) => !names.includes(name)));
  for (const [side, points] of Object.entries(padding ?? {}))
    values.set(`fo:padding-${side}`, `${points}pt`);
  return values;
}

/**
 * Resolves a style when it is first asked for and keeps the result, so that many cells of one
 * style cost one walk through its parents.
 */
function styleResolver(own: ReadonlyMap<string, OwnStyle>) {
  const resolved = new Map<string, TableStyle>();
  const resolve = (family: TableFamily, name: string, chain: string[]): TableStyle => {
    const key = `${family}:${name}`;
    const known = resolved.get(key);
    if (known) return known;
    // `chain` holds the styles on the way here. If A builds on B and B on A, the second visit to A
    // finds its key there and stops the endless recursion.
    if (name !== "" && (chain.length === longestChain || chain.includes(key))) refuseTable();
    const style = own.get(key);
    // A family may lack a default style, but a style that is named has to exist.
    if (!style && name !== "") refuseTable();
    if (style && !style.isSupported) refuseTable();
    // Each chain ends at the default style of its family, which has no parent. An unsupported
    // default therefore refuses any table that gets to it.
    const inherited = name === "" ? [] : resolve(family, style!.parent, [...chain, key]);
    // Later entries win, so a style's own values replace inherited ones attribute by attribute.
    const values = new Map([...inherited, ...(style?.values ?? [])]);
    resolved.set(key, values);
    return values;
  };
  // Without a name, the default style of the family applies.
  return (family: TableFamily, name: string | undefined) => resolve(family, name ?? "", []);
}
