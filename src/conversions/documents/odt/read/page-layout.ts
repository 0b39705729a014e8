// Reads the page setup of a file that has one page style, if everything in it has an exact
// counterpart here. Otherwise the user is told, and the text opens without it.

import { paperSizes } from "../../../../core/model/paper";
import {
  attribute,
  childrenNamed,
  descendants,
  elements,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import {
  documentLayout,
  longestHeader,
  type DocumentLayout,
} from "../../../../documents/model/layout";
import { ns, odtAttributes, odtLength, odtName } from "../vocabulary";
import { readOdtParagraph } from "./inline-text";
import { isOutsideBody } from "./outside-body";
import { longestChain, styleGroups } from "./text-styles";

const omission =
  "This OpenDocument page layout is outside the supported single-page-style conversion. Its page settings were omitted; the original is unchanged.";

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
    return page ? { layout: documentLayout(readPage(page)) } : {};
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

type Page = { master: XmlElement; layout: XmlElement };

/** The one page style that the whole text uses. Nothing in a file without page styles. */
function findPage(content: XmlElement, styles: XmlElement): Page | undefined {
  assert(isElement(styles, ns.office, "document-styles"));
  const masterGroup = atMostOne(styles, ns.office, "master-styles");
  const layoutGroup = atMostOne(styles, ns.office, "automatic-styles");
  const masters = byName(childrenNamed(masterGroup, ns.style, "master-page"), mostPageStyles);
  const layouts = byName(childrenNamed(layoutGroup, ns.style, "page-layout"), mostPageStyles);
  if (masters.size === 0 && layouts.size === 0) return undefined;
  assert(masters.size > 0);

  const master = masters.get(masterName(content, styles, masters));
  assert(master !== undefined);
  const next = givenAttribute(master, ns.style, "next-style-name");
  assert(next === undefined || next === attribute(master, ns.style, "name"));
  const layout = layouts.get(attribute(master, ns.style, "page-layout-name"));
  assert(layout !== undefined);
  return { master, layout };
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
): string {
  const paragraphStyles = [styles, content]
    .flatMap(styleGroups)
    .flatMap((group) => childrenNamed(group, ns.style, "style"))
    .filter((style) => attribute(style, ns.style, "family") === "paragraph");
  const masterOf = masterFinder(byName(paragraphStyles, mostParagraphStyles));
  const [first, ...others] = blocksOf(content).map((block) =>
    masterOf(attribute(block, ns.text, "style-name")),
  );
  const [onlyMaster, ...otherMasters] = masters.keys();
  const name = first ?? (otherMasters.length === 0 ? onlyMaster : undefined);
  assert(name !== undefined);
  // Any other page style would begin a page that looks different.
  for (const other of others) assert(other === undefined || other === name);
  return name;
}

/** The page style that a paragraph style names, itself or through those it builds on. */
function masterFinder(styles: ReadonlyMap<string, XmlElement>) {
  const known = new Map<string, string | undefined>();
  const find = (name: string): string | undefined => {
    const chain = new Set<string>();
    for (let style = styles.get(name); style;) {
      const own = attribute(style, ns.style, "name");
      assert(chain.size < longestChain && !chain.has(own));
      chain.add(own);
      const master = givenAttribute(style, ns.style, "master-page-name");
      if (master !== undefined) return master;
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

function readPage({ master, layout }: Page): Record<string, unknown> {
  assertOnly(master, {
    attributes: [
      "style:name",
      "style:display-name",
      "style:page-layout-name",
      "style:next-style-name",
    ],
    children: ["style:header", "style:footer"],
  });
  assertOnly(layout, {
    attributes: ["style:name", "style:page-usage"],
    children: ["style:page-layout-properties"],
  });
  assert((givenAttribute(layout, ns.style, "page-usage") ?? "all") === "all");
  const [properties, ...others] = elements(layout);
  assert(properties !== undefined && others.length === 0);
  const header = simpleRunningText(master, "header");
  const footer = simpleRunningText(master, "footer");
  return {
    ...readPaper(properties),
    ...parseColumns(properties),
    header: header.text,
    footer: footer.text,
    pageNumbers: footer.pageNumbers,
  };
}

/** Nothing else may stand in an element, but white space. */
function assertOnly(
  element: XmlElement,
  { attributes, children }: { attributes: string[]; children: string[] },
): void {
  for (const name of odtAttributes(element).keys()) assert(attributes.includes(name));
  for (const node of element.children) {
    if (node.kind === "element") assert(children.includes(odtName(node)));
    if (node.kind === "text" || node.kind === "cdata") assert(node.text.trim() === "");
  }
}

const margins = ["top", "right", "bottom", "left"] as const;

function readPaper(properties: XmlElement): Record<string, unknown> {
  assertOnly(properties, {
    attributes: [
      "fo:page-width",
      "fo:page-height",
      "fo:margin",
      ...margins.map((side) => `fo:margin-${side}`),
      "style:print-orientation",
      "style:writing-mode",
    ],
    children: ["style:columns"],
  });
  const given = odtAttributes(properties);
  assert((given.get("style:writing-mode") ?? "lr-tb") === "lr-tb");
  const width = lengthTwips(given.get("fo:page-width"));
  const height = lengthTwips(given.get("fo:page-height"));
  const orientation = given.get("style:print-orientation");
  assert(orientation === undefined || ["landscape", "portrait"].includes(orientation));
  const landscape = orientation === undefined ? width > height : orientation === "landscape";
  const [across, along] = landscape ? [height, width] : [width, height];
  const paper = paperSizes.find(
    ({ widthTwips, heightTwips }) =>
      Math.abs(widthTwips - across) <= 1 && Math.abs(heightTwips - along) <= 1,
  );
  assert(paper !== undefined);
  const sides = margins.map((side) => [
    side,
    lengthTwips(given.get(`fo:margin-${side}`) ?? given.get("fo:margin")) / 1440,
  ]);
  return { paper: paper.name, landscape, ...Object.fromEntries(sides) };
}

function lengthTwips(text: string | undefined): number {
  const twips = odtLength(text);
  assert(twips !== undefined && twips <= longestLength);
  return Math.round(twips);
}

function parseColumns(properties: XmlElement): Record<string, unknown> {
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

/** A header or footer of one or two plain paragraphs. The last one of a footer may be the page number. */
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
  const hasNumber = (paragraph: XmlElement | undefined) =>
    paragraph !== undefined && descendants(paragraph, ns.text, "page-number").length > 0;
  const pageNumbers = name === "footer" && hasNumber(paragraphs.at(-1));
  if (pageNumbers) assertPageNumber(paragraphs.pop()!);
  const text = paragraphs.map(plainText).join("\n");
  assert(text.length <= longestHeader);
  return { text, pageNumbers };
}

function assertPageNumber(paragraph: XmlElement): void {
  const [field, ...others] = elements(paragraph);
  assert(others.length === 0 && isElement(field, ns.text, "page-number"));
  assertOnly(paragraph, {
    attributes: [...odtAttributes(paragraph).keys()],
    children: ["text:page-number"],
  });
  const given = odtAttributes(field);
  assert(given.size === 1 && given.get("text:select-page") === "current");
}

function plainText(paragraph: XmlElement): string {
  const assertSimple = (element: XmlElement) => {
    assert(element.namespace === ns.text && simpleText.has(element.local));
    elements(element).forEach(assertSimple);
  };
  assertSimple(paragraph);
  return readOdtParagraph(paragraph);
}
