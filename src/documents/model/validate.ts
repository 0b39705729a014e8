// Decides whether a record is a valid document. Whatever opens, drafts, saves,
// prints or edits documents asks here, and may trust the types afterwards.
//
// The first broken rule, in a fixed order, decides the sentence for the user.
// Nodes never change in place, so a part that passed once is not looked at again:
// after an edit only the changed nodes are checked, and the limits of the whole
// document are held with what is known of the others.

import { utf8Length } from "../../core/model/text/text-length";
import { assertModelUnicode } from "../../core/model/text/unicode";
import { isAnnotation, validateReview } from "../review/validate-review";
import { documentLayout } from "./layout";
import { measure, type Measure } from "./measure";
import { checkNode, checkText, isNode, type LooseNode } from "./node-rules";
import { checkedPictureSize } from "./pictures/checked-pictures";
import type {
  CitationAttributes,
  Mark,
  NodeType,
  RichDocument,
  RichDocumentNode,
} from "./rich-document";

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
  checkCitations(body.noted ?? []);
  validateReview(model as RichDocument, body.noted ?? []);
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

/** What is known of a part that passed, with everything below it. */
type Checked = Totals &
  Measure & {
    levels: number; // of nodes below it
    /** Citations, and what carries comments or tracked changes. Most parts have none. */
    noted?: RichDocumentNode[];
  };

/** Kept for blocks only: remembering each run of text would cost more than it saves. */
const checkedBlocks = new WeakMap<object, Checked>();

const textBlocks = new Set<NodeType>(["paragraph", "heading", "codeBlock"]);

function checkTree(node: LooseNode, level: number, totals: Totals): Checked {
  const known = checkedBlocks.get(node);
  if (known && fits(known, level, totals)) {
    totals.nodes += known.nodes;
    totals.text += known.text;
    totals.pictures += known.pictures;
    return known;
  }
  const { nodes, text, pictures } = totals;
  checkOne(node, level, totals);
  const checked = textBlocks.has(node.type)
    ? checkTextBlock(node, level, totals)
    : checkContainer(node, level, totals);
  checked.nodes = totals.nodes - nodes;
  checked.text = totals.text - text;
  checked.pictures = totals.pictures - pictures;
  checkedBlocks.set(node, checked);
  return checked;
}

/** Otherwise the part is walked again, to find which limit breaks first. */
function fits(part: Checked, level: number, totals: Totals): boolean {
  return (
    level + part.levels <= deepestNode &&
    totals.nodes + part.nodes <= mostNodes &&
    totals.text + part.text <= mostText &&
    totals.pictures + part.pictures <= mostPictures
  );
}

/** The rules for one node in their order, with the limits of the document among them. */
function checkOne(node: LooseNode, level: number, totals: Totals): void {
  totals.nodes += 1;
  if (!isNode(node) || totals.nodes > mostNodes || level > deepestNode)
    throw new Error("Document is too complex or contains an unsupported element.");
  if (node.type === "text") {
    checkText(node);
    totals.text += utf8Length(node.text as string);
    if (totals.text > mostText) throw new Error("Document text exceeds 4 MiB.");
  }
  checkNode(node);
  if (node.type === "image") {
    totals.pictures += checkedPictureSize(node.attrs?.src);
    if (totals.pictures > mostPictures) throw new Error("Document pictures exceed 6 MiB.");
  }
}

function checkTextBlock(block: LooseNode, level: number, totals: Totals): Checked {
  const content = block.content ?? [];
  for (const node of content) checkOne(node, level + 1, totals);
  const checked = startSum(block, measure(block));
  if (content.length > 0) checked.levels = 1;
  for (const node of content) if (isNoted(node)) addNoted(checked, [node as RichDocumentNode]);
  return checked;
}

function checkContainer(container: LooseNode, level: number, totals: Totals): Checked {
  const content = container.content ?? [];
  const checked = startSum(container, measureAlone(container));
  if (container.content) checked.bytes += `,"content":[]`.length + Math.max(0, content.length - 1);
  for (const node of content) {
    const child = checkTree(node, level + 1, totals);
    checked.levels = Math.max(checked.levels, child.levels + 1);
    checked.bytes += child.bytes;
    checked.values += child.values;
    checked.depth = Math.max(checked.depth, child.depth + 2);
    checked.isPlainText &&= child.isPlainText;
    if (child.noted) addNoted(checked, child.noted);
  }
  return checked;
}

function startSum(node: LooseNode, { bytes, values, depth, isPlainText }: Measure): Checked {
  const noted = isNoted(node) ? [node as RichDocumentNode] : undefined;
  // Written out, as a long document needs thousands of them before it opens.
  return {
    nodes: 0,
    text: 0,
    pictures: 0,
    levels: 0,
    bytes,
    values,
    depth,
    isPlainText,
    noted,
  };
}

function isNoted({ type, marks }: LooseNode): boolean {
  return type === "citation" || (marks !== undefined && (marks as Mark[]).some(isAnnotation));
}

function addNoted(checked: Checked, nodes: readonly RichDocumentNode[]): void {
  checked.noted ??= [];
  for (const node of nodes) checked.noted.push(node);
}

// ── Sizes ────────────────────────────────────────────────────────────────────

/** The node without what it contains. */
function measureAlone(node: LooseNode): Measure {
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

function checkCitations(nodes: readonly RichDocumentNode[]): void {
  const sources = new Map<string, CitationAttributes>();
  for (const node of nodes) {
    if (node.type !== "citation") continue;
    const first = sources.get(node.attrs.key) ?? node.attrs;
    if (first !== node.attrs && JSON.stringify(first) !== JSON.stringify(node.attrs))
      throw new Error("A citation identifier refers to different sources.");
    sources.set(node.attrs.key, first);
  }
}
