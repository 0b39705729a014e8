// Reads the page on which a text begins: its size, margins and columns, its header and footer.
// Whatever of it has no counterpart here is left out, and the user is told.

import { paperSizes } from "../../../../core/model/paper";
import {
  attribute,
  childrenNamed,
  descendants,
  elements,
  givenAttribute,
  isElement,
  textContent,
  type XmlElement,
  type XmlNode,
} from "../../../../core/office/xml/xml-tree";
import {
  documentLayout,
  longestHeader,
  type DocumentLayout,
} from "../../../../documents/model/layout";
import { ns, odtAttributes, odtLength, odtName } from "../vocabulary";
import { readOdtParagraph } from "./inline-text";
import { isOutsideBody } from "./outside-body";
import { saysNothing } from "./says-nothing";
import { longestChain, styleGroups } from "./text-styles";

const omission =
  "This OpenDocument page layout is outside the supported single-page-style conversion. Its page settings were omitted; the original is unchanged.";
const partOmitted =
  "Some page settings of this OpenDocument file have no counterpart here and were left out; the original is unchanged.";

const mostPageStyles = 1_000;
const mostParagraphStyles = 10_000;
const longestName = 255;
const mostElements = 40_000;
const deepestElement = 64;
const longestLength = 1_000_000; // twips (1/1440 inch)

type OdtPageLayout = {
  layout?: DocumentLayout;
  warning?: string; // a sentence for the user
};

/** Takes the roots of both parts. It never fails. */
export function readOdtPageLayout(
  content: XmlElement,
  styles: XmlElement | undefined,
): OdtPageLayout {
  try {
    const page = styles && findPage(content, styles);
    return page ? readPage(page) : {};
  } catch {
    return { warning: omission };
  }
}

/** Whatever has no counterpart ends the reading. Nobody sees this sentence. */
function unsupported(): never {
  throw new Error("Unsupported page layout.");
}

function assert(condition: boolean): asserts condition {
  if (!condition) unsupported();
}

type Page = {
  master: XmlElement;
  layout: XmlElement;
  isOnly: boolean; // no later page has another one
};

/** The page style with which the text begins. Nothing in a file without page styles. */
function findPage(content: XmlElement, styles: XmlElement): Page | undefined {
  assert(isElement(styles, ns.office, "document-styles"));
  const masterGroup = atMostOne(styles, ns.office, "master-styles");
  const layoutGroup = atMostOne(styles, ns.office, "automatic-styles");
  const masters = byName(childrenNamed(masterGroup, ns.style, "master-page"), mostPageStyles);
  const layouts = byName(childrenNamed(layoutGroup, ns.style, "page-layout"), mostPageStyles);
  if (masters.size === 0 && layouts.size === 0) return undefined;
  assert(masters.size > 0);

  const { name, isOnly } = masterName(content, styles, masters);
  const master = masters.get(name);
  assert(master !== undefined);
  const next = givenAttribute(master, ns.style, "next-style-name");
  const layout = layouts.get(attribute(master, ns.style, "page-layout-name"));
  assert(layout !== undefined);
  return { master, layout, isOnly: isOnly && (next === undefined || next === name) };
}

function atMostOne(parent: XmlElement, namespace: string, local: string): XmlElement | undefined {
  const found = childrenNamed(parent, namespace, local);
  assert(found.length <= 1);
  return found[0];
}

function byName(found: XmlElement[], most: number): Map<string, XmlElement> {
  const named = new Map(found.map((each) => [attribute(each, ns.style, "name"), each]));
  assert(found.length <= most && named.size === found.length);
  for (const name of named.keys()) assert(name !== "" && name.length <= longestName);
  return named;
}

function masterName(
  content: XmlElement,
  styles: XmlElement,
  masters: ReadonlyMap<string, XmlElement>,
): { name: string; isOnly: boolean } {
  const paragraphStyles = [styles, content]
    .flatMap(styleGroups)
    .flatMap((group) => childrenNamed(group, ns.style, "style"))
    .filter((style) => attribute(style, ns.style, "family") === "paragraph");
  const masterOf = masterFinder(byName(paragraphStyles, mostParagraphStyles));
  const [first, ...others] = blocksOf(content).map((block) =>
    masterOf(attribute(block, ns.text, "style-name")),
  );
  const [onlyMaster, ...otherMasters] = masters.keys();
  const usual = otherMasters.length === 0 ? onlyMaster : masters.has("Standard") && "Standard";
  const name = first ?? usual;
  assert(typeof name === "string");
  // Any other page style begins a page that looks different.
  return { name, isOnly: others.every((other) => other === undefined || other === name) };
}

/**
 * The page style that a paragraph style names, itself or through those it builds on. LibreOffice
 * writes an empty name for none.
 */
function masterFinder(styles: ReadonlyMap<string, XmlElement>) {
  const known = new Map<string, string | undefined>();
  const find = (name: string): string | undefined => {
    const chain = new Set<string>();
    for (let style = styles.get(name); style;) {
      const own = attribute(style, ns.style, "name");
      assert(chain.size < longestChain && !chain.has(own));
      chain.add(own);
      const master = givenAttribute(style, ns.style, "master-page-name");
      if (master !== undefined) return master || undefined;
      style = styles.get(attribute(style, ns.style, "parent-style-name"));
    }
    return undefined;
  };
  return (name: string): string | undefined => {
    if (!known.has(name)) known.set(name, find(name));
    return known.get(name);
  };
}

/** All paragraphs and headings, also those in tables and lists. */
function blocksOf(content: XmlElement): XmlElement[] {
  const [body, ...otherBodies] = childrenNamed(content, ns.office, "body");
  const [text, ...otherTexts] = childrenNamed(body, ns.office, "text");
  assert(text !== undefined && otherBodies.length === 0 && otherTexts.length === 0);
  const blocks: XmlElement[] = [];
  let visited = 0;
  const visit = (element: XmlElement, depth: number) => {
    assert(++visited <= mostElements && depth <= deepestElement);
    if (isOutsideBody(element)) return;
    if (isElement(element, ns.text, "p") || isElement(element, ns.text, "h")) blocks.push(element);
    else for (const inner of elements(element)) visit(inner, depth + 1);
  };
  visit(text, 0);
  return blocks;
}

/** Part by part, so that one which has no counterpart takes no other along. */
function readPage({ master, layout, isOnly }: Page): OdtPageLayout {
  const [properties] = childrenNamed(layout, ns.style, "page-layout-properties");
  assert(properties !== undefined);
  let page = documentLayout();
  let isWhole = isOnly;
  const take = (read: () => object) => {
    try {
      page = documentLayout({ ...page, ...read() });
    } catch {
      isWhole = false;
    }
  };
  take(() => readPaper(properties));
  for (const side of margins) take(() => ({ [side]: readMargin(side, { master, layout }) }));
  take(() => parseColumns(properties));
  take(() => ({ header: simpleRunningText(master, "header").text }));
  take(() => {
    const { text, pageNumbers } = simpleRunningText(master, "footer");
    return { footer: text, pageNumbers };
  });
  take(() => {
    assertNothingElse(master, layout, properties);
    return {};
  });
  return { layout: page, ...(isWhole ? {} : { warning: partOmitted }) };
}

function assertNothingElse(master: XmlElement, layout: XmlElement, properties: XmlElement): void {
  assertOnly(master, {
    attributes: [
      "style:name",
      "style:display-name",
      "style:page-layout-name",
      "style:next-style-name",
      "draw:style-name", // says no more than the page's own properties
    ],
    children: ["style:header", "style:footer"],
  });
  assertOnly(layout, {
    attributes: ["style:name", "style:page-usage"],
    children: ["style:page-layout-properties", "style:header-style", "style:footer-style"],
  });
  assert((givenAttribute(layout, ns.style, "page-usage") ?? "all") === "all");
  assertOnly(properties, {
    attributes: [
      "fo:page-width",
      "fo:page-height",
      "fo:margin",
      ...margins.map((side) => `fo:margin-${side}`),
      "style:print-orientation",
    ],
    children: ["style:columns", "style:footnote-sep"],
  });
}

/** Nothing else may stand in an element, but white space and what says nothing. */
function assertOnly(
  element: XmlElement,
  { attributes, children }: { attributes: string[]; children: string[] },
): void {
  for (const [name, value] of odtAttributes(element))
    assert(attributes.includes(name) || saysNothing(name, value));
  for (const node of element.children) {
    if (node.kind === "element") assert(children.includes(odtName(node)));
    if (node.kind === "text" || node.kind === "cdata") assert(node.text.trim() === "");
  }
}

const margins = ["top", "right", "bottom", "left"] as const;

function readPaper(properties: XmlElement): DocumentLayout {
  const given = odtAttributes(properties);
  const width = lengthTwips(given.get("fo:page-width"));
  const height = lengthTwips(given.get("fo:page-height"));
  const orientation = given.get("style:print-orientation");
  assert(orientation === undefined || ["landscape", "portrait"].includes(orientation));
  const landscape = orientation === undefined ? width > height : orientation === "landscape";
  const [across, along] = landscape ? [height, width] : [width, height];
  const paper = paperSizes.find(
    ({ widthTwips, heightTwips }) =>
      Math.abs(widthTwips - across) <= rounding && Math.abs(heightTwips - along) <= rounding,
  );
  assert(paper !== undefined);
  return { paper: paper.name, landscape };
}

/** Other programs write lengths with four decimals of an inch or three of a centimetre. */
const rounding = 1; // twips

/** In inches, to the text: a header or footer has its place between the margin and the text. */
function readMargin(
  side: (typeof margins)[number],
  { master, layout }: Pick<Page, "master" | "layout">,
): number {
  const [properties] = childrenNamed(layout, ns.style, "page-layout-properties");
  const given = odtAttributes(properties!);
  const margin = lengthTwips(given.get(`fo:margin-${side}`) ?? given.get("fo:margin"));
  const kind = side === "top" ? "header" : side === "bottom" ? "footer" : undefined;
  const isShown = kind && isRunning(childrenNamed(master, ns.style, kind)[0]);
  const [style] = isShown ? childrenNamed(layout, ns.style, `${kind}-style`) : [];
  const [look] = childrenNamed(style, ns.style, "header-footer-properties");
  const height =
    givenAttribute(look, ns.svg, "height") ?? givenAttribute(look, ns.fo, "min-height");
  return (margin + (height === undefined ? 0 : lengthTwips(height))) / 1440;
}

const isRunning = (element: XmlElement | undefined) =>
  element !== undefined && givenAttribute(element, ns.style, "display") !== "false";

function lengthTwips(text: string | undefined): number {
  const twips = odtLength(text);
  assert(twips !== undefined && twips <= longestLength);
  return Math.round(twips);
}

function parseColumns(properties: XmlElement): DocumentLayout {
  const columns = atMostOne(properties, ns.style, "columns");
  if (!columns) return {};
  assertOnly(columns, {
    attributes: ["fo:column-count", "fo:column-gap"],
    children: ["style:column-sep"],
  });
  const count = attribute(columns, ns.fo, "column-count");
  const gap = givenAttribute(columns, ns.fo, "column-gap");
  assert(/^[123]$/.test(count) && (count === "1" || gap !== undefined));
  return {
    columns: Number(count),
    ...(gap === undefined ? {} : { columnGap: lengthTwips(gap) / 1440 }),
    columnSeparator: hasSeparator(columns),
  };
}

/** Only the line that our own copies have. */
function hasSeparator(columns: XmlElement): boolean {
  const line = atMostOne(columns, ns.style, "column-sep");
  if (!line) return false;
  const names = ["style", "width", "height", "vertical-align", "color"];
  assertOnly(line, { attributes: names.map((name) => `style:${name}`), children: [] });
  const given = odtAttributes(line);
  if (given.get("style:style") === "none") return false;
  assert(
    given.get("style:style") === "solid" &&
      lengthTwips(given.get("style:width")) === 10 &&
      given.get("style:height") === "100%" &&
      given.get("style:vertical-align") === "middle" &&
      given.get("style:color") === "#000000",
  );
  return true;
}

const simpleText = new Set(["p", "span", "a", "s", "tab", "line-break"]);

/** A header or footer of one or two plain paragraphs. A footer may end with the page number. */
function simpleRunningText(master: XmlElement, name: "header" | "footer") {
  const nothing = { text: "", pageNumbers: false };
  const element = atMostOne(master, ns.style, name);
  if (!element) return nothing;
  const display = givenAttribute(element, ns.style, "display") ?? "true";
  assert(display === "true" || display === "false");
  if (display === "false") return nothing;
  assertOnly(element, { attributes: ["style:display"], children: ["text:p"] });

  const paragraphs = elements(element);
  assert(paragraphs.length <= 2);
  const [number, ...otherNumbers] = descendants(element, ns.text, "page-number");
  assert(otherNumbers.length === 0 && (name === "footer" || number === undefined));
  const lines = paragraphs.map((paragraph) => plainText(paragraph, number));
  if (number) {
    const shown = textContent(number);
    assert(odtAttributes(number).get("text:select-page") === "current" && shown !== "");
    assert(isLast(number, paragraphs.at(-1)!) && lines.at(-1)!.endsWith(shown));
    const before = lines.pop()!.slice(0, -shown.length).trimEnd();
    if (before) lines.push(before);
  }
  const text = lines.join("\n");
  assert(text.length <= longestHeader);
  return { text, pageNumbers: number !== undefined };
}

/** Whether no text stands behind an element. Others may end with the same digits. */
function isLast(element: XmlElement, paragraph: XmlElement): boolean {
  let end: XmlNode | undefined = paragraph;
  while (end !== element && end?.kind === "element")
    end = end.children.findLast((node) => textContent(node).trim() !== "");
  return end === element;
}

function plainText(paragraph: XmlElement, number: XmlElement | undefined): string {
  const assertSimple = (element: XmlElement) => {
    if (element === number) return;
    assert(element.namespace === ns.text && simpleText.has(element.local));
    elements(element).forEach(assertSimple);
  };
  assertSimple(paragraph);
  return readOdtParagraph(paragraph);
}
