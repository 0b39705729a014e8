// Writes text as RTF in plain ASCII.

import type {
  BlockNode,
  InlineNode,
  MarkType,
  TextNode,
} from "../../../../documents/model/rich-document";

const markWords = new Map<MarkType, string>([
  ["bold", "\\b "],
  ["italic", "\\i "],
  ["underline", "\\ul "],
  ["strike", "\\strike "],
  ["superscript", "\\super "],
  ["subscript", "\\sub "],
]);

const headingSizes = [48, 39, 32, 28, 24, 22]; // half-points, by level

/** Characters beyond ASCII are numbers, with a "?" for programs that don't know them. */
function escape(text: string): string {
  return text.replace(/[\\{}\t]|\r\n?|\n|[^\0-\x7f]/g, (character) => {
    if (character === "\t") return "\\tab ";
    if (character.startsWith("\r") || character === "\n") return "\\line ";
    if (character <= "\x7f") return `\\${character}`;
    const unit = character.charCodeAt(0);
    return `\\u${unit > 32_767 ? unit - 65_536 : unit}?`;
  });
}

function inline(nodes: readonly InlineNode[] = []): string {
  return nodes
    .map((node) => {
      if (node.type === "hardBreak") return "\\line ";
      if (node.type === "text") return run(node);
      throw new Error(
        "This RTF export supports text runs only; referenced objects are not supported yet.",
      );
    })
    .join("");
}

function run({ text, marks = [] }: TextNode): string {
  return `{${marks.map(({ type }) => markWords.get(type) ?? "").join("")}${escape(text)}}`;
}

/** Paragraphs and headings without the end of the last one. */
export function cellBody(nodes: readonly BlockNode[] = []): string {
  return nodes
    .map((node) => {
      if (node.type === "paragraph") return `{${inline(node.content)}}`;
      if (node.type === "heading")
        return `{\\b\\fs${headingSizes[node.attrs.level - 1]} ${inline(node.content)}}`;
      throw new Error(
        "Nested RTF tables and structural cell content are not supported for RTF export yet.",
      );
    })
    .join("\\par ");
}
