// What comes in by pasting or dropping, made fit for this document. Tracked changes and
// comments arrive as plain text, since their records belong to where they came from.

import { Fragment, Slice, type Mark, type Node } from "@tiptap/pm/model";
import type { CitationAttributes } from "../../../../documents/model/rich-document";
import { sourceKey } from "../references/source-key";
import { plainText } from "../schema/plain-text";

/** `sources` are those of the document that takes the content. */
export function cleanPasted(slice: Slice, sources: readonly CitationAttributes[]): Slice {
  const known = [...sources];

  function clean(content: Fragment): Fragment {
    const nodes: Node[] = [];
    content.forEach((node) => {
      if (!node.isText) nodes.push(cleanNode(node));
      else if (plainText(node.text!) !== "")
        nodes.push(node.type.schema.text(plainText(node.text!), plainMarks(node)));
    });
    return Fragment.fromArray(nodes);
  }

  function cleanNode(node: Node): Node {
    const attrs =
      node.type.name === "citation" ? cite(node.attrs as CitationAttributes) : node.attrs;
    return node.type.create(attrs, clean(node.content), plainMarks(node));
  }

  function cite(source: CitationAttributes): CitationAttributes {
    const cited = { ...source, key: sourceKey(source, known) };
    known.push(cited);
    return cited;
  }

  return new Slice(clean(slice.content), slice.openStart, slice.openEnd);
}

const reviewMarks = new Set(["insertion", "deletion", "comment"]);

function plainMarks({ marks }: Node): readonly Mark[] {
  return marks.some(({ type }) => reviewMarks.has(type.name))
    ? marks.filter(({ type }) => !reviewMarks.has(type.name))
    : marks;
}
