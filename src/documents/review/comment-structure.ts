// The shape of a comment's rich text: paragraphs, and lists nested up to nine
// deep. The walk checks it and finds the paragraphs in one go.

import type { CommentParagraph } from "../model/review-state";

const mostBlocks = 500; // directly under the root
const mostParagraphs = 500;
const mostNodes = 4_096;
const mostChildren = 2_000;
const deepestList = 9;
export const largestStart = 9_999;

type LooseNode = { type: string; attrs?: Record<string, unknown> | null; content?: unknown };
type Visit = { parent: string | undefined; children: LooseNode[]; listDepth: number };

const blocks = ["paragraph", "bulletList", "orderedList"];

/** The body's own paragraph nodes, in document order. Throws at the first fault. */
export function commentParagraphs(body: unknown): CommentParagraph[] {
  const root = body as LooseNode | null | undefined;
  const top = root?.content;
  if (root?.type !== "doc" || !Array.isArray(top) || top.length < 1 || top.length > mostBlocks)
    throw new Error("Invalid rich comment body.");

  const paragraphs: CommentParagraph[] = [];
  let visited = 0;

  function visit(value: unknown, parent: string | undefined, listDepth: number) {
    visited += 1;
    if (typeof value !== "object" || value === null || Array.isArray(value) || visited > mostNodes)
      throw new Error("Rich comment contains too many elements.");
    const node = value as LooseNode;
    const children = (node.content ?? []) as LooseNode[];
    if (!Array.isArray(children) || children.length > mostChildren)
      throw new Error("Invalid rich comment structure.");

    if (node.type === "paragraph" && paragraphs.length >= mostParagraphs) refuseParagraph();
    checkNode(node, { parent, children, listDepth });
    if (node.type === "paragraph") paragraphs.push(node as CommentParagraph);

    const childDepth = isList(node) ? listDepth + 1 : listDepth;
    for (const child of children) visit(child, node.type, childDepth);
  }
  visit(body, undefined, 0);
  return paragraphs;
}

/** The rule of each type, and then the kinds of its children. */
function checkNode(node: LooseNode, { parent, children, listDepth }: Visit): void {
  const typeOf = (child: LooseNode | null) => child?.type ?? "";
  switch (node.type) {
    case "doc":
      if (parent !== undefined || hasAttributes(node))
        throw new Error("Invalid rich comment root.");
      if (!children.every((child) => blocks.includes(typeOf(child))))
        throw new Error("Unsupported rich comment block.");
      return;
    case "paragraph":
      if (!holdsBlocks(parent) || hasAttributes(node)) refuseParagraph();
      if (!children.every((child) => ["text", "hardBreak"].includes(typeOf(child))))
        throw new Error("Unsupported rich comment inline content.");
      return;
    case "bulletList":
    case "orderedList": {
      const holdsItems =
        children.length > 0 && children.every((child) => typeOf(child) === "listItem");
      if (!holdsBlocks(parent) || listDepth >= deepestList || !holdsItems)
        throw new Error("Unsupported rich comment list nesting.");
      checkListAttributes(node);
      return;
    }
    case "listItem": {
      const [first, ...others] = children;
      const isItem =
        (parent === "bulletList" || parent === "orderedList") &&
        !hasAttributes(node) &&
        typeOf(first ?? null) === "paragraph" &&
        others.every(isList);
      if (!isItem)
        throw new Error(
          "Use one paragraph followed by optional nested lists in a comment list item.",
        );
      return;
    }
    case "text":
    case "hardBreak":
      if (parent !== "paragraph" || children.length > 0)
        throw new Error("Invalid rich comment inline structure.");
      return;
    default:
      throw new Error("Unsupported rich comment content.");
  }
}

function refuseParagraph(): never {
  throw new Error("Unsupported rich comment paragraph.");
}

function isList(node: LooseNode | null): boolean {
  return node?.type === "bulletList" || node?.type === "orderedList";
}

function holdsBlocks(parent: string | undefined): boolean {
  return parent === "doc" || parent === "listItem";
}

/** Editors write every attribute that is not set as null. */
function hasAttributes({ attrs }: LooseNode): boolean {
  return attrs != null && Object.values(attrs).some((value) => value != null);
}

function checkListAttributes(list: LooseNode): void {
  if (list.type === "bulletList") {
    if (hasAttributes(list)) throw new Error("Unsupported rich comment bullet formatting.");
    return;
  }
  const { start, type, ...others } = list.attrs ?? {};
  const isNumbering =
    (start == null || isListStart(start)) &&
    (type == null || type === "1") &&
    !hasAttributes({ type: list.type, attrs: others });
  if (!isNumbering)
    throw new Error("Comment numbering starts at 1–9,999 and uses decimal numbers.");
}

export function isListStart(start: unknown): boolean {
  return Number.isInteger(start) && (start as number) >= 1 && (start as number) <= largestStart;
}
