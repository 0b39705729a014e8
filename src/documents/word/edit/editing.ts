// What the parts of one edit share while they change the body of an imported Word file.

import type { OfficeFiles } from "../../../core/office/office-files";
import type { XmlElement } from "../../../core/office/xml/xml-tree";
import type { BlockNode } from "../../model/rich-document";
import type { WordFormatting } from "../import/formatting/word-formatting";
import type { WordNumbering } from "../import/lists/numbering";
import type { EditedNotes } from "./edit-notes";
import type { Leaf, ListNode } from "./file-blocks";
import type { NewLinks } from "./new-links";
import type { NewLists } from "./new-lists";
import type { TextLook } from "./text-look";

export type Editing = {
  files: OfficeFiles; // the parts as they will be saved
  formatting: WordFormatting;
  /** The lists of the edited document by their `numId`. */
  lists: Map<ListNode, string>;
  numbering: WordNumbering; // of the file as it was
  newLists: NewLists;
  newLinks: NewLinks;
  notes: EditedNotes;
  plainText: TextLook; // of text that says nothing of itself
  hasOtherAnchors: boolean; // comments may begin or end elsewhere than they did
};

/** An element of the file with its block, as the document was saved and as the import reads it. */
export type OldBlock = { element: XmlElement; leaf: Leaf; imported: BlockNode };

/** Thrown where an edit takes more than new blocks. The text is written anew then. */
export class NotInPlace extends Error {}
