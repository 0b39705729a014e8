// What the styles of tables say. The model follows two plain ones; any other style
// keeps the file read-only.

import { NS } from "../../../../core/office/office-xml";
import { attribute, child, elements, type XmlElement } from "../../../../core/office/xml/xml-tree";
import { saysNothing } from "../says-nothing";
import { childValue, type ImportIssues } from "../word-values";
import { joinLines, readLines, type TableLines } from "./table-borders";

type StyleMap = ReadonlyMap<string, XmlElement>;
export type FormatOptions = { issues: ImportIssues; styleMap: StyleMap };

/** The properties of a table by their names. */
type TableProperties = ReadonlyMap<string, XmlElement>;

type TableStyle = { id: string; properties: TableProperties; lines: TableLines };

/** These two look the same in every file, so they need not be in it. */
const plainStyles = ["NormalTable", "TableGrid"];
const mostStyles = 32;

const knownInStyle = new Set(
  "name basedOn next link uiPriority semiHidden unhideWhenUsed qFormat rsid tblPr".split(" "),
);

const isKnownInStyle = (part: XmlElement) =>
  part.namespace === NS.word && knownInStyle.has(part.local);

/** By the id that tables give; "" is the style of those that give none. */
const known = new WeakMap<StyleMap, Map<string, TableStyle>>();

/** A style is read once, however many tables have it. */
export function tableStyle(givenId: string, options: FormatOptions): TableStyle {
  const { styleMap } = options;
  const styles = known.get(styleMap) ?? new Map<string, TableStyle>();
  known.set(styleMap, styles);
  const style = styles.get(givenId) ?? readStyle(givenId || defaultStyle(styleMap), options);
  styles.set(givenId, style);
  return style;
}

function defaultStyle(styleMap: StyleMap): string {
  const isDefault = (style: XmlElement) =>
    attribute(style, NS.word, "type") === "table" && attribute(style, NS.word, "default") === "1";
  return [...styleMap].find(([, style]) => isDefault(style))?.[0] ?? "";
}

function readStyle(id: string, options: FormatOptions): TableStyle {
  const { issues } = options;
  const chain = styleChain(id, options);
  const isPlain = id === "" || plainStyles.includes(id);
  if (!isPlain || !chain.every((style) => elements(style).every(isKnownInStyle)))
    issues.add("styled tables");

  const sources = chain.map((style) => child(style, NS.word, "tblPr"));
  const properties = sources.flatMap((source) => [...tableProperties(source, issues)]);
  if (properties.some(([name]) => name === "tblCellMar")) issues.add("table style cell margins");
  return { id, properties: new Map(properties), lines: joinLines(sources.map(readLines)) };
}

/** The style with those that it is based on, the first of them first. */
function styleChain(styleId: string, { issues, styleMap }: FormatOptions): XmlElement[] {
  const chain = new Map<string, XmlElement>();
  let id = styleId;
  while (id !== "") {
    if (chain.has(id) || chain.size >= mostStyles) {
      issues.add("circular table styles");
      break;
    }
    const style = styleMap.get(id);
    if (!style) {
      if (!plainStyles.includes(id)) issues.add("missing table style");
      break;
    }
    chain.set(id, style);
    id = childValue(style, "basedOn");
  }
  return [...chain.values()].reverse();
}

const knownProperties = new Set("tblW tblLook tblStyle tblBorders tblLayout tblCellMar".split(" "));

/** Reads a `tblPr`. */
export function tableProperties(
  element: XmlElement | undefined,
  issues: ImportIssues,
): TableProperties {
  const properties = new Map<string, XmlElement>();
  const seen = new Set<string>();
  for (const part of elements(element)) {
    const { namespace, local } = part;
    if (seen.has(local)) issues.add("duplicate table formatting");
    seen.add(local);
    if (namespace === NS.word && knownProperties.has(local)) properties.set(local, part);
    else if (!saysNothing(part)) issues.add(`table formatting: ${local}`);
  }
  return properties;
}
