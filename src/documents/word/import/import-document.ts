// Makes a document of a Word file that another program wrote. Whatever the model can't
// hold becomes a phrase, and reading goes on, so that one pass names everything. Only a
// document without phrases may be edited: a save would lose the rest.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import { rootName } from "../../../core/office/xml/root-name";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { childrenNamed, descendants, type XmlElement } from "../../../core/office/xml/xml-tree";
import type { DocumentLayout } from "../../model/layout";
import type { DocumentReview } from "../../model/review-state";
import type { DocNode, RichDocument } from "../../model/rich-document";
import { readBlocks } from "./blocks";
import { changeIds } from "./change-ids";
import { CommentAnchors } from "./comments/comment-anchors";
import { readWordComments } from "./comments/comments";
import { normalizeWordReplyAnchors } from "./comments/reply-anchors";
import { runMarks } from "./formatting/run-marks";
import { wordFormatting, type WordFormatting } from "./formatting/word-formatting";
import { reportLeftoverParts } from "./leftover-parts";
import { wordLists } from "./lists/lists";
import { wordNoteContents } from "./notes";
import { readSection } from "./page/section";
import type { WordReading } from "./reading";
import { readSettings } from "./settings";

type WordImportResult = {
  model: RichDocument; // not validated yet
  issues: string[]; // in the order of their finding, each once
};

export function importWordDocument(files: OfficeFiles): WordImportResult {
  const issues = new Set<string>();
  const { root, body, others } = documentBody(files);
  if (others.length > 0) issues.add("several document bodies");
  const relationships = officeRelationships(files, documentPart);
  const settings = readSettings(files, issues);
  const notes = wordNoteContents(files, issues);
  const formatting = wordFormatting(files, issues);
  const { comments, commentIds } = readWordComments(files, issues, {
    runMarks: (properties, paragraph, href) =>
      runMarks(formatting.ofRun(properties, formatting.ofParagraph(paragraph).run), href),
    paragraphNumbering: (paragraph) => formatting.ofParagraph(paragraph).paragraph.numbering,
  });
  const commentFormatting = comments.length > 0 ? formattingOfComments(formatting) : undefined;
  const reading: WordReading = {
    files,
    issues,
    relationships,
    settings,
    formatting,
    notes,
    anchors: new CommentAnchors(commentIds, issues),
    changeId: changeIds(),
    lists: wordLists(files, issues),
    pictures: { sources: new Map(), shown: new Set() },
  };

  const layout = { ...defaultLayout(formatting), ...readSection(root, reading) };
  const content = readBlocks(body, reading);
  const doc: DocNode = {
    type: "doc",
    content: content.length > 0 ? content : [{ type: "paragraph" }],
  };
  normalizeWordReplyAnchors(doc, comments, issues);
  reading.anchors.reportEmpty(comments);
  notes.finish();
  reportLeftoverParts(files.keys(), reading.pictures.shown, issues);
  if (reading.anchors.isOpen) issues.add("unclosed comment anchors");

  const hasReview = settings.tracksChanges || comments.length > 0 || hasTrackedChanges(root);
  const review: DocumentReview = {
    enabled: settings.tracksChanges,
    author: "User",
    display: "markup",
    comments,
    ...(commentFormatting ? { commentFormatting } : {}),
  };
  return {
    model: { kind: "document", doc, layout, ...(hasReview ? { review } : {}) },
    issues: [...issues],
  };
}

function documentBody(files: OfficeFiles) {
  const bytes = files.get(documentPart);
  if (!bytes) throw new Error(missingBody(files));
  const { root } = parseLargeXml(bytes, "Word document XML");
  const [body, ...others] = childrenNamed(root, NS.word, "body");
  if (root.namespace !== NS.word || !body) throw new Error("Invalid Word document body.");
  return { root, body, others };
}

/** Some programs give the text another name than Word does. */
function missingBody(files: OfficeFiles): string {
  const links = [...officeRelationships(files, "").values()];
  const main = links.find(({ type }) => type.endsWith("/officeDocument"));
  const bytes = main && !main.external && files.get(relationshipTarget("", main.target));
  return bytes && rootName(bytes)?.namespace === NS.word
    ? "This Word file has its text in an unusual place. Save it again in Word, then open it."
    : "Word document body is missing.";
}

function formattingOfComments({ base, style }: WordFormatting) {
  return runMarks({ ...base.run, ...style("CommentText").run });
}

function defaultLayout({ base }: WordFormatting): DocumentLayout {
  const { fontFamily, fontSize = "", ligatures } = base.run;
  return {
    paper: "Letter",
    landscape: false,
    top: 1,
    right: 1,
    bottom: 1,
    left: 1,
    header: "",
    footer: "",
    pageNumbers: false,
    defaultFont: fontFamily,
    defaultSize: Number.parseFloat(fontSize),
    ...(ligatures ? { defaultLigatures: ligatures } : {}),
  };
}

function hasTrackedChanges(root: XmlElement): boolean {
  return ["ins", "del"].some((local) => descendants(root, NS.word, local).length > 0);
}
