// The words of a paragraph on the screen, and where they stand. A word may have letters of several
// looks, each a text of its own.

const word = /[\p{L}\p{M}]+(?:['’][\p{L}\p{M}]+)*/gu;

export class ParagraphText {
  readonly #texts: Text[] = [];
  readonly #found: RegExpExecArray[];

  constructor(readonly paragraph: Element) {
    const walker = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) this.#texts.push(walker.currentNode as Text);
    this.#found = [
      ...this.#texts
        .map(({ data }) => data)
        .join("")
        .matchAll(word),
    ];
  }

  get words(): string[] {
    return this.#found.map(([text]) => text);
  }

  /** They move along with the text that is typed before them. */
  ranges(isWanted: (word: string) => boolean): Range[] {
    return this.#found
      .filter(([text]) => isWanted(text))
      .map(({ 0: text, index }) => {
        const range = document.createRange();
        range.setStart(...this.#place(index, false));
        range.setEnd(...this.#place(index + text.length, true));
        return range;
      });
  }

  #place(at: number, isEnd: boolean): [Text, number] {
    for (const text of this.#texts) {
      if (at < text.length || (isEnd && at === text.length)) return [text, at];
      at -= text.length;
    }
    throw new Error("This place is behind the paragraph.");
  }
}
