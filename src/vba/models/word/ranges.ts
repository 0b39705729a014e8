// Range and Selection: a part of the story that macros read, write, move and format.

import { VbaError, vbaFailure } from "../../runtime/values/failures";
import { longNumber } from "../../runtime/values/numbers";
import type { VbaValue } from "../../runtime/values/vba-value";
import { type Member, members, ownerMembers, readOnly } from "../object-kinds";
import type { DocumentRun } from "./document-run";
import { findOf } from "./find/find";
import { ownLook } from "./formatting/font";
import { replaceSpan, replaceText } from "./text/edit-text";
import { boundsOf, makeRange, place } from "./text/places";
import { characterSetMembers } from "./units/character-sets";
import { deleteMember } from "./units/delete";
import { lowerBound } from "./units/division";
import { movementMembers } from "./units/movement";
import { unitMembers } from "./units/unit-collections";
import { refusalOf } from "./word-failures";
import {
  isPlaced,
  type TextRange,
  wordObject,
  type WordMember,
  type WordObject,
  type WordObjectKind,
} from "./word-object";
import { textOf, wholeNumber } from "./word-values";

const duplicate: WordMember = {
  read: (run, range) => makeRange(run, boundsOf(run, range)),
};

const rangeMembers: Record<string, WordMember> = {
  ...ownerMembers,
  document: readOnly(({ document }) => document),
  text: {
    read: shownText,
    write: (run, range, value) => void replaceText(run, range, textOf(value)),
  },
  start: position("start"),
  end: position("end"),
  duplicate,
  range: duplicate,
  storytype: { read: () => longNumber(1) },
  bold: ownLook("bold"),
  italic: ownLook("italic"),
  underline: ownLook("underline"),
  font: { read: (_run, range) => wordObject("wordFont", { range }) },
  paragraphformat: { read: (_run, range) => wordObject("wordParagraphFormat", { range }) },
  paragraphs: { read: (_run, range) => wordObject("paragraphs", { range }) },
  comments: { read: (_run, range) => wordObject("wordComments", { range }) },
  find: { read: (run, range) => findOf(run, range) },
  ...unitMembers(false),
  ...movementMembers,
  ...characterSetMembers,
  delete: deleteMember,

  setrange: {
    call(run, range, args) {
      if (args.length !== 2) throw new VbaError(450);
      place(run, range, args[0], args[1]);
      return undefined;
    },
    takes: ["start", "end"],
  },
  collapse: {
    call(run, range, [direction = 1]) {
      if (direction !== 0 && direction !== 1) throw new VbaError(5);
      const { start, end } = boundsOf(run, range);
      const point = Math.min(direction === 1 ? start : end, run.story.text.length - 1);
      place(run, range, point, point);
      return undefined;
    },
    takes: ["direction"],
  },
  select: {
    call(run, range) {
      Object.assign(run.selection, boundsOf(run, range));
      return undefined;
    },
  },
  insertafter: insertion((run, range, text) => {
    // Text never lands behind the last paragraph.
    const end = Math.min(boundsOf(run, range).end, run.story.text.length - 1);
    insert(run, range, text, end);
  }),
  insertbefore: insertion((run, range, text) =>
    insert(run, range, text, boundsOf(run, range).start),
  ),
  insertparagraphafter: { call: (run, range) => insertParagraph(run, range, "end") },
  insertparagraphbefore: { call: (run, range) => insertParagraph(run, range, "start") },
};

function rangeKind<Kind extends "wordRange" | "documentRange" | "wordSelection">(
  kind: Kind,
  more: Record<string, Member<DocumentRun, WordObject<Kind>>> = {},
): WordObjectKind<Kind> {
  return {
    members: members<DocumentRun, WordObject<Kind>>({
      ...(rangeMembers as Record<string, Member<DocumentRun, WordObject<Kind>>>),
      ...more,
    }),
    value: (run, range) => shownText(run, range as TextRange),
    refusal: refusalOf(kind),
  };
}

export const wordRangeKind = rangeKind("wordRange");
export const documentRangeKind = rangeKind("documentRange");
export const selectionKind = rangeKind("wordSelection", {
  typetext: {
    call: (run, selection, [text]) => type(run, selection, textOf(text)),
    takes: ["text"],
  },
  typeparagraph: { call: (run, selection) => type(run, selection, "\r") },
  homekey: storyKey("start"),
  endkey: storyKey("end"),
});

// --- Text -------------------------------------------------------------------------

/** A cursor reads as the character behind it. */
function shownText(run: DocumentRun, range: TextRange): string {
  const { start, end } = boundsOf(run, range);
  const { text } = run.story;
  if (range.kind !== "wordSelection" || start !== end || start === text.length)
    return text.slice(start, end);
  const ends = run.units.endsOf("characters");
  return text.slice(start, ends[lowerBound(ends, start, false, run.tick)]);
}

function insertion(work: (run: DocumentRun, range: TextRange, text: string) => void): WordMember {
  return {
    call(run, range, args) {
      if (args.length !== 1) throw new VbaError(450);
      work(run, range, textOf(args[0]));
      return undefined;
    },
    takes: ["text"],
  };
}

/** The range grows over what is inserted at either end of it. */
function insert(run: DocumentRun, range: TextRange, text: string, at: number): void {
  const { start, end } = boundsOf(run, range);
  const length = insertAt(run, range, text, at);
  if (isPlaced(range)) Object.assign(range, { start, end: (start === end ? at : end) + length });
}

function insertParagraph(run: DocumentRun, range: TextRange, edge: "start" | "end"): VbaValue {
  const { start, [edge]: at } = boundsOf(run, range);
  insertAt(run, range, "\r", at);
  if (isPlaced(range)) Object.assign(range, { start, end: at + 1 });
  return undefined;
}

function insertAt(run: DocumentRun, range: TextRange, text: string, at: number): number {
  const typingMarks = isPlaced(range) ? range.typingMarks : undefined;
  return replaceSpan(run, { start: at, end: at }, text, typingMarks);
}

function type(run: DocumentRun, selection: WordObject<"wordSelection">, text: string): VbaValue {
  replaceText(run, selection, text);
  selection.start = selection.end;
  return undefined;
}

// --- Places -----------------------------------------------------------------------

function position(edge: "start" | "end"): WordMember {
  return {
    read: (run, range) => longNumber(boundsOf(run, range)[edge]),
    write(run, range, value) {
      if (!isPlaced(range))
        throw vbaFailure(
          "Assigning positions on this Word object is not implemented; use a Range or Selection.",
        );
      const given = wholeNumber(value);
      if (edge === "start") place(run, range, given, Math.max(given, range.end));
      else place(run, range, Math.min(given, range.start), given);
    },
  };
}

const storyUnit = 6;

function storyKey(edge: "start" | "end"): Member<DocumentRun, WordObject<"wordSelection">> {
  return {
    call(run, selection, [unit, extend = 0]) {
      if (unit !== storyUnit)
        throw vbaFailure("Word HomeKey/EndKey units other than wdStory are not implemented yet.");
      if (extend !== 0 && extend !== 1) throw new VbaError(5);
      const { start, end, [edge]: from } = selection;
      const point = edge === "start" ? 0 : run.story.text.length - 1;
      if (extend) place(run, selection, Math.min(start, point), Math.max(end, point));
      else place(run, selection, point, point);
      return longNumber(Math.abs(point - from));
    },
    takes: ["unit", "extend"],
  };
}
