// Reads footnotes and endnotes as plain texts, and gives each to the place in the
// text that refers to it.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { elementText } from "../../../core/office/xml/write-xml";
import {
  attribute,
  child,
  descendants,
  elements,
  givenAttribute,
  isElement,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { longestNote } from "../../model/references";
import type { EndnoteNode, FootnoteNode } from "../../model/rich-document";
import { stylesRoot } from "../styles-root";
import { defaultStyleId } from "./formatting/word-formatting";
import { saysNothing } from "./says-nothing";
import { isDecimalId, onOff, shownText, wordValue, type ImportIssues } from "./word-values";

export type NoteType = "footnote" | "endnote";

export type WordNotes = {
  /** The note that a `footnoteReference` or `endnoteReference` stands for, if there is one. */
  reference(type: NoteType, element: XmlElement): FootnoteNode | EndnoteNode | undefined;
  /** To be called after the last reference. */
  finish(): void;
};

const separators = new Set(["separator", "continuationSeparator"]);

export function wordNoteContents(files: OfficeFiles, issues: ImportIssues): WordNotes {
  const notes = new Map([
    ...readNotes(files, "footnote", issues),
    ...readNotes(files, "endnote", issues),
  ]);
  const used = new Set<string>();

  return {
    reference(type, element) {
      const key = noteKey(type, element);
      const text = notes.get(key);
      if (text === undefined) {
        issues.add(`missing ${type} content`);
        return undefined;
      }
      if (used.has(key)) issues.add(`repeated ${type} references`);
      if (onOff(attribute(element, NS.word, "customMarkFollows")))
        issues.add(`custom ${type} reference marks`);
      used.add(key);
      return { type, attrs: { text } };
    },
    finish() {
      if (used.size < notes.size) issues.add("unreferenced note content");
    },
  };
}

function noteKey(type: NoteType, element: XmlElement): string {
  return `${type}:${attribute(element, NS.word, "id")}`;
}

function readNotes(files: OfficeFiles, type: NoteType, issues: ImportIssues): Map<string, string> {
  const notes = new Map<string, string>();
  const bytes = files.get(`word/${type}s.xml`);
  if (!bytes) return notes;
  const { root } = parseOfficeXml(bytes, `${type}s`);
  const all = stylesRoot(files);
  const styles = all ? descendants(all, NS.word, "style") : [];
  const plainStyle = defaultStyleId(styles);
  const plain = styles.find((style) => attribute(style, NS.word, "styleId") === plainStyle);
  const saidOfAll = new Set(elements(child(plain, NS.word, "pPr")).map(elementText));
  const reading = { type, issues, plainStyle, saidOfAll };
  if (!isElement(root, NS.word, `${type}s`)) throw new Error(`Invalid Word ${type} part.`);
  for (const element of elements(root)) {
    const kind = attribute(element, NS.word, "type");
    if (!isElement(element, NS.word, type)) issues.add(`unsupported ${type} content`);
    else if (separators.has(kind)) checkSeparator(element, type, issues);
    else if (!isNote(element) || notes.has(noteKey(type, element)))
      issues.add(`invalid ${type} identifiers`);
    else notes.set(noteKey(type, element), noteText(element, reading));
  }
  return notes;
}

/** The lines between text and notes are notes of a kind too. */
function checkSeparator(element: XmlElement, type: NoteType, issues: ImportIssues): void {
  const below = (local: string) => descendants(element, NS.word, local);
  if (below("drawing").length > 0 || below("t").some((text) => textContent(text) !== ""))
    issues.add(`custom ${type} separators`);
}

function isNote(element: XmlElement): boolean {
  const kind = givenAttribute(element, NS.word, "type") ?? "normal";
  const id = attribute(element, NS.word, "id");
  return kind === "normal" && isDecimalId(id) && id !== "0";
}

// ── Text ─────────────────────────────────────────────────────────────────────

type NoteReading = {
  type: NoteType;
  issues: ImportIssues;
  plainStyle: string;
  saidOfAll: ReadonlySet<string>; // of plain paragraphs; LibreOffice repeats it in each note
};

function noteText(note: XmlElement, reading: NoteReading): string {
  const { type, issues } = reading;
  const paragraphs: string[] = [];
  for (const element of elements(note))
    if (isElement(element, NS.word, "p")) paragraphs.push(paragraphText(element, reading));
    else issues.add(`complex ${type} content`);
  const text = paragraphs.join("\n");
  if (text.trim() === "" || text.length > longestNote)
    issues.add(`empty or oversized ${type} content`);
  return text;
}

function paragraphText(paragraph: XmlElement, reading: NoteReading): string {
  const { type, issues, plainStyle, saidOfAll } = reading;
  const isPlain = (part: XmlElement) =>
    saysNothing(part) ||
    saidOfAll.has(elementText(part)) ||
    (isElement(part, NS.word, "pStyle") && wordValue(part) === plainStyle) ||
    (isElement(part, NS.word, "rPr") && elements(part).length === 0);
  let text = "";
  for (const run of elements(paragraph))
    if (isElement(run, NS.word, "r"))
      for (const part of elements(run)) text += pieceText(part, type, issues);
    else if (!isElement(run, NS.word, "pPr") || !elements(run).every(isPlain))
      issues.add(`formatted or complex ${type} content`);
  return text;
}

function pieceText(part: XmlElement, type: NoteType, issues: ImportIssues): string {
  if (part.namespace !== NS.word) {
    issues.add(`embedded ${type} content`);
    return "";
  }
  switch (part.local) {
    case "t":
      return shownText(part);
    case "tab":
      return "\t";
    case "br":
    case "cr":
      if (!["", "textWrapping"].includes(attribute(part, NS.word, "type")))
        issues.add(`complex ${type} breaks`);
      return "\n";
    case `${type}Ref`:
      return "";
    case "rPr":
      if (!isNumberFormat(part, type)) issues.add(`formatted ${type} content`);
      return "";
    default:
      issues.add(`complex ${type} content`);
      return "";
  }
}

/** The note's own number has a style, which every note gets again when it is written. */
function isNumberFormat(properties: XmlElement, type: NoteType): boolean {
  const name = type === "footnote" ? "Footnote" : "Endnote";
  const styles = [`${name}Reference`, `${name}Characters`]; // the second is LibreOffice's
  return elements(properties).every(
    (part) => isElement(part, NS.word, "rStyle") && styles.includes(wordValue(part)),
  );
}
