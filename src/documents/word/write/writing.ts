// What the parts of one document share while they are written. It lives as long as
// one call of the writer.

import { documentPart } from "../../../core/office/office-kinds";
import { referenceItems, type ReferenceItems } from "../../model/references";
import type { CommentAnchors } from "./comment-anchors";
import { ListDefinitions } from "./list-definitions";
import type { HeadingLook } from "./styles";
import type { WordPackage } from "./word-package";

export type Writing = {
  package: WordPackage;
  part: string; // the part being written: links and pictures belong to it
  lists: Pick<ListDefinitions, "add">;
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

/** The beginning. What isn't given is that of an empty document. */
export function writingTo(target: WordPackage, given: Partial<Writing> = {}): Writing {
  return {
    package: target,
    part: documentPart,
    lists: new ListDefinitions(),
    anchors: new Map(),
    references: referenceItems({ type: "doc" }),
    footnotes: [],
    endnotes: [],
    headings: [],
    counts: { textRuns: 0, changes: 0, headings: 0, pictures: 0, contents: 0 },
    ...given,
  };
}
