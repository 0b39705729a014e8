// Tells what a document holds in one short line for each block, so that a test of a
// reader shows at a glance what came out:
//
//     # Heading
//     A [bold: word] and a [bold italic: pair]
//     {textAlign=center} A paragraph with attributes
//     1. An item
//       - an item below it
//     (table wordTableGrid=[3120,6240])
//     | a cell | {colspan=2} a wide one / its second paragraph |

import type {
  BlockNode,
  CellNode,
  InlineNode,
  ListItemNode,
  Mark,
  RichDocument,
} from "../../../documents/model/rich-document";

export function documentLines({ doc }: Pick<RichDocument, "doc">): string[] {
  return (doc.content ?? []).flatMap(blockLines);
}

function blockLines(node: BlockNode): string[] {
  switch (node.type) {
    case "paragraph":
      return [withAttributes(node.attrs) + inlineText(node.content)];
    case "heading": {
      const { level, ...attrs } = node.attrs;
      return [`${"#".repeat(level)} ${withAttributes(attrs)}${inlineText(node.content)}`];
    }
    case "codeBlock":
      return [`(code) ${withAttributes(node.attrs)}${inlineText(node.content)}`];
    case "bulletList":
      return (node.content ?? []).flatMap((item) => itemLines(item, "- "));
    case "orderedList": {
      const start = node.attrs?.start ?? 1;
      return (node.content ?? []).flatMap((item, i) => itemLines(item, `${start + i}. `));
    }
    case "blockquote":
      return (node.content ?? []).flatMap(blockLines).map((line) => `> ${line}`);
    case "table":
      return [
        `(${["table", ...attributes(node.attrs)].join(" ")})`,
        ...(node.content ?? []).map(
          (row) => `| ${(row.content ?? []).map((cell) => `${cellText(cell)} |`).join(" ")}`,
        ),
      ];
    case "image":
    case "horizontalRule":
    case "pageBreak":
    case "tableOfContents":
    case "bibliography":
      return [`(${[node.type, ...attributes(node.attrs)].join(" ")})`];
  }
}

/** The lines after the first stand under its text. */
function itemLines(item: ListItemNode, label: string): string[] {
  const lines = (item.content ?? []).flatMap(blockLines);
  return (lines.length > 0 ? lines : [""]).map((line, i) => (i === 0 ? label : "  ") + line);
}

function cellText(cell: CellNode): string {
  const label = cell.type === "tableHeader" ? "(header) " : "";
  const lines = (cell.content ?? []).flatMap(blockLines);
  return label + withAttributes(cell.attrs) + lines.join(" / ");
}

function inlineText(nodes: readonly InlineNode[] = []): string {
  const runs: { marks: string; text: string }[] = [];
  for (const node of nodes) {
    const marks = (node.marks ?? []).map(markText).join(" ");
    const last = runs.at(-1);
    if (last?.marks === marks) last.text += nodeText(node);
    else runs.push({ marks, text: nodeText(node) });
  }
  return runs.map(({ marks, text }) => (marks ? `[${marks}: ${text}]` : text)).join("");
}

function nodeText(node: InlineNode): string {
  if (node.type === "text") return node.text;
  if (node.type === "hardBreak") return "↵";
  return `(${[node.type, ...attributes(node.attrs)].join(" ")})`;
}

function markText(mark: Mark): string {
  const attrs = attributes(mark.attrs);
  return mark.type === "textStyle" ? attrs.join(" ") : [mark.type, ...attrs].join(" ");
}

function withAttributes(attrs: object | undefined): string {
  const set = attributes(attrs);
  return set.length > 0 ? `{${set.join(" ")}} ` : "";
}

/** Those that are set. A span of one cell is none. */
function attributes(attrs: object = {}): string[] {
  return Object.entries(attrs)
    .filter(([name, value]) => value != null && !(/span$/.test(name) && value === 1))
    .map(([name, value]) => `${name}=${typeof value === "string" ? value : JSON.stringify(value)}`);
}
