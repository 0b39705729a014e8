// Changes words in the body of an imported Word file and nothing else: the new text goes
// into the very elements that held the old one. Where that can't say what the edited
// document says, nothing is changed. Callers still read the result back to prove it.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { encodingOf } from "../../../core/office/xml/decode-xml-text";
import { escapeText } from "../../../core/office/xml/write-xml";
import { sameDocument, sameNode } from "../../model/canonical";
import type {
  InlineNode,
  RichDocument,
  RichDocumentNode,
  TextNode,
} from "../../model/rich-document";
import { spreadText, type NewTexts } from "./spread-text";
import { keepsBlanks, textPlaces, type TextPlace } from "./text-places";

/**
 * The original parts with another body, or nothing. `before` is the document as the import
 * reads it, with one run of text for each element.
 */
export function patchImportedText(
  original: OfficeFiles,
  before: RichDocument,
  after: RichDocument,
): OfficeFiles | undefined {
  const body = original.get(documentPart)!;
  if (encodingOf(body) !== "utf-8") return undefined;
  if (!sameDocument(before, { ...after, doc: before.doc })) return undefined;
  const markup = Buffer.from(body).toString("utf8");
  const places = placesOfRuns(markup, before.doc);
  const texts = places && editedTexts(before.doc, after.doc, places);
  if (!texts) return undefined;
  return new Map(original).set(documentPart, Buffer.from(withTexts(markup, texts, places)));
}

type Places = ReadonlyMap<TextNode, TextPlace>;

function placesOfRuns(markup: string, doc: RichDocumentNode): Places | undefined {
  const runs = documentTextRuns(doc);
  const places = textPlaces(markup);
  const isOneForEach =
    runs.length === places.length && runs.every(({ text }, index) => places[index].text === text);
  return isOneForEach ? new Map(runs.map((run, index) => [run, places[index]])) : undefined;
}

/** The text nodes in document order. */
export function documentTextRuns(node: RichDocumentNode): TextNode[] {
  const runs: TextNode[] = [];
  function collect(node: RichDocumentNode) {
    if (node.type === "text") runs.push(node);
    else node.content?.forEach(collect);
  }
  collect(node);
  return runs;
}

// ── The edit ─────────────────────────────────────────────────────────────────

/** The new text of each run that changes, or nothing where more than text was edited. */
function editedTexts(
  before: RichDocumentNode,
  after: RichDocumentNode,
  places: Places,
): NewTexts | undefined {
  const texts: NewTexts = new Map();

  function compare(before: RichDocumentNode, after: RichDocumentNode): boolean {
    if (sameNode(before, after)) return true;
    if (!sameNode(withoutContent(before), withoutContent(after))) return false;
    const old = before.content ?? [];
    const edited = after.content ?? [];
    if (!["paragraph", "heading", "codeBlock"].includes(before.type))
      return old.length === edited.length && old.every((node, i) => compare(node, edited[i]));
    const changed = spreadText(
      old as InlineNode[],
      edited as InlineNode[],
      (run) => !places.get(run)!.isFixed,
    );
    changed?.forEach((text, run) => texts.set(run, text));
    return changed !== undefined;
  }

  const isOnlyText = compare(before, after);
  // Word shows these as elements of their own.
  const isPlain = [...texts.values()].every((text) => !/[\t\r\n]/.test(text));
  return isOnlyText && isPlain ? texts : undefined;
}

function withoutContent(node: RichDocumentNode): RichDocumentNode {
  return { ...node, content: undefined } as RichDocumentNode;
}

function withTexts(markup: string, texts: NewTexts, places: Places): string {
  let result = "";
  let copied = 0;
  for (const [run, text] of texts) {
    const { tag, from, to } = places.get(run)!;
    const isSafe = !/^\s|\s$/.test(text) || keepsBlanks(tag);
    const start = isSafe
      ? tag
      : `${tag.replace(/\sxml:space\s*=\s*(["']).*?\1/, "")} xml:space="preserve"`;
    const [name] = /^[^\s]+/.exec(tag)!;
    result += `${markup.slice(copied, from)}${start}>${escapeText(text)}</${name.slice(1)}>`;
    copied = to;
  }
  return result + markup.slice(copied);
}
