// The colours and fonts that a Word file's styles name by their place in its theme.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { parseOfficeXml } from "../../../../core/office/office-xml";
import {
  attribute,
  descendants,
  elements,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { drawingMain } from "../../drawings";

export type WordTheme = {
  colors: ReadonlyMap<string, string>; // as written, by names such as "accent1"
  majorFont: string; // of headings
  minorFont: string; // of text
};

export function readTheme(files: OfficeFiles): WordTheme {
  const part = [...files.keys()].find((name) => /^word\/theme\/theme\d+\.xml$/.test(name));
  if (!part) return { colors: new Map(), majorFont: "", minorFont: "" };
  const { root } = parseOfficeXml(files.get(part));
  const scheme = elements(first(root, "clrScheme"));
  return {
    colors: new Map(scheme.map((entry) => [entry.local, writtenColor(elements(entry)[0])])),
    majorFont: latinFont(root, "majorFont"),
    minorFont: latinFont(root, "minorFont"),
  };
}

/** A system colour carries the value that it last had. */
function writtenColor(color: XmlElement | undefined): string {
  return attribute(color, "", "val") || attribute(color, "", "lastClr");
}

function latinFont(theme: XmlElement, local: string): string {
  return attribute(first(first(theme, local), "latin"), "", "typeface");
}

function first(node: XmlElement | undefined, local: string): XmlElement | undefined {
  return node && descendants(node, drawingMain, local)[0];
}
