// Opens Word packages. Our own files give back exactly the model that was saved; others
// are imported. What the model can't hold whole opens read-only as text, so that no save
// can lose it.

import type { ModelReadResult } from "../../core/model/document-model";
import { cutText } from "../../core/model/text/cut-text";
import { assertWithinLimits } from "../../core/office/limits";
import type { OfficeFiles } from "../../core/office/office-files";
import { documentPart } from "../../core/office/office-kinds";
import { NS } from "../../core/office/office-xml";
import { assertPassiveOfficeArchive } from "../../core/office/passive-archive";
import { documentStatePart, findState } from "../../core/office/state-part";
import { parseLargeXml } from "../../core/office/xml/bounded-xml";
import { isElement } from "../../core/office/xml/xml-tree";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { documentLayout } from "../model/layout";
import type { ParagraphNode, RichDocument, TextNode } from "../model/rich-document";
import { validateRichDocument } from "../model/validate";
import { bareText } from "./bare-text";
import { importWordDocument } from "./import/import-document";
import { rememberImport } from "./known-imports";

export type DocumentReadResult = ModelReadResult<RichDocument>;
type Unsupported = {
  features: string[]; // what a save would lose
  failure?: string; // or the sentence of a rule that the document breaks here
};

const hiddenText = "text formatting: vanish"; // of words, or of the end of a paragraph

const mostReasons = 5;
const mostParagraphs = 2_000; // of a read-only text
const mostLetters = 1_000_000; // of it: more would hold the window for seconds

export function readRichDocument(
  bytes: Uint8Array,
  parts = validateOfficeArchive(bytes),
): DocumentReadResult {
  const files = assertPassiveOfficeArchive(parts);
  const read = savedModel(files) ?? importedModel(files, bytes);
  if ("model" in read) return read;
  const { model, notices } = plainText(files, read);
  return {
    model,
    editable: false,
    originalPreserved: true,
    reason: [reasonOf(read), ...notices].join(" "),
  };
}

/**
 * The same of parts that were put together here, where a read-only document is of no use: its
 * reason is said behind `refusal`.
 */
export function readEditableParts(files: OfficeFiles, refusal = ""): DocumentReadResult {
  assertWithinLimits(files);
  const read = savedModel(assertPassiveOfficeArchive(files)) ?? importedModel(files);
  if ("model" in read) return read;
  throw new Error(refusal + reasonOf(read));
}

function reasonOf({ failure, features }: Unsupported): string {
  return failure
    ? `This Word file stays read-only, because the editor can’t hold all of it. ${failure}`
    : `This Word file stays read-only to preserve ${features.slice(0, mostReasons).join("; ")}.`;
}

/** Damage, a newer version or another program's edits only mean that the file is imported. */
function savedModel(files: OfficeFiles): DocumentReadResult | undefined {
  const state = findState(files, documentStatePart);
  if (!state) return undefined;
  try {
    return {
      model: withChangesShown(validateRichDocument(state.value.model)),
      editable: true,
      preserveArchive: state.value.preserveArchive === true,
      originalPreserved: true,
    };
  } catch {
    return undefined;
  }
}

/** Whoever saved the file may have hidden them: to others, the text would read as if agreed. */
function withChangesShown(model: RichDocument): RichDocument {
  const { review } = model;
  return !review?.display || review.display === "markup"
    ? model
    : { ...model, review: { ...review, display: "markup" } };
}

function importedModel(files: OfficeFiles, archive?: Uint8Array): DocumentReadResult | Unsupported {
  const { model, issues: features } = importWordDocument(files);
  if (features.length > 0) return { features };
  try {
    validateRichDocument(model);
  } catch (error) {
    return { features, failure: (error as Error).message };
  }
  if (archive) rememberImport(archive, model, files);
  return { model, editable: true, preserveArchive: true, originalPreserved: true };
}

/** With sentences on what the file holds besides agreed text. */
function plainText(
  files: OfficeFiles,
  { features }: Unsupported,
): { model: RichDocument; notices: string[] } {
  const { root } = parseLargeXml(files.get(documentPart), "Word document XML");
  if (!isElement(root, NS.word, "document")) throw new Error("Invalid Word document XML.");
  const texts = bareText(root);
  const first = texts.slice(0, mostParagraphs);
  const shown = firstLetters(first);
  const content = shown.map((text): ParagraphNode =>
    text.length > 0 ? { type: "paragraph", content: text } : { type: "paragraph" },
  );
  const doc = {
    type: "doc" as const,
    content: content.length > 0 ? content : [{ type: "paragraph" as const }],
  };
  const notices: string[] = [];
  if (shown.some((text) => text.some(({ marks }) => marks)))
    notices.push("Added and deleted words are marked, and not accepted yet.");
  if (features.includes(hiddenText))
    notices.push("What the original hides, such as notes to its authors, is shown here as well.");
  if (lettersIn(first) > mostLetters)
    notices.push(`Only its first ${mostLetters.toLocaleString("en-US")} letters are shown here.`);
  else if (texts.length > mostParagraphs)
    notices.push(
      `Only its first ${mostParagraphs.toLocaleString("en-US")} paragraphs are shown here.`,
    );
  return { model: { kind: "document", doc, layout: documentLayout() }, notices };
}

function firstLetters(texts: TextNode[][]): TextNode[][] {
  const first: TextNode[][] = [];
  let left = mostLetters;
  for (const text of texts) {
    if (left <= 0) break;
    const shown: TextNode[] = [];
    for (const node of text) {
      if (left > 0) shown.push({ ...node, text: cutText(node.text, left) });
      left -= node.text.length;
    }
    first.push(shown);
  }
  return first;
}

const lettersIn = (texts: TextNode[][]) =>
  texts.flat().reduce((letters, { text }) => letters + text.length, 0);
