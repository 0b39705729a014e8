// Tables with their Word format. The page and HTML copies show it as styles; copies
// also carry it as data, so that a pasted table is the same table.

import {
  Table as ToolkitTable,
  TableCell as ToolkitCell,
  TableHeader as ToolkitHeader,
} from "@tiptap/extension-table";
import type { DOMOutputSpec, Node } from "@tiptap/pm/model";
import type { CellAttributes, TableAttributes } from "../../../../documents/model/rich-document";
import { sides, validateDocumentCellMargins } from "../../../../documents/tables/cell-margins";
import { isSpan } from "../../../../documents/tables/grid-layout";
import { validateDocumentTableFormat } from "../../../../documents/tables/table-format";
import { addCells } from "../edits/add-cells";
import { hidden } from "./hidden-attribute";
import { columnPercentages, formatNames, tableHtml } from "./table-html";
import { TableView } from "./table-view";

const longestTableData = 1_200; // characters
const longestCellData = 256;

export const Table = ToolkitTable.extend({
  addAttributes: () => Object.fromEntries(formatNames.map((name) => [name, hidden()])),
  parseHTML: () => [{ tag: "table", getAttrs: readTableFormat }],
  renderHTML: ({ node }) => ["table", tableHtml(node), ...columnGroup(node), ["tbody", 0]],
  addNodeView:
    () =>
    ({ node }) =>
      new TableView(node),
  addCommands() {
    return { ...this.parent?.(), ...addCells };
  },
  addProseMirrorPlugins() {
    const plugins = this.parent!();
    for (const plugin of plugins) {
      const mend = plugin.spec.appendTransaction;
      if (mend)
        plugin.spec.appendTransaction = (changes, before, now) =>
          mend.call(plugin, changes, hasNewTables(before.doc, now.doc) ? before : now, now);
    }
    return plugins;
  },
});

/** Where it hasn't, the toolkit need not look for tables to mend in all text that changed. */
function hasNewTables(before: Node, now: Node): boolean {
  if (before === now) return false;
  const known = new Set(tablesIn(before));
  return tablesIn(now).some((table) => !known.has(table));
}

function tablesIn(doc: Node): Node[] {
  const tables: Node[] = [];
  doc.descendants((node) => {
    if (node.type.name === "table") tables.push(node);
    return !node.isTextblock;
  });
  return tables;
}

function columnGroup(table: Node): DOMOutputSpec[] {
  const columns = columnPercentages(table).map((width) => ["col", { style: `width:${width}%` }]);
  return columns.length > 0 ? [["colgroup", ...columns]] : [];
}

/** An element with data that can't be trusted is no table: its text stays. */
function readTableFormat(element: HTMLElement): TableAttributes | false {
  const data = element.dataset.tamwickTable;
  if (data === undefined) return {};
  return readData(data, longestTableData, (format) => {
    const isFormat = Object.keys(format).every((name) =>
      formatNames.some((known) => known === name),
    );
    if (!isFormat) throw new Error("Unknown table format.");
    validateDocumentTableFormat(format);
  });
}

function readData<Data extends object>(
  json: string,
  longest: number,
  validate: (data: Data) => void,
): Data | false {
  try {
    const data = json.length <= longest && JSON.parse(json);
    if (typeof data !== "object" || data === null || Array.isArray(data)) return false;
    validate(data);
    return data;
  } catch {
    return false;
  }
}

// ── Cells ────────────────────────────────────────────────────────────────────

const span = (name: "colspan" | "rowspan") => ({
  default: 1,
  parseHTML(cell: HTMLElement) {
    const value = Number(cell.getAttribute(name) ?? 1);
    return isSpan(value) ? value : 1;
  },
  renderHTML: (attrs: CellAttributes) => (attrs[name] === 1 ? {} : { [name]: attrs[name] }),
});

const cellAttributes = () => ({
  colspan: span("colspan"),
  rowspan: span("rowspan"),
  wordCellMargins: { default: null, parseHTML: readMargins, renderHTML: marginsHtml },
});

function readMargins({ dataset }: HTMLElement) {
  const data = dataset.tamwickCellMargins;
  return data === undefined
    ? null
    : readData(data, longestCellData, validateDocumentCellMargins) || null;
}

function hasValidMargins(cell: HTMLElement): boolean {
  return cell.dataset.tamwickCellMargins === undefined || readMargins(cell) !== null;
}

function marginsHtml({ wordCellMargins: margins }: CellAttributes): Record<string, string> {
  if (!margins) return {};
  const set = sides.filter((side) => margins[side] !== undefined);
  return {
    style: set.map((side) => `padding-${side}:${margins[side]}pt`).join(";"),
    "data-tamwick-cell-margins": JSON.stringify(margins),
  };
}

export const TableCell = ToolkitCell.extend({
  addAttributes: cellAttributes,
  parseHTML: () => [{ tag: "td", getAttrs: (cell) => hasValidMargins(cell) && null }],
  renderHTML: ({ HTMLAttributes }) => ["td", HTMLAttributes, 0],
});

export const TableHeader = ToolkitHeader.extend({
  addAttributes: cellAttributes,
  parseHTML: () => [{ tag: "th", getAttrs: (cell) => hasValidMargins(cell) && null }],
  renderHTML: ({ HTMLAttributes }) => ["th", HTMLAttributes, 0],
});
