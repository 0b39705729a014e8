// What contents, ribbon, review panel and status bar show of a document. It
// is worked out once for each state, from what every unchanged block already knows.

import type { Node, Schema } from "@tiptap/pm/model";
import { referenceItems, type ReferenceItems } from "../../../../documents/model/references";
import type { BlockNode } from "../../../../documents/model/rich-document";
import {
  documentRevisions,
  revisionTypes,
  type DocumentRevision,
} from "../../../../documents/review/tracked-changes";
import { toRecord } from "./records";

export type Place = { pos: number; node: Node };

export type DocumentSummary = ReferenceItems & {
  revisions: DocumentRevision[];
  words: number;
  /**
   * In document order: headings, notes, citations, and whatever carries a comment or a
   * tracked change.
   */
  places: readonly Place[];
};

const summaries = new WeakMap<Node, DocumentSummary>();
/** Each editor has a schema of its own. */
const latest = new WeakMap<Schema, DocumentSummary>();

export function documentSummary(doc: Node): DocumentSummary {
  const known = summaries.get(doc);
  if (known) return known;
  const { words, places } = partOf(doc);
  // The root's own place has position -1: its content begins at 0.
  const inDocument = places.map(({ pos, node }) => ({ pos: pos - 1, node }));
  const { schema } = doc.type;
  const summary = {
    ...listsOf(inDocument, latest.get(schema)),
    words,
    places: inDocument,
  };
  summaries.set(doc, summary);
  latest.set(schema, summary);
  return summary;
}

/** Most keys change nothing that is listed. Then the lists are the very same as before. */
function listsOf(places: readonly Place[], before?: DocumentSummary) {
  if (
    before?.places.length === places.length &&
    places.every(({ node }, i) => node === before.places[i]!.node)
  ) {
    const { headings, notes, footnotes, citations, revisions } = before;
    return { headings, notes, footnotes, citations, revisions };
  }
  const found = { type: "doc", content: outermost(places) } as const;
  return { ...referenceItems(found), revisions: documentRevisions(found) };
}

/** A heading comes with the notes and changes in it. */
function outermost(places: readonly Place[]): BlockNode[] {
  const records: unknown[] = [];
  let end = 0;
  for (const { pos, node } of places) {
    if (pos < end) continue;
    records.push(toRecord(node));
    end = pos + node.nodeSize;
  }
  return records as BlockNode[];
}

// ── Parts ────────────────────────────────────────────────────────────────────

/** Positions count from the start of the part's node. */
type Part = { words: number; places: readonly Place[] };

const parts = new WeakMap<Node, Part>();
const nowhere: readonly Place[] = [];

function partOf(node: Node): Part {
  const known = parts.get(node);
  if (known) return known;
  const part = node.isTextblock ? textPart(node) : containerPart(node);
  parts.set(node, part);
  return part;
}

function containerPart(node: Node): Part {
  let words = 0;
  const places: Place[] = [];
  node.forEach((child, offset) => {
    if (child.isLeaf) return;
    const part = partOf(child);
    words += part.words;
    for (const place of part.places) places.push({ pos: offset + 1 + place.pos, node: place.node });
  });
  return { words, places: places.length > 0 ? places : nowhere };
}

function textPart(block: Node): Part {
  const places: Place[] = block.type.name === "heading" ? [{ pos: 0, node: block }] : [];
  let text = "";
  block.forEach((node, offset) => {
    text += node.text ?? (node.type.name === "hardBreak" ? "\n" : "");
    if (isNoted(node)) places.push({ pos: offset + 1, node });
  });
  return { words: countWords(text), places: places.length > 0 ? places : nowhere };
}

const notedTypes = new Set(["footnote", "endnote", "citation"]);

function isNoted({ type, marks }: Node): boolean {
  const isReview = (name: string) => name === "comment" || revisionTypes.has(name);
  return notedTypes.has(type.name) || marks.some((mark) => isReview(mark.type.name));
}

function countWords(text: string): number {
  return text.match(/\S+/g)?.length ?? 0;
}
