// Writes an edited or a new paragraph into an imported Word file. It begins as a copy of the
// one that it was, or of one that looks like it, and says itself only what differs: so the
// language, the fonts of other scripts and the styles stay as the file has them.

import { NS } from "../../../core/office/office-xml";
import {
  append,
  child,
  copyNode,
  createElement,
  descendants,
  elements,
  removeNode,
  setAttribute,
  setText,
  textContent,
  xmlNamespace,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { ensureChild, insertInOrder } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import type { InlineNode, LinkMark, Mark, TextNode } from "../../model/rich-document";
import { sameNode } from "../../model/canonical";
import { knownDate } from "../../review/dates";
import { isTrackedChange } from "../../review/tracked-changes";
import { childValue, shownText } from "../import/word-values";
import { spreadText } from "../patch/spread-text";
import { runText } from "../write/markup";
import { paragraphLines, type ParagraphLine } from "../write/paragraphs";
import { contentsField } from "../write/reference-blocks";
import { NotInPlace, type Editing, type OldBlock } from "./editing";
import { isTextBlock, type Leaf, type TextBlock } from "./file-blocks";
import { fragment } from "./new-elements";
import { paragraphFormat, setFormat } from "./paragraph-format";
import {
  differences,
  lookOfMarks,
  lookOfRun,
  namesItsType,
  setLook,
  type TextLook,
} from "./text-look";

export type ListPlace = { id: string; level: number };

type Origin = {
  source: OldBlock | undefined; // gives the format
  owner: OldBlock | undefined; // the paragraph that this one was, or was a part of
  isOwn: boolean; // not a second part of the owner
  place: ListPlace | undefined;
};

export function editedParagraph(
  leaf: Leaf & { block: TextBlock },
  origin: Origin,
  editing: Editing,
): XmlElement {
  const element = createElement(NS.word, "w:p");
  const format = origin.source && child(origin.source.element, NS.word, "pPr");
  const properties = format ? copyNode(format) : createElement(NS.word, "w:pPr");
  append(element, properties);
  editFormat(element, leaf, origin.place, editing);
  if (!leaf.block.content?.length) editMark(element, leaf.block, editing);
  const content = contentOf(element, leaf.block, origin, editing);
  if (elements(properties).length === 0) removeNode(properties);
  append(element, ...content);
  return element;
}

function editFormat(
  element: XmlElement,
  { block, lists }: Leaf & { block: TextBlock },
  place: ListPlace | undefined,
  editing: Editing,
): void {
  setLevel(element, block.type === "heading" ? block.attrs.level : undefined, editing);
  setPlace(element, place, editing);
  setLine(element, block.line);
  const options = { isItem: lists.length > 0, isHeading: block.type === "heading" };
  const now = editing.formatting.ofParagraph(copyNode(element)).paragraph;
  const wanted = paragraphFormat(block.attrs, options);
  setFormat(child(element, NS.word, "pPr")!, paragraphFormat(now, options), wanted);
}

function setLine(element: XmlElement, line: ParagraphLine | undefined): void {
  const properties = child(element, NS.word, "pPr")!;
  const old = child(properties, NS.word, "pBdr");
  if (old) removeNode(old);
  if (line) insertInOrder(properties, fragment(paragraphLines[line])[0], wordOrder.pPr);
}

/** The font of a paragraph without text is that of its mark. */
function editMark(
  element: XmlElement,
  { type, marks }: TextBlock,
  { formatting, plainText }: Editing,
): void {
  const now = lookOfRun(formatting.ofMark(element));
  const wanted = lookOfMarks(marks, type === "heading" ? now : plainText);
  if (differences(now, wanted).length === 0) return;
  const properties = child(element, NS.word, "pPr")!;
  setLook(ensureChild(properties, NS.word, "rPr", {}, wordOrder.pPr), now, wanted);
}

function contentOf(
  element: XmlElement,
  block: TextBlock,
  { source, owner, isOwn }: Origin,
  editing: Editing,
): XmlElement[] {
  const was = owner?.leaf.block;
  const isInContents = block.contents || (was && isTextBlock(was) && was.contents);
  if (!owner || !isOwn || isInContents)
    return inContents(block, newContent(element, block, owner ?? source, editing));
  const lookOf = (paragraph: XmlElement) =>
    lookOfRun(editing.formatting.ofParagraph(paragraph).run);
  const isStyledAlike = differences(lookOf(owner.element), lookOf(copyNode(element))).length === 0;
  const bookmarks = (name: string) =>
    descendants(owner.element, NS.word, name).map((mark) => copyNode(mark));
  return (
    (isStyledAlike ? respelled(owner, block) : undefined) ?? [
      ...bookmarks("bookmarkStart"),
      ...newContent(element, block, owner, editing),
      ...bookmarks("bookmarkEnd"),
    ]
  );
}

/** The contents begin and end within their first and last line. */
function inContents({ contents }: TextBlock, content: XmlElement[]): XmlElement[] {
  if (!contents) return content;
  const { begin, end } = contentsField(contents.levels);
  return [
    ...(contents.isFirst ? fragment(begin) : []),
    ...content,
    ...(contents.isLast ? fragment(end) : []),
  ];
}

// ── Its place among lists and headings ───────────────────────────────────────

export function setPlace(
  element: XmlElement,
  place: ListPlace | undefined,
  { formatting, numbering: definition }: Editing,
) {
  const properties = child(element, NS.word, "pPr")!;
  const placeNow = () => {
    const { numbering } = formatting.ofParagraph(copyNode(element)).paragraph;
    return numbering && definition(numbering.id, numbering.level) !== "none"
      ? numbering
      : undefined;
  };
  const now = placeNow();
  if (now?.id === place?.id && now?.level === place?.level) return;
  const old = child(properties, NS.word, "numPr");
  if (old) removeNode(old);
  if (!place && !placeNow()) return;
  const numbering = ensureChild(properties, NS.word, "numPr", {}, wordOrder.pPr);
  const { id, level } = place ?? { id: "0", level: 0 };
  ensureChild(numbering, NS.word, "ilvl", { val: level }, []);
  ensureChild(numbering, NS.word, "numId", { val: id }, []);
}

function setLevel(element: XmlElement, level: number | undefined, { formatting }: Editing): void {
  const levelNow = () => formatting.ofParagraph(copyNode(element)).paragraph.level ?? undefined;
  if (levelNow() === level) return;
  const properties = child(element, NS.word, "pPr")!;
  for (const name of ["pStyle", "outlineLvl"]) {
    const old = child(properties, NS.word, name);
    if (old) removeNode(old);
  }
  const isHeading = (style: XmlElement) =>
    childValue(style, "name").toLowerCase() === `heading ${level}`;
  const style = [...formatting.styleMap].find(([, style]) => isHeading(style))?.[0];
  if (style) ensureChild(properties, NS.word, "pStyle", { val: style }, wordOrder.pPr);
  if (levelNow() !== level)
    ensureChild(properties, NS.word, "outlineLvl", { val: (level ?? 10) - 1 }, wordOrder.pPr);
}

// ── Its text ─────────────────────────────────────────────────────────────────

const letters = new Set(["t", "delText", "tab", "softHyphen", "noBreakHyphen"]);

/** The old content with other words, where no more than words was edited. */
function respelled({ element, imported }: OldBlock, block: TextBlock): XmlElement[] | undefined {
  if (!isTextBlock(imported)) return undefined;
  const runs = (imported.content ?? []).filter((node): node is TextNode => node.type === "text");
  const copies = elements(element)
    .filter(({ local }) => local !== "pPr")
    .map((part) => copyNode(part));
  const places = copies.flatMap(textElements);
  if (places.length !== runs.length) return undefined;
  const placeOf = new Map(runs.map((run, index) => [run, places[index]]));
  const isText = (run: TextNode) => ["t", "delText"].includes(placeOf.get(run)!.local);
  const texts = spreadText(imported.content ?? [], block.content ?? [], isText);
  if (!texts || [...texts.values()].some((text) => /[\t\r\n]/.test(text))) return undefined;
  for (const [run, text] of texts) {
    setText(placeOf.get(run)!, text);
    setAttribute(placeOf.get(run)!, xmlNamespace, "xml:space", "preserve");
  }
  return copies;
}

/** What gives the text nodes of an import, in their order. */
function textElements(part: XmlElement): XmlElement[] {
  if (part.namespace === NS.word && letters.has(part.local)) {
    const isEmpty = ["t", "delText"].includes(part.local) && shownText(part) === "";
    return isEmpty ? [] : [part];
  }
  return elements(part).flatMap(textElements);
}

function newContent(
  paragraph: XmlElement,
  block: TextBlock,
  old: OldBlock | undefined,
  editing: Editing,
): XmlElement[] {
  const inherited = editing.formatting.ofParagraph(copyNode(paragraph)).run;
  const runs = old ? oldRuns(old, editing) : [];
  const notes = old ? oldNotes(old) : [];
  const { plainText } = editing;
  const wasHeading = old?.imported.type === "heading";
  let offset = 0;

  return (block.content ?? []).map((node) => {
    if (node.type === "footnote" || node.type === "endnote") {
      const at = notes.findIndex(({ note }) => sameNode(note, node));
      return at < 0 ? editing.notes.add(node) : copyNode(notes.splice(at, 1)[0].run);
    }
    if (node.type === "citation") throw new NotInPlace("Sources reach beyond the text.");
    if (node.marks?.some(({ type }) => type === "comment")) editing.hasOtherAnchors = true;
    const start = startLook(block, node, lookOfRun(inherited), { plainText, wasHeading });
    const wanted = lookOfMarks(node.marks, start);
    const run = createElement(NS.word, "w:r");
    const properties = nearestFormat(runs, wanted, offset);
    const now = lookOfRun(editing.formatting.ofRun(properties, inherited));
    setLook(properties, now, wanted);
    if (elements(properties).length > 0) append(run, properties);
    const change = node.marks?.find(isTrackedChange);
    const text = node.type === "text" ? node.text : "\n";
    append(run, ...textParts(text, change?.type === "deletion"));
    offset += text.length;
    return linked(changed(run, change), node.marks, editing);
  });
}

function textParts(text: string, deleted: boolean): XmlElement[] {
  if (/[\t\r\n]/.test(text)) return fragment(runText(text, { deleted }));
  const part = createElement(NS.word, deleted ? "w:delText" : "w:t", {}, [text]);
  setAttribute(part, xmlNamespace, "xml:space", "preserve");
  return [part];
}

/** The notes of a paragraph with the runs that refer to them. */
function oldNotes({ element, imported }: OldBlock): { note: InlineNode; run: XmlElement }[] {
  const isNote = ({ type }: InlineNode) => type === "footnote" || type === "endnote";
  const notes = isTextBlock(imported) ? (imported.content ?? []).filter(isNote) : [];
  const runs = descendants(element, NS.word, "r").filter(holdsNote);
  return notes.length === runs.length ? notes.map((note, at) => ({ note, run: runs[at] })) : [];
}

const holdsNote = (run: XmlElement) =>
  elements(run).some(({ local }) => local === "footnoteReference" || local === "endnoteReference");

/** A heading gives its look to text that doesn't name all of its own, and its weight to new text. */
function startLook(
  block: TextBlock,
  { marks = [] }: InlineNode,
  inherited: TextLook,
  { plainText, wasHeading }: { plainText: TextLook; wasHeading: boolean },
): TextLook {
  if (block.type !== "heading") return plainText;
  if (!namesItsType(marks)) return inherited;
  return wasHeading ? plainText : { ...plainText, bold: inherited.bold };
}

type OldRun = { properties: XmlElement | undefined; look: TextLook; start: number };

function oldRuns({ element }: OldBlock, { formatting }: Editing): OldRun[] {
  const inherited = formatting.ofParagraph(element).run;
  let offset = 0;
  return descendants(element, NS.word, "r")
    .filter((run) => !holdsNote(run))
    .map((run) => {
      const properties = child(run, NS.word, "rPr");
      const start = offset;
      offset += textContent(run).length;
      return { properties, look: lookOfRun(formatting.ofRun(properties, inherited)), start };
    });
}

/** The format of the run that looks most like the wanted one; among equals, of the nearest. */
function nearestFormat(runs: readonly OldRun[], wanted: TextLook, offset: number): XmlElement {
  const distance = ({ look, start }: OldRun) =>
    differences(look, wanted).length * 1e9 + Math.abs(start - offset);
  const [nearest] = runs.toSorted((one, other) => distance(one) - distance(other));
  return nearest?.properties ? copyNode(nearest.properties) : createElement(NS.word, "w:rPr");
}

function changed(run: XmlElement, change: Mark | undefined): XmlElement {
  if (!change || !isTrackedChange(change)) return run;
  const { id, author, date } = change.attrs;
  const element = createElement(NS.word, change.type === "insertion" ? "w:ins" : "w:del");
  for (const [name, value] of Object.entries({ id: id - 1, author, date: knownDate(date) }))
    if (value !== undefined) setAttribute(element, NS.word, `w:${name}`, value);
  append(element, run);
  return element;
}

function linked(run: XmlElement, marks: readonly Mark[] = [], { newLinks }: Editing): XmlElement {
  const link = marks.find((mark): mark is LinkMark => mark.type === "link");
  if (!link) return run;
  const element = createElement(NS.word, "w:hyperlink");
  setAttribute(element, NS.relationship, "r:id", newLinks.add(link.attrs.href));
  append(element, run);
  return element;
}
