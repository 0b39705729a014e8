// Saves larger edits into an imported Word file: new and changed paragraphs, lists, tables
// and pictures get elements of their own, and everything else stays as it was written.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { officeRelationships } from "../../../core/office/relationships";
import { handOverXml, parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  child,
  childrenNamed,
  createElement,
  elements,
  insertBefore,
  removeNode,
} from "../../../core/office/xml/xml-tree";
import { sameValue } from "../../../core/model/same-value";
import { reviewDefaults } from "../../review/defaults";
import { word, wordPart } from "../write/markup";
import { addWordPart } from "./add-parts";
import { editPage } from "./edit-page";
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
  const layouts = [saved, edited].map(({ layout }) => documentLayout(layout));
  const reviews = [saved, edited].map(({ review }) => reviewDefaults(review));
  const [before, after] = reviews.map(({ comments }) => ({ ...saved, review: { comments } }));
  if (!sameDocument(before, after)) return undefined;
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
    const blocks = ({ doc }: RichDocument) => doc.content ?? [];
    const versions = { saved: blocks(saved), imported: blocks(imported), edited: blocks(edited) };
    const body = child(document.root, NS.word, "body")!;
    editBlocks(body, versions, editing);
    if (!sameValue(layouts[0], layouts[1])) editPage(body, files, layouts[0], layouts[1]);
    if (reviews[0].enabled !== reviews[1].enabled) trackChanges(files, reviews[1].enabled);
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
  const { header, footer, ...layout } = documentLayout(edited.layout);
  const page = { ...layout, header: header.trimEnd(), footer: footer.trimEnd() };
  const { comments = [] } = imported.review ?? {};
  const review = { ...file.review, enabled: edited.review?.enabled === true, comments };
  return (
    sameDocument(
      { ...file, doc: edited.doc },
      { ...file, doc: edited.doc, layout: page, review },
    ) && looksAlike(edited.doc, file.doc, plainText(edited))
  );
}

/** The first of the settings are about the view; all others follow this one. */
const beforeTracking = (
  "writeProtection view zoom removePersonalInformation removeDateAndTime doNotDisplayPageBoundaries " +
  "displayBackgroundShape printPostScriptOverText printFractionalCharacterWidth printFormsData " +
  "embedTrueTypeFonts embedSystemFonts saveSubsetFonts saveFormsData mirrorMargins " +
  "alignBordersAndEdges bordersDoNotSurroundHeader bordersDoNotSurroundFooter gutterAtTop " +
  "hideSpellingErrors hideGrammaticalErrors activeWritingStyle proofState formsDesign " +
  "attachedTemplate linkStyles stylePaneFormatFilter stylePaneSortMethod documentType mailMerge " +
  "revisionView"
).split(" ");

function trackChanges(files: OfficeFiles, enabled: boolean): void {
  const bytes = files.get("word/settings.xml");
  if (!bytes) {
    addWordPart(files, "settings", wordPart("settings", enabled ? word("trackRevisions") : ""));
    return;
  }
  const settings = parseOfficeXml(bytes);
  for (const old of childrenNamed(settings.root, NS.word, "trackRevisions")) removeNode(old);
  const next = elements(settings.root).find(({ local }) => !beforeTracking.includes(local));
  if (enabled) insertBefore(settings.root, createElement(NS.word, "w:trackRevisions"), next);
  files.set("word/settings.xml", packXml(settings));
}

function plainText({ layout }: RichDocument): TextLook {
  const { defaultFont = "Arial", defaultSize = 12, defaultLigatures } = documentLayout(layout);
  const ligatures = defaultLigatures ? { ligatures: defaultLigatures } : {};
  return lookOfRun({ fontFamily: defaultFont, fontSize: `${defaultSize}pt`, ...ligatures });
}
