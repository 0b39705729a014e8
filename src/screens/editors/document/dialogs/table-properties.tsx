// The way from a table in the text to its properties dialog and back.

import type { Node } from "@tiptap/pm/model";
import type { TableAttributes, TableNode } from "../../../../documents/model/rich-document";
import { documentTableColumnWidths } from "../../../../documents/tables/column-widths";
import { documentTableColumnCount } from "../../../../documents/tables/grid-layout";
import { refuse } from "../edits/apply-change";
import { setAttributes } from "../edits/set-attributes";
import { toRecord } from "../model/records";
import { reviewOf } from "../model/review";
import type { OpenDocument } from "../open-document";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";
import { equalGrid } from "./equal-grid";
import { TablePropertiesDialog } from "./table-properties-dialog";

/** For the innermost table at the selection. */
export function openTableProperties(document: OpenDocument): void {
  const { doc, selection } = document.editor.state;
  const { $from } = selection;
  let depth = $from.depth;
  while (depth > 0 && $from.node(depth).type.name !== "table") depth -= 1;
  if (depth === 0) return;

  const pos = $from.before(depth);
  const table = toRecord($from.node(depth)) as TableNode;
  const defaultGrid = equalGrid(documentTableColumnCount(table), doc.attrs.pageLayout);
  if (!defaultGrid) return document.props.report("Choose a table with at most 50 columns.");
  document.showDialog(
    <TablePropertiesDialog
      attrs={{ ...table.attrs, wordTableGrid: documentTableColumnWidths(table) ?? defaultGrid }}
      defaultGrid={defaultGrid}
      onApply={(attrs) =>
        applyFromDialog(document, () => applyTableProperties(document, { doc, pos }, attrs))
      }
      onClose={() => closeDialog(document)}
    />,
  );
}

/** The table is the one at this position, in the document as it was then. */
function applyTableProperties(
  { editor, props }: OpenDocument,
  { doc, pos }: { doc: Node; pos: number },
  attrs: TableAttributes,
): void {
  const { state, view } = editor;
  if (state.doc !== doc || reviewOf(doc).enabled)
    return refuse("The table changed. Close this dialog and reopen its properties.", props.report);
  view.dispatch(setAttributes(state.tr, pos, attrs));
}
