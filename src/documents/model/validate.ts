// Decides whether a record is a valid document. Whatever opens, drafts, saves,
// prints or edits documents asks here, and may trust the types afterwards.
//
// The first broken rule, in a fixed order, decides the sentence for the user.
// Nodes never change in place, so a part that passed once is not looked at again:
// after an edit only the changed nodes are checked, and the limits of the whole
// document are held with what is known of the others.

import { assertModelUnicode } from "../../core/model/unicode";
import { isAnnotation, validateReview } from "../review/validate-review";
import { documentLayout } from "./layout";
import { measure, utf8Length, type Measure } from "./measure";
import { checkNode, checkText, isNode, type LooseNode } from "./node-rules";
import { checkedPictureSize } from "./pictures/checked-pictures";
import type { CitationNode, Mark, RichDocument, RichDocumentNode } from "./rich-document";

const MiB = 1024 * 1024;
const mostNodes = 20_000;
const deepestNode = 32; // the root has depth 0
const mostText = 4 * MiB;
const mostPictures = 6 * MiB;
const mostJson = 4 * MiB;

/** Gives back the model itself, or throws a sentence for the user. */
export function validateRichDocument(model: unknown): RichDocument {
  if (typeof model !== "object" || model === null || (model as RichDocument).kind !== "document")
    throw new Error("Invalid document model.");
  const { doc, ...rest } = model as RichDocument;
  documentLayout(rest.layout);
  if (doc?.type !== "doc") throw new Error("Document body is missing.");

  const body = checkTree(doc as LooseNode, 0, { nodes: 0, text: 0, pictures: 0 });
  const frame = measureFields(rest);
  if (frame.bytes + `,"doc":`.length + body.bytes > mostJson)
    throw new Error("Document model exceeds 4 MiB.");
  checkCitations(body.citations);
  validateReview(model as RichDocument, body.annotated);
  if (!isSurelySafe(frame) || !isSurelySafe(body)) assertModelUnicode(model);
  return model as RichDocument;
}

// ── The tree ─────────────────────────────────────────────────────────────────

/** What counts for the whole document, up to the node being checked. */
type Totals = {
  nodes: number;
  text: number; // bytes in UTF-8
  pictures: number; // decoded bytes
};

/** What is known of a node that passed, everything below it included. */
type Checked = Totals &
  Measure & {
    levels: number; // of nodes below it
    citations: readonly CitationNode[];
    annotated: readonly RichDocumentNode[];
  };

const checkedNodes = new WeakMap<object, Checked>();

function checkTree(node: unknown, level: number, totals: Totals): Checked {
  const known = checkedNodes.get(node as object);
  if (known && fits(known, level, totals)) {
    addTotals(totals, known);
    return known;
  }

  totals.nodes += 1;
  if (!isNode(node) || totals.nodes > mostNodes || level > deepestNode)
    throw new Error("Document is too complex or contains an unsupported element.");
  const own = { nodes: 1, text: 0, pictures: 0 };
  if (node.type === "text") {
    checkText(node);
    own.text = utf8Length(node.text as string);
    totals.text += own.text;
    if (totals.text > mostText) throw new Error("Document text exceeds 4 MiB.");
  }
  checkNode(node);
  if (node.type === "image") {
    own.pictures = checkedPictureSize(node.attrs?.src);
    totals.pictures += own.pictures;
    if (totals.pictures > mostPictures) throw new Error("Document pictures exceed 6 MiB.");
  }
  const children = node.content?.map((child) => checkTree(child, level + 1, totals)) ?? [];

  const checked = addUp(node, own, children);
  checkedNodes.set(node, checked);
  return checked;
}

/** Otherwise the node is walked again, to find which limit breaks first. */
function fits(part: Checked, level: number, totals: Totals): boolean {
  return (
    level + part.levels <= deepestNode &&
    totals.nodes + part.nodes <= mostNodes &&
    totals.text + part.text <= mostText &&
    totals.pictures + part.pictures <= mostPictures
  );
}

function addTotals(totals: Totals, part: Totals): void {
  totals.nodes += part.nodes;
  totals.text += part.text;
  totals.pictures += part.pictures;
}

// ── Sums ─────────────────────────────────────────────────────────────────────

function addUp(node: LooseNode, own: Totals, children: readonly Checked[]): Checked {
  const sum = { ...own, ...measureOwn(node), levels: 0 };
  const citations = node.type === "citation" ? [node as CitationNode] : [];
  const isAnnotated = (node.marks as Mark[] | undefined)?.some(isAnnotation);
  const annotated = isAnnotated ? [node as RichDocumentNode] : [];

  if (node.content) sum.bytes += `,"content":[]`.length + Math.max(0, children.length - 1);
  for (const child of children) {
    addTotals(sum, child);
    sum.bytes += child.bytes;
    sum.values += child.values;
    sum.depth = Math.max(sum.depth, child.depth + 2);
    sum.levels = Math.max(sum.levels, child.levels + 1);
    sum.isPlainText &&= child.isPlainText;
    for (const citation of child.citations) citations.push(citation);
    for (const marked of child.annotated) annotated.push(marked);
  }
  return { ...sum, citations, annotated };
}

/** The node without what it contains. */
function measureOwn(node: LooseNode): Measure {
  if (node.type === "image") {
    // Nearly all of a picture is its data, and that is known to be ASCII.
    const src = node.attrs!.src as string;
    const own = measure({ ...node, attrs: { ...node.attrs, src: "" } });
    return { ...own, bytes: own.bytes + src.length };
  }
  return measure(node.content ? { ...node, content: undefined } : node);
}

const measuredFields = new WeakMap<object, Measure>();

/** The model around its body. The review may be long, so each field is measured once. */
function measureFields(fields: object): Measure {
  const sum: Measure = { bytes: 1, values: 1, depth: 0, isPlainText: true };
  for (const [name, value] of Object.entries(fields)) {
    if (value === undefined) continue;
    const key = measure(name);
    const field = measuredFields.get(value) ?? measure(value);
    if (typeof value === "object" && value !== null) measuredFields.set(value, field);
    sum.bytes += key.bytes + field.bytes + ":,".length;
    sum.values += field.values;
    sum.depth = Math.max(sum.depth, field.depth + 1);
    sum.isPlainText &&= key.isPlainText && field.isPlainText;
  }
  return sum;
}

/** Far from every limit of the last check, which then has nothing to find. */
function isSurelySafe({ values, depth, isPlainText }: Measure): boolean {
  return isPlainText && values < 300_000 && depth < 60;
}

// ── Sources ──────────────────────────────────────────────────────────────────

function checkCitations(citations: readonly CitationNode[]): void {
  const sources = new Map<string, CitationNode["attrs"]>();
  for (const { attrs } of citations) {
    const first = sources.get(attrs.key) ?? attrs;
    if (first !== attrs && JSON.stringify(first) !== JSON.stringify(attrs))
      throw new Error("A citation identifier refers to different sources.");
    sources.set(attrs.key, first);
  }
}
