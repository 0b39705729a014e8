// Saves larger edits into an imported Word file: new and changed paragraphs, lists, tables
// and pictures get elements of their own, and everything else stays as it was written.

import { setImmediate as othersTurn } from "node:timers/promises";
import { sameValue } from "../../../core/model/same-value";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import { handOverXml, parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import { child } from "../../../core/office/xml/xml-tree";
import { sameDocument } from "../../model/canonical";
import { documentLayout } from "../../model/layout";
import type { BlockNode, RichDocument } from "../../model/rich-document";
import { reviewDefaults } from "../../review/defaults";
import { wordFormatting } from "../import/formatting/word-formatting";
import { allowedInText, wordCommentNumbering } from "../import/lists/numbering";
import { freshParts } from "../write-document";
import { stylesPart } from "../styles-root";
import { wordPart } from "../write/markup";
import { addWordPart } from "./add-parts";
import { columnRoom } from "../write/section";
import { editBlocks } from "./edit-blocks";
import { editComments } from "./edit-comments";
import { EditedNotes } from "./edit-notes";
import { editPage } from "./edit-page";
import { NotInPlace, type Editing } from "./editing";
import { keepStyles } from "./keep-styles";
import { looksAlike } from "./looks-alike";
import { matchComments, withComments } from "./match-comments";
import { addHeadingStyles } from "./new-headings";
import { NewLinks } from "./new-links";
import { NewLists } from "./new-lists";
import { numberApart } from "./number-apart";
import { lookOfRun, type TextLook } from "./text-look";
import { trackChanges } from "./track-changes";

type DocumentVersions = {
  saved: RichDocument; // when the file was saved or opened
  imported: RichDocument; // as the file alone says it
  edited: RichDocument;
};

/**
 * The parts with the edited text, or nothing where the edit takes more than new blocks. Between
 * its steps the process may answer the page.
 */
export async function editImported(
  original: OfficeFiles,
  { saved, imported, edited }: DocumentVersions,
): Promise<OfficeFiles | undefined> {
  const layouts = [saved, edited].map(({ layout }) => documentLayout(layout));
  const reviews = [saved, edited].map(({ review }) => reviewDefaults(review));
  const [before, after] = reviews.map(({ comments }) => ({ ...saved, review: { comments } }));
  const files = new Map(original);
  const document = parseLargeXml(files.get(documentPart), "Word document XML");
  await othersTurn();
  const issues = new Set<string>();
  const newLists = new NewLists(files);
  addHeadingStyles(files, saved, edited);
  const formatting = wordFormatting(files, issues);
  const editing: Editing = {
    files,
    formatting,
    notes: new EditedNotes(files, formatting),
    lists: new Map(),
    numbering: wordCommentNumbering(files, issues, allowedInText),
    newLists,
    newLinks: new NewLinks(files),
    plainText: plainText(edited),
    hasOtherAnchors: !sameDocument(before, after),
  };
  try {
    const blocks = ({ doc }: RichDocument) => doc.content ?? [];
    const versions = { saved: blocks(saved), imported: blocks(imported), edited: blocks(edited) };
    const body = child(document.root, NS.word, "body")!;
    editBlocks(body, { ...versions, room: columnRoom(layouts[1]) }, editing);
    editing.newLinks.finish();
    editing.notes.finish(body);
    numberApart(body);
    if (editing.notes.hasNew) keepNoteStyles(files);
    if (editing.hasOtherAnchors) editComments(body, editing, edited);
    if (!sameValue(layouts[0], layouts[1])) editPage(body, files, layouts[0], layouts[1]);
    if (reviews[0].enabled !== reviews[1].enabled) trackChanges(files, reviews[1].enabled);
  } catch (error) {
    if (error instanceof NotInPlace) return undefined;
    throw error;
  }
  newLists.finish();
  await othersTurn();
  const body = packXml(document);
  handOverXml(body, document);
  return files.set(documentPart, body);
}

/** Whether the file, read by itself, shows the edited document. */
export function showsEdit(file: RichDocument, edited: RichDocument): boolean {
  const { header, footer, ...layout } = documentLayout(edited.layout);
  const page = { ...layout, header: header.trimEnd(), footer: footer.trimEnd() };
  const tracks = ({ review }: RichDocument) => reviewDefaults(review).enabled;
  const ids = matchComments(file, edited);
  return (
    sameDocument({ ...file, layout: page }, file) &&
    tracks(file) === tracks(edited) &&
    ids !== undefined &&
    looksAlike(edited.doc, withComments(file.doc, ids), plainText(edited))
  );
}

/** The numbers of new notes look as in a file of ours, unless this one has a look for them. */
function keepNoteStyles(files: OfficeFiles): void {
  const parts = ["word/footnotes.xml", "word/endnotes.xml"].flatMap(
    (part) => files.get(part) ?? [],
  );
  if (!files.has(stylesPart)) addWordPart(files, "styles", wordPart("styles", ""));
  const notes = (["footnote", "endnote"] as const).map((type) => ({ type, attrs: { text: "1" } }));
  const content: BlockNode[] = [{ type: "paragraph", content: notes }];
  const ours = freshParts({ kind: "document", doc: { type: "doc", content } }, new Date());
  keepStyles(parts, files, ours);
}

function plainText({ layout }: RichDocument): TextLook {
  const { defaultFont = "Arial", defaultSize = 12, defaultLigatures } = documentLayout(layout);
  const ligatures = defaultLigatures ? { ligatures: defaultLigatures } : {};
  return lookOfRun({ fontFamily: defaultFont, fontSize: `${defaultSize}pt`, ...ligatures });
}
