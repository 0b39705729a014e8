// The names of OpenDocument texts. Files may choose their own prefixes, so everything is
// found by its namespace; the code calls it by its usual prefix, as in "fo:border".

import { pointsOfUnit } from "../../../core/model/length-units";
import { declarations, type XmlElement } from "../../../core/office/xml/xml-tree";

export const ns = {
  office: "urn:oasis:names:tc:opendocument:xmlns:office:1.0",
  text: "urn:oasis:names:tc:opendocument:xmlns:text:1.0",
  table: "urn:oasis:names:tc:opendocument:xmlns:table:1.0",
  style: "urn:oasis:names:tc:opendocument:xmlns:style:1.0",
  fo: "urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0",
  svg: "urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0",
  manifest: "urn:oasis:names:tc:opendocument:xmlns:manifest:1.0",
  draw: "urn:oasis:names:tc:opendocument:xmlns:drawing:1.0",
  xlink: "http://www.w3.org/1999/xlink",
  loext: "urn:org:documentfoundation:names:experimental:office:xmlns:loext:1.0",
};

type Prefix = keyof typeof ns;

const prefixOf = new Map(Object.entries(ns).map(([prefix, namespace]) => [namespace, prefix]));

/** "fo:border", whatever prefix the file has for it. */
export function odtName({ namespace, local }: { namespace: string; local: string }): string {
  return `${prefixOf.get(namespace) ?? namespace}:${local}`;
}

/** All that an element says, by the usual names. */
export function odtAttributes(element: XmlElement): Map<string, string> {
  return new Map(
    element.attributes
      .filter(({ namespace }) => namespace !== declarations)
      .map((attribute) => [odtName(attribute), attribute.value]),
  );
}

/** As in ` xmlns:text="…"`. */
export function namespaceDeclarations(...prefixes: Prefix[]): string {
  return prefixes.map((prefix) => ` xmlns:${prefix}="${ns[prefix]}"`).join("");
}

/** In twips (1/1440 inch), not rounded. Nothing for what isn't a length on paper. */
export function odtLength(text: string | undefined): number | undefined {
  const [, digits, unit] = /^\+?(\d+(?:\.\d+)?|\.\d+)(in|cm|mm|pt|pc)$/.exec(text ?? "") ?? [];
  return unit === undefined ? undefined : Number(digits) * pointsOfUnit.get(unit)! * 20;
}

/** Twips in points, as in "595.3pt". */
export function odtPoints(twips: number): string {
  return `${twips / 20}pt`;
}
