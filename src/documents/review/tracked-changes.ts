// Tracked changes: what they are, the list of them, and their acceptance or
// rejection.

import type {
  Mark,
  RichDocument,
  RichDocumentNode,
  TrackedChangeMark,
} from "../model/rich-document";

export const revisionTypes: ReadonlySet<string> = new Set(["insertion", "deletion"]);

export function isTrackedChange(mark: Mark): mark is TrackedChangeMark {
  return revisionTypes.has(mark.type);
}

export type DocumentRevision = TrackedChangeMark["attrs"] & {
  type: TrackedChangeMark["type"];
  text: string; // of all its runs together
};

/** Every tracked change once, in the order of its first run. */
export function documentRevisions(doc: RichDocumentNode): DocumentRevision[] {
  const revisions: DocumentRevision[] = [];
  const byId = {
    insertion: new Map<number, DocumentRevision>(),
    deletion: new Map<number, DocumentRevision>(),
  };
  function collect(node: RichDocumentNode) {
    for (const mark of node.marks ?? []) {
      if (!isTrackedChange(mark)) continue;
      const { type, attrs } = mark;
      const known = byId[type].get(attrs.id);
      if (known) known.text += node.text ?? "";
      else {
        const { id, author, date } = attrs;
        const revision = { id, author, date, type, text: node.text ?? "" };
        byId[type].set(id, revision);
        revisions.push(revision);
      }
    }
    node.content?.forEach(collect);
  }
  collect(doc);
  return revisions;
}

/** Accepts or rejects every change, or those with one id. What has no change is shared. */
export function resolveDocumentChanges(
  model: RichDocument,
  decision: "accept" | "reject",
  selectedId?: number,
): RichDocument {
  if (decision !== "accept" && decision !== "reject") throw new Error("Choose Accept or Reject.");
  const removed = decision === "accept" ? "deletion" : "insertion";

  /** The node without its resolved changes, or nothing when it goes with them. */
  function resolve<Node extends RichDocumentNode>(node: Node): Node | undefined {
    const change = node.marks?.find(
      (mark) => isTrackedChange(mark) && (selectedId === undefined || mark.attrs.id === selectedId),
    );
    if (change?.type === removed) return undefined;
    const kept = change
      ? { ...node, marks: node.marks!.filter((mark) => !isTrackedChange(mark)) }
      : node;
    const content = (node.content as RichDocumentNode[] | undefined)?.flatMap(
      (child) => resolve(child) ?? [],
    );
    const isSame = !content || content.every((child, i) => child === node.content![i]);
    return isSame && content?.length === node.content?.length ? kept : { ...kept, content };
  }
  return { ...model, doc: resolve(model.doc) ?? { ...model.doc, content: [] } };
}
