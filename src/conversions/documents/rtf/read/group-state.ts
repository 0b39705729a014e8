// What an RTF file says about the text that follows. Each group begins with the state of
// the one around it, and its end brings that one back.

import type {
  Label,
  ListDefinition,
  ListLevel,
  ListOverride,
  ListTable,
  OverrideLevel,
} from "./list-tables";
import type { Font } from "./fonts";
import { noMarks, type Marks } from "./marks";

/** Mostly named after the control words that set them. */
export type GroupState = {
  marks: Marks;
  deleted: boolean; // by a tracked change
  hidden: boolean;
  skip: boolean; // the rest of the group holds no text of the document
  uc: number; // how many units after each "\u" are for programs that don't know it
  font?: number; // absent means the default font
  fontTable: boolean;
  fontDefinition?: Font; // the one that is being described
  optional: boolean; // "\*" was read: whoever doesn't know the next word skips the group

  // Of the paragraph
  ls: number; // the list's index, 0 for none
  ilvl: number;
  li: number; // twips, like the next
  fi: number;
  explicitListZero: boolean; // the file says that this is no list item

  // Within the tables of lists
  listHeader?: ListTable;
  listDefinition?: ListDefinition;
  listLevel?: ListLevel;
  listOverride?: ListOverride;
  listOverrideLevel?: OverrideLevel;
  listCapture?: Label; // the label that is being read
  listFallback: number; // units of it still to drop
};

export const plainParagraph = { ls: 0, ilvl: 0, li: 0, fi: 0, explicitListZero: false };

export const plainText = {
  marks: noMarks,
  deleted: false,
  hidden: false,
  font: undefined,
};

export const outsideGroups: Readonly<GroupState> = {
  ...plainText,
  ...plainParagraph,
  skip: false,
  uc: 1,
  fontTable: false,
  fontDefinition: undefined,
  optional: false,
  listHeader: undefined,
  listDefinition: undefined,
  listLevel: undefined,
  listOverride: undefined,
  listOverrideLevel: undefined,
  listCapture: undefined,
  listFallback: 0,
};
