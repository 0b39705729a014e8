// The selection as the editor and as macros count it. Macros have positions in the story of
// a document, where a paragraph ends with one character; in the editor it has two edges.

import type { DocNode } from "../../../../documents/model/rich-document";
import {
  hasPlainContent,
  isStoryParagraph,
  paragraphLength,
} from "../../../../documents/model/story";

type Paragraph = { inEditor: number; inStory: number; length: number };

/** Where each paragraph starts. Nothing when the document has other things than text. */
function wordTextMap({ content = [] }: DocNode): Paragraph[] | undefined {
  const map: Paragraph[] = [];
  let inEditor = 1;
  let inStory = 0;
  for (const node of content) {
    if (!isStoryParagraph(node) || !hasPlainContent(node)) return undefined;
    const length = paragraphLength(node);
    map.push({ inEditor, inStory, length });
    inEditor += length + 2;
    inStory += length + 1;
  }
  return map;
}

export function editorToWordRange(
  doc: DocNode,
  selection: { from: number; to: number },
): { start: number; end: number } | undefined {
  const map = wordTextMap(doc);
  if (!map) return undefined;
  const place = (position: number) => {
    const found = map.find(({ inEditor, length }) => position <= inEditor + length + 1);
    const { inEditor, inStory, length } = found ?? map.at(-1) ?? noParagraph;
    return inStory + Math.min(Math.max(position - inEditor, 0), length + 1);
  };
  return { start: place(selection.from), end: place(selection.to) };
}

const noParagraph: Paragraph = { inEditor: 0, inStory: 0, length: -1 };

/** The selection comes from a macro, and may be anything. */
export function wordToEditorRange(
  doc: DocNode,
  selection: unknown,
): { from: number; to: number } | undefined {
  const map = wordTextMap(doc);
  const { start, end } = (selection ?? {}) as { start?: unknown; end?: unknown };
  if (!map?.length || !Number.isInteger(start) || !Number.isInteger(end)) return undefined;
  const place = (position: number) => {
    const found = map.find(({ inStory, length }) => position <= inStory + length);
    const { inEditor, inStory, length } = found ?? map.at(-1)!;
    return inEditor + Math.min(Math.max(position - inStory, 0), length);
  };
  return { from: place(start as number), to: place(end as number) };
}
