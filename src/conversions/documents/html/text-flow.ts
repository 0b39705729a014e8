// Puts the words of a web page together to lines, as browsers do: white space that only lays
// out the source counts as one blank or none, and a break at the end of a paragraph begins no
// further line.

import type { InlineNode, Mark } from "../../../documents/model/rich-document";

/** What is kept of the white space of a text. */
export type WhiteSpace = "none" | "lines" | "all";

export class TextFlow {
  #content: InlineNode[] = [];
  /** What the line ends with so far. A blank there is not sure to stay. */
  #end: "nothing" | "blank" | "words" = "nothing";
  #hasLines = false;

  get hasWords(): boolean {
    return this.#end !== "nothing";
  }

  add(text: string, marks: readonly Mark[], kept: WhiteSpace): void {
    if (kept === "all") this.#push(text, marks, /\n$/.test(text) ? "nothing" : "words");
    else if (kept === "lines")
      text.split("\n").forEach((line, i) => {
        if (i > 0) this.break();
        this.add(line, marks, "none");
      });
    else {
      const words = text.replace(/[ \t\n\r]+/g, " ");
      const isSecond = this.#end !== "words" && words.startsWith(" ");
      this.#push(isSecond ? words.slice(1) : words, marks, words.endsWith(" ") ? "blank" : "words");
    }
  }

  #push(text: string, marks: readonly Mark[], end: "nothing" | "blank" | "words"): void {
    if (text === "") return;
    this.#content.push({ type: "text", text, ...(marks.length > 0 && { marks: [...marks] }) });
    this.#end = end;
    this.#hasLines = true;
  }

  break(): void {
    this.#endLine();
    this.#content.push({ type: "hardBreak" });
    this.#hasLines = true;
  }

  #endLine(): void {
    if (this.#end === "blank") this.#dropLastLetter();
    this.#end = "nothing";
  }

  #dropLastLetter(): void {
    const last = this.#content.pop();
    if (last?.type === "text" && last.text.length > 1)
      this.#content.push({ ...last, text: last.text.slice(0, -1) });
  }

  /** What stands in the paragraph, which ends here, or nothing where no line was begun. */
  take(): InlineNode[] | undefined {
    this.#endLine();
    const last = this.#content.at(-1);
    if (last?.type === "hardBreak" || (last?.type === "text" && last.text.endsWith("\n")))
      this.#dropLastLetter();
    const content = this.#hasLines ? this.#content : undefined;
    this.#content = [];
    this.#hasLines = false;
    return content;
  }
}
