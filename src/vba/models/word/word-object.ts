// The objects of a document: where they stand in its story, and nothing of what is there.

import type { Mark } from "../../../documents/model/rich-document";
import type { VbaOfficeObject } from "../../host";
import type { VbaValue } from "../../runtime/values/vba-value";
import { officeObject, type Member, type ObjectKind } from "../object-kinds";
import type { DocumentRun } from "./document-run";
import type { FindOptions } from "./find/find-options";

/** Positions in the story, in UTF-16 units. */
export type Span = { start: number; end: number };

type Placed = Span & {
  /** How text will look that is typed here next. */
  typingMarks?: readonly Mark[] | undefined;
  find?: WordObject<"wordFind">;
};

type WordObjects = {
  document: object;
  /** The whole story, however long it becomes. */
  documentRange: object;
  /** One that stands for a whole paragraph doesn't grow over what is inserted at its end. */
  wordRange: Placed & { paragraphAnchor?: true };
  wordSelection: Placed;
  /** Those that the range touches. */
  paragraphs: { range: TextRange };
  paragraph: { range: TextRange };
  wordFont: { range: TextRange | WordObject<"wordCommentRange"> };
  wordParagraphFormat: { range: TextRange };
  wordFind: {
    range: PlacedRange;
    options: FindOptions;
    found: boolean;
    /** Whether a search of the Selection has gone round the story. */
    selectionWrapped: boolean;
  };
  wordReplacement: { find: WordObject<"wordFind"> };
  wordWords: UnitScope;
  wordCharacters: UnitScope;
  wordSentences: UnitScope;
  /** All comments, those in a range, or the replies to one. */
  wordComments: { range?: TextRange; parentId?: number };
  wordComment: { id: number };
  wordCommentRange: { id: number };
  wordPageSetup: object;
  wordTextColumns: object;
};

type UnitScope = { range: TextRange; documentParent: boolean };

export type WordKind = keyof WordObjects;

export type WordObject<Kind extends WordKind = WordKind> = VbaOfficeObject & {
  readonly kind: Kind;
} & WordObjects[Kind];

export type PlacedRange = WordObject<"wordRange"> | WordObject<"wordSelection">;
export type TextRange = PlacedRange | WordObject<"documentRange">;

export type WordObjectKind<Kind extends WordKind> = ObjectKind<DocumentRun, WordObject<Kind>>;
export type WordMember<Target = TextRange> = Member<DocumentRun, Target>;

export function wordObject<Kind extends WordKind>(
  kind: Kind,
  fields: WordObjects[Kind],
): WordObject<Kind> {
  return officeObject(kind, fields) as WordObject<Kind>;
}

const textRanges = new Set(["wordRange", "wordSelection", "documentRange"]);

export function isTextRange(value: VbaValue): value is TextRange {
  return typeof value === "object" && value.tag === "office" && textRanges.has(value.kind);
}

export function isPlaced(range: TextRange): range is PlacedRange {
  return range.kind !== "documentRange";
}
