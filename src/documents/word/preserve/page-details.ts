// What a Word file says of its page, and the model doesn't know: how far header and footer
// stand from the edges, and the grid that spreads the lines of Chinese and Japanese text.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import {
  child,
  descendants,
  givenAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { PageDetails } from "../write/section";

export function pageDetails(files: OfficeFiles): PageDetails {
  const section = pageSection(files);
  const page = child(section, NS.word, "pgMar");
  const distance = (name: string) => Number(givenAttribute(page, NS.word, name) ?? NaN);
  const grid = child(section, NS.word, "docGrid");
  const gridValue = (name: string) => givenAttribute(grid, NS.word, name);
  return {
    header: distance("header"),
    footer: distance("footer"),
    lineGrid: grid && {
      type: gridValue("type"),
      linePitch: gridValue("linePitch"),
      charSpace: gridValue("charSpace"),
    },
  };
}

/**
 * What the file says of its page. It stands behind the text, which may be long: it is left out before the parsing.
 * Where unusual markup doesn't allow that, the page is as usual; the save goes on.
 */
export function pageSection(files: OfficeFiles): XmlElement | undefined {
  const markup = Buffer.from(files.get(documentPart)!).toString("utf8");
  const [opening, prefix = ""] = /^[^]*?<([\w.-]+:)?body(?:\s[^<>]*)?>/.exec(markup) ?? [];
  const start = markup.lastIndexOf(`<${prefix}sectPr`);
  if (!opening || start < 0) return undefined;
  try {
    const { root } = parseOfficeXml(opening + markup.slice(start));
    return descendants(root, NS.word, "sectPr")[0];
  } catch {
    return undefined;
  }
}
