// The Office objects of a document.

import type { RichDocument } from "../../../documents/model/rich-document";
import type { VbaHostOptions, VbaOfficeObject } from "../../host";
import { vbaFailure } from "../../runtime/values/failures";
import type { FileObjects, ObjectKind } from "../object-kinds";
import { commentKind } from "./comments/comment";
import { commentRangeKind } from "./comments/comment-range";
import { commentsKind } from "./comments/comments";
import { documentKind, paragraphKind, paragraphsKind } from "./document";
import { DocumentRun } from "./document-run";
import { findKind, replacementKind } from "./find/find";
import { fontKind } from "./formatting/font";
import { paragraphFormatKind } from "./formatting/paragraph-format";
import { pageSetupKind, textColumnsKind } from "./page-setup";
import { documentRangeKind, selectionKind, wordRangeKind } from "./ranges";
import { assertPositions, place } from "./text/places";
import { hasStory } from "./text/story";
import { charactersKind, sentencesKind, wordsKind } from "./units/unit-collections";
import {
  isPlaced,
  isTextRange,
  type WordKind,
  type WordObject,
  type WordObjectKind,
} from "./word-object";

const table: { readonly [Kind in WordKind]: WordObjectKind<Kind> } = {
  document: documentKind,
  documentRange: documentRangeKind,
  wordRange: wordRangeKind,
  wordSelection: selectionKind,
  paragraphs: paragraphsKind,
  paragraph: paragraphKind,
  wordFont: fontKind,
  wordParagraphFormat: paragraphFormatKind,
  wordFind: findKind,
  wordReplacement: replacementKind,
  wordWords: wordsKind,
  wordCharacters: charactersKind,
  wordSentences: sentencesKind,
  wordComments: commentsKind,
  wordComment: commentKind,
  wordCommentRange: commentRangeKind,
  wordPageSetup: pageSetupKind,
  wordTextColumns: textColumnsKind,
};
const kinds = new Map(Object.entries(table) as [string, ObjectKind<DocumentRun>][]);

export function wordObjects(
  model: RichDocument,
  options: VbaHostOptions,
): FileObjects<DocumentRun> {
  const run = new DocumentRun(model, options, keptSelection(options));
  placeSelection(run, options);
  const { activeSheet = 0, activeCell = "A1" } = options;
  return {
    run,
    kinds,
    root: (name) => roots.get(name)?.(run),
    applicationRoots: ["selection"],
    moduleObject: () => run.document,
    wordSelectionObject: () => run.selection,
    adopt: (object) => adopt(run, object),
    result() {
      const { start, end, typingMarks } = run.selection;
      const wordSelection = { start, end, ...(typingMarks && { typingMarks }) };
      return { model: run.model, activeSheet, activeCell, wordSelection };
    },
  };
}

const roots = new Map<string, (run: DocumentRun) => VbaOfficeObject>([
  ["activedocument", ({ document }) => document],
  ["thisdocument", ({ document }) => document],
  ["selection", ({ selection }) => selection],
]);

function keptSelection({ persistentSelection: kept }: VbaHostOptions) {
  if (kept && kept.kind !== "wordSelection") throw vbaFailure("Invalid persistent Word selection.");
  return kept as WordObject<"wordSelection"> | undefined;
}

/** The user's selection, or the one that the macro before has left. */
function placeSelection(run: DocumentRun, { wordSelection }: VbaHostOptions): void {
  const { selection } = run;
  const { start, end } = wordSelection ?? selection;
  const isAtStart = start === 0 && end === 0;
  // Macros that never touch the text run on documents with tables, too.
  if (isAtStart || (!wordSelection && !hasStory(run.model.doc))) {
    Object.assign(selection, { start: 0, end: 0 });
    if (wordSelection) delete selection.typingMarks;
  } else if (wordSelection) place(run, selection, start, end);
  else assertPositions(run, start, end);
}

/** An object that the macro kept goes on following the text, and so does its range. */
function adopt(run: DocumentRun, object: VbaOfficeObject): void {
  if (object.kind === "wordComment") run.comments.adopt(object as WordObject<"wordComment">);
  else if (isTextRange(object)) {
    if (!isPlaced(object) || object === run.selection) return; // that one has its place
    assertPositions(run, object.start, object.end);
    run.ranges.add(object);
  } else if ("range" in object) adopt(run, object.range as VbaOfficeObject);
}
