// What comes in by pasting or dropping, made fit for this document. Comments stay where they
// came from, but for the text that they stand on.

import { Fragment, Slice, type Mark, type Node } from "@tiptap/pm/model";
import type { CitationAttributes } from "../../../../documents/model/rich-document";
import { freeReviewId } from "../../../../documents/review/review-ids";
import { revisionTypes } from "../../../../documents/review/tracked-changes";
import { documentSummary } from "../model/document-summary";
import { reviewOf } from "../model/review";
import { plainText } from "../schema/plain-text";
import { reviewIds } from "../tracking/record-changes";
import { sourceKey } from "../references/source-key";
import { acceptedContent } from "./plain-changes";

/**
 * `doc` is the document that takes the content; comments have none. Tracked changes stay what
 * they are, or somebody's wish would read like agreed text. While changes are tracked, all that
 * comes in is new.
 */
export function cleanPasted({ content, openStart, openEnd }: Slice, doc?: Node): Slice {
  const sources = doc ? [...documentSummary(doc).citations] : [];
  const newId = doc && !reviewOf(doc).enabled ? newIds(doc) : undefined;

  function clean(content: Fragment): Fragment {
    const nodes: Node[] = [];
    content.forEach((node) => {
      if (!node.isText) nodes.push(cleanNode(node));
      else if (plainText(node.text!) !== "")
        nodes.push(node.type.schema.text(plainText(node.text!), cleanMarks(node)));
    });
    return Fragment.fromArray(nodes);
  }

  function cleanNode(node: Node): Node {
    const attrs =
      node.type.name === "citation" ? cite(node.attrs as CitationAttributes) : node.attrs;
    return node.type.create(attrs, clean(node.content), cleanMarks(node));
  }

  function cleanMarks({ marks }: Node): readonly Mark[] {
    return marks
      .filter(({ type }) => type.name !== "comment")
      .map((mark) =>
        newId && revisionTypes.has(mark.type.name)
          ? mark.type.create({ ...mark.attrs, id: newId(mark.attrs.id) })
          : mark,
      );
  }

  function cite(source: CitationAttributes): CitationAttributes {
    const cited = { ...source, key: sourceKey(source, sources) };
    sources.push(cited);
    return cited;
  }

  return new Slice(clean(newId ? content : acceptedContent(content)), openStart, openEnd);
}

/** One for each change that comes in: what is accepted here must not be accepted elsewhere. */
function newIds(doc: Node): (id: number) => number {
  const ids = new Map<number, number>();
  let used: Set<number> | undefined;
  return (id) => {
    used ??= reviewIds(doc);
    const known = ids.get(id);
    if (known) return known;
    const free = freeReviewId(used);
    used.add(free);
    ids.set(id, free);
    return free;
  };
}
