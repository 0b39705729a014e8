// Puts other words in the place of found ones.

import type { Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { editText } from "../tracking/text-edits";

/** Within one paragraph: positions of the editor, and what stands between them. */
export type FoundText = { from: number; to: number; content: readonly Node[] };

/**
 * The new text looks like the first character of the old, and is commented and linked
 * like it. Notes, citations and text that `stays` within the old text stand behind the new.
 */
export function replaceText(
  tr: Transaction,
  found: readonly FoundText[],
  replacement: string,
  stays: (node: Node) => boolean,
): void {
  const contentFor = ({ content }: FoundText) => {
    const { type, marks } = content[0]!;
    const kept = content.filter(
      (node) => !(node.isText && !stays(node)) && node.type.name !== "hardBreak",
    );
    return replacement ? [type.schema.text(replacement, marks), ...kept] : kept;
  };
  editText(
    tr,
    found.map((text) => ({ ...text, content: contentFor(text) })),
  );
}
