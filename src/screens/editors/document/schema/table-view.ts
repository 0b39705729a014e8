// A table on the editing page. Its column widths follow its columns, which the
// toolkit's plain drawing would leave as they were. Words stay whole in its cells, unless
// the table would reach beyond its place.

import type { Node } from "@tiptap/pm/model";
import type { NodeView, ViewMutationRecord } from "@tiptap/pm/view";
import { canMeasure } from "../pages/measure-lines";
import { columnPercentages, tableHtml } from "./table-html";

export class TableView implements NodeView {
  readonly dom = document.createElement("table");
  readonly contentDOM = document.createElement("tbody");
  readonly #columns = document.createElement("colgroup");
  readonly #sizes = canMeasure ? new ResizeObserver(() => this.#breakWords()) : undefined;
  #node: Node;

  constructor(node: Node) {
    this.#node = node;
    // Columns cover their cells, and the toolkit takes the first that is below the mouse.
    this.dom.append(this.contentDOM, this.#columns);
    this.#draw();
    this.#sizes?.observe(this.dom);
  }

  destroy() {
    this.#sizes?.disconnect();
  }

  update(node: Node): boolean {
    if (node.type !== this.#node.type) return false;
    this.#node = node;
    this.#draw();
    return true;
  }

  ignoreMutation({ target }: ViewMutationRecord): boolean {
    return !this.contentDOM.contains(target);
  }

  /** Once they are broken they stay so: without them the table would be as wide again. */
  #breakWords() {
    const { offsetWidth, parentElement, style } = this.dom;
    const ownWidth = style.width.endsWith("pt") ? (Number.parseFloat(style.width) * 4) / 3 : 0;
    const room = Math.max(ownWidth, parentElement?.clientWidth ?? Infinity);
    if (offsetWidth > room + 1) this.dom.classList.add("crowded");
  }

  #draw() {
    for (const [name, value] of Object.entries(tableHtml(this.#node)))
      if (this.dom.getAttribute(name) !== value) this.dom.setAttribute(name, value);
    const columns = columnPercentages(this.#node).map((width) => {
      const column = document.createElement("col");
      column.style.width = `${width}%`;
      return column;
    });
    this.#columns.replaceChildren(...columns);
  }
}
