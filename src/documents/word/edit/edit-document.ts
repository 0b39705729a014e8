// Saves larger edits into an imported Word file: new and changed paragraphs, lists, tables
// and pictures get elements of their own, and everything else stays as it was written.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import { officeRelationships } from "../../../core/office/relationships";
import { handOverXml, parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import { child } from "../../../core/office/xml/xml-tree";
import { sameDocument } from "../../model/canonical";
import { documentLayout } from "../../model/layout";
import { largestListStart } from "../../model/node-rules";
import type { RichDocument } from "../../model/rich-document";
import { wordFormatting } from "../import/formatting/word-formatting";
import { wordCommentNumbering } from "../import/lists/numbering";
import { textWidth } from "../write/section";
import { editBlocks } from "./edit-blocks";
import { NotInPlace, type Editing } from "./editing";
import { looksAlike } from "./looks-alike";
import { NewLists } from "./new-lists";
import { lookOfRun, type TextLook } from "./text-look";

export type DocumentVersions = {
  saved: RichDocument; // when the file was saved or opened
  imported: RichDocument; // as the file alone says it
  edited: RichDocument;
};

/** The parts with the edited text, or nothing where the edit takes more than new blocks. */
export function editImported(
  original: OfficeFiles,
  { saved, imported, edited }: DocumentVersions,
): OfficeFiles | undefined {
  if (!sameDocument({ ...edited, doc: saved.doc }, saved)) return undefined;
  const files = new Map(original);
  const document = parseLargeXml(files.get(documentPart), "Word document XML");
  const issues = new Set<string>();
  const newLists = new NewLists(files);
  const editing: Editing = {
    files,
    formatting: wordFormatting(files, issues),
    relationships: officeRelationships(files, documentPart),
    lists: new Map(),
    numbering: wordCommentNumbering(files, issues, { maximumStart: largestListStart }),
    newLists,
    plainText: plainText(edited),
    width: textWidth(documentLayout(edited.layout)),
  };
  try {
    const [before, read, after] = [saved, imported, edited].map(({ doc }) => doc.content ?? []);
    const versions = { saved: before, imported: read, edited: after };
    editBlocks(child(document.root, NS.word, "body")!, versions, editing);
  } catch (error) {
    if (error instanceof NotInPlace) return undefined;
    throw error;
  }
  newLists.finish();
  const body = packXml(document);
  handOverXml(body, document);
  return files.set(documentPart, body);
}

/** Whether the file, read by itself after the edit, shows the document and else what it did. */
export function showsEdit(file: RichDocument, { imported, edited }: DocumentVersions): boolean {
  return (
    sameDocument({ ...file, doc: imported.doc }, imported) &&
    looksAlike(edited.doc, file.doc, plainText(edited))
  );
}

function plainText({ layout }: RichDocument): TextLook {
  const { defaultFont = "Arial", defaultSize = 12, defaultLigatures } = documentLayout(layout);
  const ligatures = defaultLigatures ? { ligatures: defaultLigatures } : {};
  return lookOfRun({ fontFamily: defaultFont, fontSize: `${defaultSize}pt`, ...ligatures });
}
