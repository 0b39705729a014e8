// Puts the runs of a paragraph together. Text goes on in the same run while it looks alike.

import type { InlineNode, SimpleMark } from "../../../../documents/model/rich-document";
import { noMarks, type Marks } from "./marks";

const mostText = 4 * 1024 * 1024; // characters in the whole document

export class InlineText {
  #nodes: InlineNode[] = [];
  #marks = noMarks; // of the last node, if it is text
  #length = 0;

  /** Whether the document has any text so far. */
  get hasBegun(): boolean {
    return this.#length > 0;
  }

  get isEmpty(): boolean {
    return this.#nodes.length === 0;
  }

  add(text: string, marks: Marks): void {
    this.#length += text.length;
    if (this.#length > mostText) throw new Error("RTF editable text exceeds 4 MiB.");
    const last = this.#nodes.at(-1);
    if (last?.type === "text" && this.#marks === marks) last.text += text;
    else if (marks === noMarks) this.#nodes.push({ type: "text", text });
    else this.#nodes.push({ type: "text", text, marks: marks as SimpleMark[] });
    this.#marks = marks;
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
