// What worksheets, text files and other places without formatting get of copied content: a
// line for each paragraph, and for each row of a table one with tabs between its cells.

import type { Fragment, Node, Slice } from "@tiptap/pm/model";
import { acceptedContent } from "./plain-changes";

/** For the editor's property `clipboardTextSerializer`. */
export function copiedText({ content }: Slice): string {
  return linesOf(acceptedContent(content)).join("\n");
}

function linesOf(content: Fragment): string[] {
  // Cells that were selected by themselves come without their table.
  if (content.firstChild?.type.name === "tableRow") return rowLines(content);
  return content.content.flatMap((block) =>
    block.isTextblock ? [textOf(block)] : linesOf(block.content),
  );
}

function rowLines(rows: Fragment): string[] {
  /** For each column, how many of the next rows a cell from above reaches into. */
  const reach: number[] = [];
  return rows.content.map((row) => {
    const texts: string[] = [];
    const passCovered = () => {
      while (reach[texts.length]) {
        reach[texts.length]! -= 1;
        texts.push("");
      }
    };
    row.forEach((cell) => {
      passCovered();
      const { colspan, rowspan } = cell.attrs as { colspan: number; rowspan: number };
      const text = linesOf(cell.content)
        .join(" ")
        .replace(/[\t\n]/g, " ");
      for (let column = 0; column < colspan; column += 1) {
        reach[texts.length] = rowspan - 1;
        texts.push(column === 0 ? text : "");
      }
    });
    passCovered();
    return texts.join("\t");
  });
}

function textOf(block: Node): string {
  const { size } = block.content;
  return block.textBetween(0, size, "", ({ type }) => (type.name === "hardBreak" ? "\n" : ""));
}
