// Finds out how the text of an OpenDocument looks. Every paragraph and text style is read,
// used or not: one that can't be kept refuses the file before any text is read.

import {
  attribute,
  childrenNamed,
  elements,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { isDocumentLink } from "../../../../documents/model/mark-rules";
import type { Mark } from "../../../../documents/model/rich-document";
import { fromMarks, toMarks, type OdtRunProperties } from "../run-properties";
import { ns } from "../vocabulary";
import { fontName, properties, type OdtFonts } from "./text-properties";

/**
 * The count runs over both parts together: the 10,000th entry passes, the next is refused.
 */
const mostStyles = 10_000; // fonts among them
export const longestChain = 64; // of styles that build on one another
export const longestStyleName = 200;

/** The marks of an element's text, given those that it inherits. */
export type MarksFor = (element: XmlElement, inherited: Mark[]) => Mark[];

type Style = { parent: string; run: OdtRunProperties };

type Styles = {
  named: Map<string, Style>; // by family and name, as in "text:Emphasis"
  defaults: Map<string, OdtRunProperties>; // by family
};

/** Takes the roots of both parts. The styles of the content win. */
export function readOdtStyles(content: XmlElement, styles: XmlElement | undefined): MarksFor {
  if (styles && !isElement(styles, ns.office, "document-styles"))
    throw new Error("Invalid OpenDocument style part.");
  // Later entries replace earlier ones in the maps, so the content must stay last in this list.
  const roots = styles ? [styles, content] : [content];
  const budget = { styles: 0 };
  const fonts = readFonts(roots, budget);
  return marksOf(readStyles(roots, fonts, budget));
}

/** The groups of common and of automatic styles. */
export function styleGroups(root: XmlElement): XmlElement[] {
  return elements(root).filter(
    (group) =>
      isElement(group, ns.office, "styles") || isElement(group, ns.office, "automatic-styles"),
  );
}

function count(budget: { styles: number }) {
  budget.styles += 1;
  if (budget.styles > mostStyles) throw new Error("Too many OpenDocument styles.");
}

function readFonts(roots: XmlElement[], budget: { styles: number }): OdtFonts {
  const fonts = new Map<string, string>();
  for (const group of roots.flatMap((r) => childrenNamed(r, ns.office, "font-face-decls"))) {
    // A name may come once in a group. In a later group it replaces the earlier family, unless
    // that face gives none.
    const names = new Set<string>();
    for (const face of childrenNamed(group, ns.style, "font-face")) {
      count(budget);
      const name = attribute(face, ns.style, "name");
      if (name === "" || name.length > longestStyleName || names.has(name))
        throw new Error("Ambiguous OpenDocument font definition.");
      names.add(name);
      const family = givenAttribute(face, ns.svg, "font-family");
      if (family !== undefined) fonts.set(name, fontName(family));
    }
  }
  return fonts;
}

function readStyles(roots: XmlElement[], fonts: OdtFonts, budget: { styles: number }): Styles {
  const styles: Styles = { named: new Map(), defaults: new Map() };
  for (const group of roots.flatMap(styleGroups)) {
    // Keys are kept for each group alone: a name twice in one group is refused, while the same
    // name in a later group replaces the earlier style.
    const keys = new Set<string>();
    for (const element of elements(group)) {
      const isDefault = isElement(element, ns.style, "default-style");
      if (!isDefault && !isElement(element, ns.style, "style")) continue;
      // Styles of other families count towards the limit too, though they are not read further.
      count(budget);
      const family = attribute(element, ns.style, "family");
      if (family !== "paragraph" && family !== "text") continue;
      // Defaults take the empty name, which named styles can't have. So "text:" never meets a
      // named style, but a second default of the family in the same group is caught.
      const name = isDefault ? "" : attribute(element, ns.style, "name");
      if (!isDefault && (name === "" || name.length > longestStyleName))
        throw new Error("Invalid OpenDocument style name.");
      const key = `${family}:${name}`;
      if (keys.has(key)) throw new Error("Ambiguous OpenDocument style definition.");
      keys.add(key);
      const [text, ...others] = childrenNamed(element, ns.style, "text-properties");
      if (others.length > 0) throw new Error("Ambiguous OpenDocument text properties.");
      const run = properties(text, fonts);
      if (isDefault) styles.defaults.set(family, run);
      else
        styles.named.set(key, { parent: attribute(element, ns.style, "parent-style-name"), run });
    }
  }
  return styles;
}

function marksOf({ named, defaults }: Styles): MarksFor {
  const resolve = styleResolver(named);
  // Paragraphs and headings take nothing from outside, so the style name is key enough. Spans
  // depend on what they inherit and are kept by the very array, not by its contents; that works
  // because the same paragraph style gives the same array again. The arrays are shared between
  // elements, so callers must not change them.
  const paragraphs = new Map<string, Mark[]>();
  const spans = new WeakMap<Mark[], Map<string, Mark[]>>();

  return (element, inherited) => {
    if (element.namespace !== ns.text) return inherited;
    const style = attribute(element, ns.text, "style-name");
    switch (element.local) {
      case "p":
      case "h":
        // From weak to strong: the text default, the paragraph default, then the style with its
        // parents.
        return remembered(paragraphs, style, () =>
          toMarks({
            ...defaults.get("text"),
            ...defaults.get("paragraph"),
            ...resolve("paragraph", style),
          }),
        );
      case "span": {
        if (!spans.has(inherited)) spans.set(inherited, new Map());
        // The marks go back to fields so that the style can take one away: inherited bold under a
        // style with bold false and italic true gives italic alone.
        return remembered(spans.get(inherited)!, style, () =>
          toMarks({ ...fromMarks(inherited), ...resolve("text", style) }),
        );
      }
      case "a": {
        const href = attribute(element, ns.xlink, "href");
        // A target that isn't accepted costs only the link; the text keeps its inherited marks.
        return isDocumentLink(href) ? toMarks({ ...fromMarks(inherited), href }) : inherited;
      }
      default:
        return inherited;
    }
  };
}

function remembered<Value>(known: Map<string, Value>, key: string, make: () => Value): Value {
  let value = known.get(key);
  if (value === undefined) known.set(key, (value = make()));
  return value;
}

/** What a style says together with all those that it builds on. */
function styleResolver(named: Styles["named"]) {
  const resolved = new Map<string, OdtRunProperties>();
  const resolve = (family: string, name: string, chain: string[]): OdtRunProperties => {
    const key = `${family}:${name}`;
    const known = resolved.get(key);
    if (known) return known;
    const style = named.get(key);
    // A style without a parent asks for the empty name, under which nothing is kept, so the walk
    // ends here, as it does at an unknown name.
    if (!style) return {};
    // This is found only when text uses the style. Where A builds on B and B on A, the walk comes
    // back to A with A in the chain. Styles resolved before end the walk earlier, and what they
    // build on isn't counted again.
    if (chain.length === longestChain || chain.includes(key))
      throw new Error("OpenDocument style inheritance is cyclic or too deep.");
    const run = { ...resolve(family, style.parent, [...chain, key]), ...style.run };
    resolved.set(key, run);
    return run;
  };
  return (family: string, name: string) => resolve(family, name, []);
}
