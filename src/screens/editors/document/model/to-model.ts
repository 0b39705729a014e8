// Reads the document back from the editor. What did not change keeps its records.

import type { Node } from "@tiptap/pm/model";
import type { DocumentLayout } from "../../../../documents/model/layout";
import type { DocNode, RichDocument } from "../../../../documents/model/rich-document";
import { toRecord } from "./records";
import { reviewOf } from "./review";

/** Whatever the editor doesn't know comes from the previous model. */
export function toModel(previous: RichDocument, doc: Node): RichDocument {
  return {
    ...previous,
    doc: toRecord(doc) as DocNode,
    layout: (doc.attrs.pageLayout as DocumentLayout | null) ?? previous.layout,
    review: reviewOf(doc),
  };
}
