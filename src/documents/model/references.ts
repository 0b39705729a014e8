// What contents, note lists and bibliographies show. None of these lists is
// stored: they are collected from the text whenever a document is written.

import type {
  CitationAttributes,
  HeadingNode,
  InlineNode,
  RichDocumentNode,
} from "./rich-document";
import { hasControl, hasTextControl } from "./text-controls";

export const longestNote = 10_000;
export const longestCitationField = 500;

export type ReferenceItems = {
  headings: { level: number; title: string; href: string }[]; // `href` names its bookmark
  notes: NumberedNote[]; // the endnotes
  footnotes: NumberedNote[];
  citations: CitationAttributes[]; // one for each source
};

export type NumberedNote = { number: number; text: string };

/** Everything in document order, headings in tables and lists included. */
export function referenceItems(doc: RichDocumentNode): ReferenceItems {
  const headings: ReferenceItems["headings"] = [];
  const notes: NumberedNote[] = [];
  const footnotes: NumberedNote[] = [];
  const citations = new Map<string, CitationAttributes>();

  function collect(node: RichDocumentNode) {
    if (node.type === "heading")
      headings.push({
        level: node.attrs.level,
        title: titleOf(node),
        href: headingBookmark(headings.length + 1),
      });
    if (node.type === "endnote") notes.push({ number: notes.length + 1, text: node.attrs.text });
    if (node.type === "footnote")
      footnotes.push({ number: footnotes.length + 1, text: node.attrs.text });
    if (node.type === "citation" && !citations.has(node.attrs.key))
      citations.set(node.attrs.key, { ...node.attrs });
    node.content?.forEach(collect);
  }
  collect(doc);
  return { headings, notes, footnotes, citations: [...citations.values()] };
}

/** What contents with so many levels list. As in Word, a heading without words isn't among it. */
export function listedHeadings<Heading extends { level: number; title: string }>(
  headings: readonly Heading[],
  levels: number,
): Heading[] {
  return headings.filter(({ level, title }) => level <= levels && title.trim() !== "");
}

/** Without deleted words: in a list, nothing would strike them out. */
function titleOf({ content = [] }: HeadingNode): string {
  const isDeleted = ({ marks }: InlineNode) => marks?.some(({ type }) => type === "deletion");
  return content.map((node) => (isDeleted(node) ? "" : textOf(node))).join("");
}

/** The name that writers give the bookmark of a document's nth heading, from 1. */
export function headingBookmark(number: number): string {
  return `TamwickHeading${number}`;
}

/** Notes and citations give no text, a line break gives a line feed. */
export function textOf(node: RichDocumentNode): string {
  if (node.type === "text") return node.text;
  if (node.type === "hardBreak") return "\n";
  let text = "";
  for (const child of node.content ?? []) text += textOf(child);
  return text;
}

export function citationLabel({ author, year }: CitationAttributes): string {
  return `(${author}, ${year})`;
}

export function bibliographyLabel(source: CitationAttributes): string {
  const { author, year, title, publisher } = source;
  return `${author} (${year}). ${title}${publisher ? `. ${publisher}` : ""}.`;
}

/** How copies without pages mark a note, in the text and in the lists behind it. */
export const noteLabels = {
  footnote: (number: number) => `[${number}]`,
  endnote: (number: number) => `[E${number}]`,
};

type NoteList = { title: string; notes: { label: string; text: string }[] };

/** The notes behind the text of such a copy. */
export function noteLists({ footnotes, notes }: ReferenceItems): NoteList[] {
  const list = (title: string, kind: keyof typeof noteLabels, all: readonly NumberedNote[]) => ({
    title,
    notes: all.map(({ number, text }) => ({ label: noteLabels[kind](number), text })),
  });
  return [list("Footnotes", "footnote", footnotes), list("Endnotes", "endnote", notes)].filter(
    ({ notes }) => notes.length > 0,
  );
}

/** Checks a node whose attributes nobody has checked before. Other types pass. */
export function validateReference(node: { type: string; attrs?: object }): void {
  const attrs = (node.attrs ?? {}) as Record<string, unknown>;
  switch (node.type) {
    case "tableOfContents":
      if (!isHeadingLevel(attrs.levels)) throw new Error("Choose 1–6 heading levels.");
      return;
    case "endnote":
    case "footnote":
      if (!isNoteText(attrs.text)) throw new Error("Enter a note of up to 10,000 characters.");
      return;
    case "citation":
      validateCitation(attrs);
  }
}

export function isHeadingLevel(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 6;
}

function isNoteText(text: unknown): boolean {
  return (
    typeof text === "string" &&
    text.length <= longestNote &&
    text.trim() !== "" &&
    !hasTextControl(text)
  );
}

function validateCitation({ key, author, year, title, publisher }: Record<string, unknown>) {
  const isField = (value: unknown) =>
    typeof value === "string" && value.length <= longestCitationField && !hasControl(value);
  if (![key, author, year, title, publisher].every(isField)) throw new Error("Invalid citation.");
  const isBlank = (value: unknown) => (value as string).trim() === "";
  if (key === "" || [author, year, title].some(isBlank))
    throw new Error("Enter the author, year and title.");
}
