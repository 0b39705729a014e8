// Comments hold no tables. A pasted one comes in as lines, a row on each, with tabs between
// its cells.

import { keepLines } from "../entry/html-lines";

const blocks = "p, div, li, dt, dd, h1, h2, h3, h4, h5, h6, pre, blockquote";

export function tablesAsLines(html: string): string {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  keepLines(body);
  // Tables within cells come first.
  for (const table of [...body.querySelectorAll("table")].reverse()) {
    // How far the copied selection reached into the table says nothing about lines.
    for (const piece of body.querySelectorAll("[data-pm-slice]"))
      piece.removeAttribute("data-pm-slice");
    table.replaceWith(...(table.caption?.childNodes ?? []), ...Array.from(table.rows, lineOf));
  }
  return body.innerHTML;
}

function lineOf({ cells }: HTMLTableRowElement): HTMLElement {
  const line = document.createElement("p");
  for (const cell of cells) {
    for (const block of cell.querySelectorAll(blocks)) block.replaceWith(...block.childNodes, " ");
    for (const lineBreak of cell.querySelectorAll("br")) lineBreak.replaceWith(" ");
    cell.normalize();
    if (cell.lastChild instanceof Text) cell.lastChild.data = cell.lastChild.data.trimEnd();
    if (cell !== cells[0]) line.append(tab());
    line.append(...cell.childNodes);
  }
  return line;
}

/** Elsewhere a tab in HTML counts as a blank. */
function tab(): HTMLElement {
  const tab = document.createElement("span");
  tab.style.whiteSpace = "pre";
  tab.textContent = "\t";
  return tab;
}
