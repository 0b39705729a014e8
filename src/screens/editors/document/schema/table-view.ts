// A table on the editing page. Its column widths follow its columns, which the
// toolkit's plain drawing would leave as they were.

import type { Node } from "@tiptap/pm/model";
import type { NodeView, ViewMutationRecord } from "@tiptap/pm/view";
import { columnPercentages, tableHtml } from "./table-html";

export class TableView implements NodeView {
  readonly dom = document.createElement("table");
  readonly contentDOM = document.createElement("tbody");
  readonly #columns = document.createElement("colgroup");
  #node: Node;

  constructor(node: Node) {
    this.#node = node;
    this.dom.append(this.#columns, this.contentDOM);
    this.#draw();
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
