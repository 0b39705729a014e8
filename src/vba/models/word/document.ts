// The document itself, and its paragraphs as a collection.

import { VbaError } from "../../runtime/values/failures";
import { longNumber } from "../../runtime/values/numbers";
import type { VbaValue } from "../../runtime/values/vba-value";
import { type Member, members, ownerMembers, readOnly } from "../object-kinds";
import type { DocumentRun } from "./document-run";
import { lineSpacingMethods, paragraphProperties } from "./formatting/paragraph-format";
import {
  assertPositions,
  boundsOf,
  makeRange,
  paragraphRange,
  touchedParagraphs,
} from "./text/places";
import { unitMembers } from "./units/unit-collections";
import { type TextRange, wordObject, type WordObject, type WordObjectKind } from "./word-object";

const wholeStory = (): TextRange => wordObject("documentRange", {});

/** The members of a range that the document has for its whole story. */
const unitsOfStory = Object.fromEntries(
  Object.entries(unitMembers(true)).map(([name, { read }]) => [
    name,
    { read: (run: DocumentRun) => read!(run, wholeStory()) },
  ]),
);

export const documentKind: WordObjectKind<"document"> = {
  members: members<DocumentRun, WordObject<"document">>({
    ...ownerMembers,
    parent: readOnly(({ application }) => application),
    content: { read: wholeStory },
    paragraphs: { read: () => wordObject("paragraphs", { range: wholeStory() }) },
    comments: { read: () => wordObject("wordComments", {}) },
    pagesetup: { read: () => wordObject("wordPageSetup", {}) },
    ...unitsOfStory,
    range: {
      call(run, _document, [first, last]) {
        const { length } = run.story.text;
        const span = assertPositions(run, first ?? 0, last ?? length);
        if (span.start === length)
          throw new VbaError(4608, "Word range start is after the final paragraph.");
        return makeRange(run, span);
      },
      takes: ["start", "end"],
    },
  }),
  isSame: () => true,
  moduleMembers: [
    "content",
    "range",
    "paragraphs",
    "words",
    "sentences",
    "characters",
    "comments",
    "pagesetup",
    "parent",
    "application",
    "creator",
  ],
};

// --- Paragraphs -------------------------------------------------------------------

type Paragraphs = WordObject<"paragraphs">;

export const paragraphsKind: WordObjectKind<"paragraphs"> = {
  members: members<DocumentRun, Paragraphs>({
    ...(ownerMembers as Record<string, Member<DocumentRun, Paragraphs>>),
    ...paragraphProperties,
    ...lineSpacingMethods,
    count: { read: (run, paragraphs) => longNumber(countOf(run, paragraphs)) },
    first: { read: (run, paragraphs) => item(run, paragraphs, [1]) },
    last: { read: (run, paragraphs) => item(run, paragraphs, [countOf(run, paragraphs)]) },
    item: { call: item, takes: ["index"] },
  }),
  call: item,
  takes: ["index"],
  items(run, { range }) {
    const { start, end } = touchedParagraphs(run, range);
    return Array.from({ length: end - start + 1 }, (_, at) => {
      run.tick();
      return paragraphObject(run, start + at);
    });
  },
};

function countOf(run: DocumentRun, { range }: Paragraphs): number {
  const { start, end } = touchedParagraphs(run, range);
  return end - start + 1;
}

function item(run: DocumentRun, paragraphs: Paragraphs, args: readonly VbaValue[]): VbaValue {
  if (args.length !== 1) throw new VbaError(450);
  const [index] = args;
  const count = countOf(run, paragraphs);
  if (typeof index !== "number" || !Number.isInteger(index) || index < 1 || index > count)
    throw new VbaError(5941, "The requested paragraph is not in this collection.");
  return paragraphObject(run, touchedParagraphs(run, paragraphs.range).start + index - 1);
}

function paragraphObject(run: DocumentRun, paragraph: number): VbaValue {
  return wordObject("paragraph", { range: paragraphRange(run, paragraph) });
}

export const paragraphKind: WordObjectKind<"paragraph"> = {
  members: members<DocumentRun, WordObject<"paragraph">>({
    ...(ownerMembers as Record<string, Member<DocumentRun, WordObject<"paragraph">>>),
    ...paragraphProperties,
    range: { read: (run, { range }) => makeRange(run, boundsOf(run, range)) },
    format: { read: (_run, { range }) => wordObject("wordParagraphFormat", { range }) },
  }),
};
