// Writes a document as a Word file that any word processor opens. It also carries the
// exact model, so that reading it back loses nothing.

import { setImmediate as othersTurn } from "node:timers/promises";
import type { OfficeFiles } from "../../core/office/office-files";
import { documentPart } from "../../core/office/office-kinds";
import { documentLayout } from "../model/layout";
import { referenceItems } from "../model/references";
import type { RichDocument } from "../model/rich-document";
import { validateRichDocument } from "../model/validate";
import { validateReview } from "../review/validate-review";
import { addDocumentState, packDocument } from "./document-state";
import { writeBlocks } from "./write/blocks";
import { commentAnchors } from "./write/comment-anchors";
import { writeComments } from "./write/comments";
import { ListDefinitions } from "./write/list-definitions";
import { wordPart } from "./write/markup";
import { notesPart } from "./write/notes";
import { columnRoom, writeSection } from "./write/section";
import { addCoreProperties, settingsPart } from "./write/settings";
import { stylesPart, type HeadingLook } from "./write/styles";
import { WordPackage } from "./write/word-package";
import { writingTo } from "./write/writing";

/**
 * The same model at the same time gives the same bytes, at most 10 MiB. Between its steps
 * the process may answer the page.
 */
export async function writeRichDocument(
  model: RichDocument,
  { now = new Date() }: { now?: Date } = {},
): Promise<Uint8Array> {
  const files = freshParts(model, now);
  await othersTurn();
  addDocumentState(files, model);
  await othersTurn();
  return packDocument(files, now);
}

/** All parts but the one with the exact model, which has to be added last. */
export function freshParts(
  model: RichDocument,
  now: Date,
  headings: readonly HeadingLook[] = [],
): OfficeFiles {
  return writeParts(validateRichDocument(model), now, headings).files();
}

function writeParts(model: RichDocument, now: Date, headings: readonly HeadingLook[]): WordPackage {
  const layout = documentLayout(model.layout);
  const review = validateReview(model);
  const target = new WordPackage();
  target.relate("", { type: "officeDocument", target: documentPart });
  const lists = new ListDefinitions();
  const writing = writingTo(target, {
    lists,
    anchors: commentAnchors(model.doc, review.comments),
    references: referenceItems(model.doc),
    headings,
  });

  const body = writeBlocks(model.doc.content, { quotes: 0, ...columnRoom(layout) }, writing);
  const section = writeSection(layout, target);
  target.addWordPart(
    "document.xml",
    "document.main",
    wordPart("document", `<w:body>${body}${section}</w:body>`),
  );
  writeComments(review, writing);

  const add = (name: string, content: string) => {
    target.addWordPart(`${name}.xml`, name, content);
    target.relate(documentPart, { type: name, target: `${name}.xml` });
  };
  if (!lists.isEmpty) add("numbering", lists.part());
  if (writing.footnotes.length > 0) add("footnotes", notesPart("footnote", writing.footnotes));
  if (writing.endnotes.length > 0) add("endnotes", notesPart("endnote", writing.endnotes));
  add("styles", stylesPart(layout, review, writing));
  add("settings", settingsPart(review, writing));
  // Nothing has checked what kind of value the title is.
  addCoreProperties(target, String(model.title || "Document"), now);
  target.relate(documentPart, {
    id: "rIdTamwickZezavav",
    type: "customXml",
    target: "../customXml/tamwick-zezavav.xml",
  });
  return target;
}
