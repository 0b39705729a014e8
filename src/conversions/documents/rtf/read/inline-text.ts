// Puts the runs of a paragraph together. Text goes on in the same run while it looks alike.

import type { InlineNode, SimpleMark } from "../../../../documents/model/rich-document";
import type { GroupState } from "./group-state";

const mostText = 4 * 1024 * 1024; // characters in the whole document

const markTypes = {
  b: "bold",
  i: "italic",
  ul: "underline",
  strike: "strike",
  super: "superscript",
  sub: "subscript",
} as const;

const formats = Object.keys(markTypes) as (keyof typeof markTypes)[];

export class InlineText {
  #nodes: InlineNode[] = [];
  #length = 0;

  /** Whether the document has any text so far. */
  get hasBegun(): boolean {
    return this.#length > 0;
  }

  get isEmpty(): boolean {
    return this.#nodes.length === 0;
  }

  add(text: string, group: GroupState): void {
    this.#length += text.length;
    if (this.#length > mostText) throw new Error("RTF editable text exceeds 4 MiB.");
    const marks = marksOf(group);
    const last = this.#nodes.at(-1);
    if (last?.type === "text" && last.marks === marks) last.text += text;
    else this.#nodes.push({ type: "text", text, ...(marks ? { marks } : {}) });
  }

  addBreak(): void {
    this.#nodes.push({ type: "hardBreak" });
  }

  /** The content of a finished paragraph. */
  take(): InlineNode[] {
    const nodes = this.#nodes;
    this.#nodes = [];
    return nodes;
  }
}

const knownMarks = new Map<number, SimpleMark[]>();

/** One list for each look, so that equal marks are the same list. */
function marksOf(group: GroupState): SimpleMark[] | undefined {
  let look = 0;
  for (let i = 0; i < formats.length; i += 1) if (group[formats[i]!]) look += 1 << i;
  if (look === 0) return undefined;
  const known = knownMarks.get(look);
  if (known) return known;
  const marks = formats
    .filter((format) => group[format])
    .map((type) => ({ type: markTypes[type] }));
  knownMarks.set(look, marks);
  return marks;
}
