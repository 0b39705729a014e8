// The one line of a header or footer, told apart into its texts and its fields.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  descendants,
  elements,
  isElement,
  textContent,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { shownText } from "../word-values";

type MarginLine = {
  texts: XmlElement[]; // outside of fields
  text: string;
  behindField: string; // the text behind the first field
  fields: string[]; // what each field shows; "PAGE" is the page number
  openFields: number;
  isPlain: boolean; // holds nothing but text and fields
};

/** All that the model keeps of a header or footer. */
export function marginContent({ text, behindField, fields }: MarginLine) {
  return { text: (text + behindField).trimEnd(), hasNumber: fields.includes("PAGE") };
}

const withoutContent = new Set(
  "pPr rPr bookmarkStart bookmarkEnd proofErr lastRenderedPageBreak".split(" "),
);

export function marginLine(root: XmlElement): MarginLine {
  const paragraphs = elements(root);
  const isPlain =
    paragraphs.length === 1 &&
    isElement(paragraphs[0], NS.word, "p") &&
    descendants(root, NS.word, "numPr").length === 0;
  const line: MarginLine = {
    texts: [],
    text: "",
    behindField: "",
    fields: [],
    openFields: 0,
    isPlain,
  };
  for (const paragraph of paragraphs) readInto(line, paragraph);
  return { ...line, fields: line.fields.map((field) => field.trim()) };
}

function readInto(line: MarginLine, element: XmlElement): void {
  for (const part of elements(element)) {
    const local = part.namespace === NS.word ? part.local : "";
    if (withoutContent.has(local)) continue;
    if (local === "t") addText(line, part);
    else if (local === "fldSimple") line.fields.push(attribute(part, NS.word, "instr"));
    else if (local === "fldChar") markField(line, attribute(part, NS.word, "fldCharType"));
    else if (local === "instrText") addInstruction(line, textContent(part));
    else {
      if (local !== "r") line.isPlain = false;
      readInto(line, part);
    }
  }
}

/** What a field last showed is no text: it is worked out again on every page. */
function addText(line: MarginLine, element: XmlElement): void {
  if (line.openFields > 0) return;
  line.texts.push(element);
  const text = shownText(element);
  if (line.fields.length > 0) line.behindField += text;
  else line.text += text;
}

function markField(line: MarginLine, type: string): void {
  if (type === "begin") {
    if (line.openFields === 0) line.fields.push("");
    else addInstruction(line, "{"); // a field within a field
    line.openFields += 1;
  } else if (type === "end") line.openFields -= 1;
}

function addInstruction(line: MarginLine, text: string): void {
  line.fields.push((line.fields.pop() ?? "") + text);
}
