// What the parts of one import share while it walks through the document.

import type { OfficeFiles } from "../../../core/office/office-files";
import type { OfficeRelationship } from "../../../core/office/relationships";
import type { ChangeIds } from "./change-ids";
import type { CommentAnchors } from "./comments/comment-anchors";
import type { WordFormatting } from "./formatting/word-formatting";
import type { WordLists } from "./lists/lists";
import type { WordNotes } from "./notes";
import type { WordSettings } from "./settings";
import type { ImportIssues } from "./word-values";

type WordPictures = {
  sources: Map<string, string>; // the data URL of each part; empty for a part that is no picture
  shown: Set<string>; // the parts that the document has
};

export type WordReading = {
  files: OfficeFiles;
  issues: ImportIssues;
  relationships: ReadonlyMap<string, OfficeRelationship>; // of the main part
  settings: WordSettings;
  formatting: WordFormatting;
  notes: WordNotes;
  anchors: CommentAnchors;
  changeId: ChangeIds;
  lists: WordLists;
  pictures: WordPictures;
};
