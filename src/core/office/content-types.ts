// The list of what each part of a package is.

import { attribute, elements, type XmlDocument } from "./xml/xml-tree";

export const contentTypesPart = "[Content_Types].xml";

/** Looks up content types: that of a part itself, else that of its extension. */
export function contentTypeLookup(types: XmlDocument): (part: string) => string | undefined {
  const overrides = new Map<string, string>();
  const defaults = new Map<string, string>();
  // Backwards, so that the first of several entries counts.
  for (const entry of elements(types.root).reverse()) {
    const type = attribute(entry, "", "ContentType");
    if (entry.local === "Override") overrides.set(attribute(entry, "", "PartName"), type);
    if (entry.local === "Default") defaults.set(attribute(entry, "", "Extension"), type);
  }
  return (part) => overrides.get(`/${part}`) ?? defaults.get(part.slice(part.lastIndexOf(".") + 1));
}
