// Opens Word packages. Our own files give back exactly the model that was saved; others
// are imported. What the model can't hold whole opens read-only as text, so that no save
// can lose it.

import type { ModelReadResult } from "../../core/model/document-model";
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
import type { ParagraphNode, RichDocument } from "../model/rich-document";
import { validateRichDocument } from "../model/validate";
import { importWordDocument } from "./import/import-document";
import { rememberImport } from "./known-imports";
import { paragraphTexts } from "./paragraph-texts";

export type DocumentReadResult = ModelReadResult<RichDocument>;
type Unsupported = { features: string }; // what a save would lose

const mostReasons = 5;
const mostParagraphs = 2_000; // of a read-only text

export function readRichDocument(
  bytes: Uint8Array,
  parts = validateOfficeArchive(bytes),
): DocumentReadResult {
  const files = assertPassiveOfficeArchive(parts);
  const read = savedModel(files) ?? importedModel(files, bytes);
  if ("model" in read) return read;
  const { model, isCut } = plainText(files);
  const reason = `This Word file stays read-only to preserve ${read.features}.`;
  const cut = ` Only its first ${mostParagraphs.toLocaleString("en-US")} paragraphs are shown here.`;
  return {
    model,
    editable: false,
    originalPreserved: true,
    reason: isCut ? reason + cut : reason,
  };
}

/** The same of parts that were put together here, where a read-only document is of no use. */
export function readEditableParts(files: OfficeFiles): DocumentReadResult {
  assertWithinLimits(files);
  const read = savedModel(assertPassiveOfficeArchive(files)) ?? importedModel(files);
  if ("model" in read) return read;
  throw new Error(
    `This file can’t be opened, because a copy would lose ${read.features}. The original is unchanged.`,
  );
}

/** Damage, a newer version or another program's edits only mean that the file is imported. */
function savedModel(files: OfficeFiles): DocumentReadResult | undefined {
  const state = findState(files, documentStatePart);
  if (!state) return undefined;
  try {
    return {
      model: validateRichDocument(state.value.model),
      editable: true,
      preserveArchive: state.value.preserveArchive === true,
      originalPreserved: true,
    };
  } catch {
    return undefined;
  }
}

function importedModel(files: OfficeFiles, archive?: Uint8Array): DocumentReadResult | Unsupported {
  const { model, issues: reasons } = importWordDocument(files);
  if (reasons.length === 0)
    try {
      validateRichDocument(model);
      if (archive) rememberImport(archive, model, files);
      return { model, editable: true, preserveArchive: true, originalPreserved: true };
    } catch (error) {
      reasons.push((error as Error).message);
    }
  return { features: reasons.slice(0, mostReasons).join("; ").replace(/\.$/, "") };
}

function plainText(files: OfficeFiles): { model: RichDocument; isCut: boolean } {
  const { root } = parseLargeXml(files.get(documentPart), "Word document XML");
  if (!isElement(root, NS.word, "document")) throw new Error("Invalid Word document XML.");
  const texts = paragraphTexts(root);
  const content = texts
    .slice(0, mostParagraphs)
    .map((text): ParagraphNode =>
      text === ""
        ? { type: "paragraph" }
        : { type: "paragraph", content: [{ type: "text", text }] },
    );
  const doc = {
    type: "doc" as const,
    content: content.length > 0 ? content : [{ type: "paragraph" as const }],
  };
  return {
    model: { kind: "document", doc, layout: documentLayout() },
    isCut: texts.length > mostParagraphs,
  };
}
