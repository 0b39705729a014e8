import { longestText } from "../../documents/model/node-rules";
import type { RichDocumentNode, TextNode } from "../../documents/model/rich-document";

/**
 * A document whose long texts go on in further runs. Other formats have no limit for one
 * run of text, and nobody sees where one ends.
 */
export function withShortRuns<Node extends RichDocumentNode>(node: Node): Node {
  if (!node.content) return node;
  const old = node.content as RichDocumentNode[];
  const content = old.flatMap((child) =>
    child.type === "text" ? shortRuns(child) : withShortRuns(child),
  );
  return content.every((child, i) => child === old[i]) ? node : { ...node, content };
}

function shortRuns(node: TextNode): TextNode | TextNode[] {
  if (node.text.length <= longestText) return node;
  const runs: TextNode[] = [];
  for (let rest = node.text; rest !== ""; rest = rest.slice(runs.at(-1)!.text.length))
    runs.push({ ...node, text: firstPart(rest) });
  return runs;
}

/** Both halves of a character stay together. */
function firstPart(text: string): string {
  const part = text.slice(0, longestText);
  return part.length < text.length && /[\ud800-\udbff]$/.test(part) ? part.slice(0, -1) : part;
}
