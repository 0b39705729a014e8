// Reads the text of a paragraph. White space in the file is layout and collapses to one
// blank; blanks, tabs and line breaks that somebody typed are elements of their own.

import { sameValue } from "../../../../core/model/same-value";
import { utf8Length } from "../../../../core/model/text/text-length";
import { givenAttribute, isElement, type XmlElement } from "../../../../core/office/xml/xml-tree";
import type { InlineNode, Mark } from "../../../../documents/model/rich-document";
import { hiddenTextNotice } from "../../converted-copy";
import { hiddenMarks } from "../run-properties";
import { ns } from "../vocabulary";
import { typedBlank } from "./parse-content";
import type { MarksFor } from "./text-styles";

const mostNodes = 40_000; // in all paragraphs of a file
const deepestNode = 64;
const mostText = 4 * 1024 * 1024; // bytes of UTF-8 in a file
const longestParagraph = 100_000; // characters, like the next
const mostBlanks = 100_000;

/** What the paragraphs and tables of one file have used up. */
export type OdtImportBudget = {
  nodes: number;
  bytes: number;
  tableElements: number;
  tableSlots: number;
  tableCells: number;
  /** What of the text was left out, in sentences for the user. */
  notices: Set<string>;
};

export function odtTextBudget(): OdtImportBudget {
  return {
    nodes: 0,
    bytes: 0,
    tableElements: 0,
    tableSlots: 0,
    tableCells: 0,
    notices: new Set(),
  };
}

/** They show no text, or text that doesn't belong to the paragraph. */
const leftOut = new Set([
  "note",
  "note-body",
  "note-citation",
  "ruby-text",
  "script",
  "execute-macro",
  "dde-connection-decl",
  "tracked-changes",
]);

/** They mark a place in the text and don't interrupt it. */
const placeMarks = new Set([
  "soft-page-break",
  ...["change", "bookmark", "reference-mark"].flatMap(withEnds),
  ...["toc-mark", "user-index-mark", "alphabetical-index-mark"].flatMap(withEnds),
]);

function withEnds(name: string): string[] {
  return [name, `${name}-start`, `${name}-end`];
}

/** Without styles, text has the marks of what is around it: none. */
const plain: MarksFor = (_, inherited) => inherited;

export function readOdtRuns(
  paragraph: XmlElement,
  budget: OdtImportBudget = odtTextBudget(),
  marksFor: MarksFor = plain,
): InlineNode[] {
  const reader = new ParagraphReader(budget, marksFor);
  reader.readVisible(paragraph, [], 0);
  return reader.runs;
}

/** The text alone, with a line feed for each line break. */
export function readOdtParagraph(paragraph: XmlElement): string {
  return readOdtRuns(paragraph)
    .map((node) => (node.type === "text" ? node.text : "\n"))
    .join("");
}

class ParagraphReader {
  readonly runs: InlineNode[] = [];
  readonly #budget: OdtImportBudget;
  readonly #marksFor: MarksFor;
  #length = 0;

  // White space collapses within a stretch of text, which any typed character and anything
  // left out ends. Before the first word it is dropped, and so it is behind the last one.
  #blank: Mark[] | undefined; // the marks of white space that waits for the next word
  #isStart = true;

  constructor(budget: OdtImportBudget, marksFor: MarksFor) {
    this.#budget = budget;
    this.#marksFor = marksFor;
  }

  /** Reads an element unless its style hides it. */
  readVisible(element: XmlElement, inherited: Mark[], depth: number): void {
    const marks = this.#marksFor(element, inherited);
    if (marks === hiddenMarks) this.#budget.notices.add(hiddenTextNotice);
    else this.#read(element, marks, depth);
  }

  /** Reads the children of an element, which stand at the given depth. */
  #read({ children }: XmlElement, marks: Mark[], depth: number): void {
    // Every blank is an element, and words stand between them. They don't count, or a few
    // chapters would use the budget up.
    for (const node of children) {
      if (node.kind === "text" || node.kind === "cdata") {
        this.#addText(node.text, marks);
        continue;
      }
      const typed = node.kind === "element" ? typedCharacters(node) : undefined;
      if (typed !== undefined) {
        this.#addTyped(typed, marks);
        continue;
      }
      this.#count(depth);
      if (node.kind === "element") this.#readElement(node, marks, depth);
    }
  }

  #count(depth: number) {
    this.#budget.nodes += 1;
    if (this.#budget.nodes > mostNodes || depth > deepestNode)
      throw new Error("This OpenDocument text is too complex.");
  }

  #readElement(element: XmlElement, marks: Mark[], depth: number) {
    const isText = element.namespace === ns.text || isFormControl(element);
    if (!isText || leftOut.has(element.local)) this.#endStretch();
    else if (!placeMarks.has(element.local)) this.readVisible(element, marks, depth + 1);
  }

  /** Text of the file, in which typed blanks may stand as characters. */
  #addText(text: string, marks: Mark[]) {
    const end = text.indexOf(typedBlank);
    this.#addStretch(end < 0 ? text : text.slice(0, end), marks);
    if (end < 0) return;
    const typed = text.slice(end);
    if (!/[ \t\r\n]/.test(typed)) this.#addTyped(typed.replaceAll(typedBlank, " "), marks);
    else
      for (const stretch of typed.slice(1).split(typedBlank)) {
        this.#addTyped(" ", marks);
        this.#addStretch(stretch, marks);
      }
  }

  #addStretch(text: string, marks: Mark[]) {
    const words = text.replace(/[ \t\r\n]+/g, " ");
    const start = words.startsWith(" ") ? 1 : 0;
    const end = words.endsWith(" ") ? words.length - 1 : words.length;
    if (start === 1) this.#blank ??= marks;
    if (start >= end) return;
    if (this.#blank && !this.#isStart) this.#add(" ", this.#blank);
    this.#add(words.slice(start, end), marks);
    this.#blank = end < words.length ? marks : undefined;
    this.#isStart = false;
  }

  #addTyped(characters: string, marks: Mark[]) {
    this.#endStretch();
    this.#add(characters, marks);
  }

  #endStretch() {
    if (this.#blank) this.#add(" ", this.#blank);
    this.#blank = undefined;
    this.#isStart = false;
  }

  #add(text: string, marks: Mark[]) {
    if (text === "") return;
    this.#length += text.length;
    this.#budget.bytes += utf8Length(text);
    if (this.#length > longestParagraph || this.#budget.bytes > mostText)
      throw new Error("OpenDocument expanded text exceeds its safe limit.");
    const last = this.runs.at(-1);
    if (text === "\n") this.runs.push({ type: "hardBreak" });
    else if (last?.type === "text" && sameValue(last.marks ?? [], marks)) last.text += text;
    else this.runs.push({ type: "text", text, ...(marks.length > 0 ? { marks } : {}) });
  }
}

/** What somebody filled in or chose stands in the line like any other text. */
function isFormControl(element: XmlElement): boolean {
  return isElement(element, ns.loext, "content-control");
}

/** The blanks, the tab or the line feed for which an element stands. */
function typedCharacters(element: XmlElement): string | undefined {
  if (element.namespace !== ns.text) return undefined;
  if (element.local === "s") return blanks(element);
  if (element.local === "tab") return "\t";
  return element.local === "line-break" ? "\n" : undefined;
}

function blanks(element: XmlElement): string {
  const count = givenAttribute(element, ns.text, "c")?.trim() ?? "1";
  if (!/^\+?\d{1,20}$/.test(count)) throw new Error("Invalid OpenDocument space count.");
  if (Number(count) > mostBlanks)
    throw new Error("OpenDocument repeated spaces exceed the paragraph limit.");
  return " ".repeat(Number(count));
}
