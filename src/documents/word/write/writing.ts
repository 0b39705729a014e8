// What the parts of one document share while they are written. It lives as long as
// one call of the writer.

import type { ReferenceItems } from "../../model/references";
import type { CommentAnchors } from "./comment-anchors";
import type { ListDefinitions } from "./list-definitions";
import type { HeadingLook } from "./styles";
import type { WordPackage } from "./word-package";

export type Writing = {
  package: WordPackage;
  part: string; // the part being written: links and pictures belong to it
  lists: ListDefinitions;
  anchors: CommentAnchors;
  references: ReferenceItems;
  footnotes: string[]; // the texts, in the order of their references
  endnotes: string[];
  headings: readonly HeadingLook[]; // from level 1; empty where they look as usual
  counts: {
    textRuns: number;
    changes: number;
    headings: number;
    pictures: number;
    contents: number;
  };
};
