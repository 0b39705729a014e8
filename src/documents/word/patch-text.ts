// Changes words in the body of an imported Word file and nothing else: the new text goes
// into the very elements that held the old one. Where that can't say what the edited
// document says, nothing is changed. Callers still read the result back to prove it.

import { parseLargeXml } from "../../core/office/bounded-xml";
import type { OfficeFiles } from "../../core/office/office-files";
import { NS } from "../../core/office/office-xml";
import { packXml } from "../../core/office/write-xml";
import {
  child,
  elements,
  isElement,
  setAttribute,
  setText,
  textContent,
  xmlNamespace,
  type XmlElement,
} from "../../core/office/xml-tree";
import { sameDocument, sameNode } from "../model/canonical";
import type { InlineNode, RichDocument, RichDocumentNode, TextNode } from "../model/rich-document";
import { spreadText } from "./spread-text";

const main = "word/document.xml";

/**
 * The original parts with another body, or nothing. `before` is the document as the import
 * reads it, with one run of text for each element.
 */
export function patchImportedText(
  original: OfficeFiles,
  before: RichDocument,
  after: RichDocument,
): OfficeFiles | undefined {
  if (!sameDocument(before, { ...after, doc: before.doc })) return undefined;
  const document = parseLargeXml(original.get(main), "Word document XML");
  const places = placesOfText(child(document.root, NS.word, "body"), before.doc);
  if (!places || !patchNode(before.doc, after.doc, places)) return undefined;
  return new Map(original).set(main, packXml(document));
}

// ── Where each run of text stands in the file ────────────────────────────────

type Places = ReadonlyMap<TextNode, XmlElement>;

function placesOfText(body: XmlElement | undefined, doc: RichDocumentNode): Places | undefined {
  const runs = documentTextRuns(doc);
  const found = textElements(body);
  const isOneForEach =
    runs.length === found.length &&
    runs.every(({ text }, index) => shownText(found[index]) === text);
  return isOneForEach ? new Map(runs.map((run, index) => [run, found[index]])) : undefined;
}

/** The text nodes in document order. */
export function documentTextRuns(node: RichDocumentNode): TextNode[] {
  if (node.type === "text") return [node];
  return (node.content ?? []).flatMap(documentTextRuns);
}

/** Elements that stand for one character. */
const characters = new Map([
  ["tab", "\t"],
  ["softHyphen", "\u00ad"],
  ["noBreakHyphen", "\u2011"],
]);

function shownText(element: XmlElement): string {
  return characters.get(element.local) ?? textContent(element);
}

const holdsText = ({ local }: XmlElement) => local === "t" || local === "delText";

function textElements(node: XmlElement | undefined): XmlElement[] {
  const isRun = isElement(node, NS.word, "r");
  return elements(node).flatMap((below) => {
    if (!isRun) return textElements(below);
    const isText = characters.has(below.local) || (holdsText(below) && textContent(below) !== "");
    return isText && below.namespace === NS.word ? [below] : [];
  });
}

// ── The edit ─────────────────────────────────────────────────────────────────

/** Whether everything in the node could be made to say what the edited one says. */
function patchNode(before: RichDocumentNode, after: RichDocumentNode, places: Places): boolean {
  if (sameNode(before, after)) return true;
  const alone = (node: RichDocumentNode) => ({ ...node, content: undefined }) as RichDocumentNode;
  if (!sameNode(alone(before), alone(after))) return false;
  const old = before.content ?? [];
  const edited = after.content ?? [];
  if (["paragraph", "heading", "codeBlock"].includes(before.type))
    return patchText(old as InlineNode[], edited as InlineNode[], places);
  return (
    old.length === edited.length &&
    old.every((node, index) => patchNode(node, edited[index], places))
  );
}

function patchText(
  before: readonly InlineNode[],
  after: readonly InlineNode[],
  places: Places,
): boolean {
  const texts = spreadText(before, after, (run) => holdsText(places.get(run)!));
  if (!texts) return false;
  for (const [run, text] of texts) {
    if (/[\t\r\n]/.test(text)) return false;
    const element = places.get(run)!;
    setText(element, text);
    if (/^\s|\s$/.test(text)) setAttribute(element, xmlNamespace, "xml:space", "preserve");
  }
  return true;
}
