// A worksheet after rows or columns were inserted or deleted in it: its cells and all
// that belongs to them stand in their new places. The formulas of its cells are left to
// the caller, who rewrites those of the whole workbook.

import { areaText, rangeCells } from "../../../formula/cell-area";
import { dataRange } from "../../../formula/cell-address";
import { type AxisEdit, movedIndex } from "../../../formula/rewriting/moved-range";
import type { AutoFilter, ConditionalFormatRule, ValidationRule } from "../../model/data-rules";
import { withChanges, withEntries } from "../../model/with-changes";
import type { WorksheetModel } from "../../model/workbook-model";
import { movedArea, movedEntries, movedRef } from "./moved-places";
import { movedPrintSetup } from "./moved-print-setup";
import { movedRuleFormula } from "./moved-rule-formula";
import { withTableHeadings } from "../tables/new-headings";

const failures = {
  cells: "The operation would move data outside worksheet limits.",
  rowHeights: "Row heights would move outside worksheet limits.",
  columnWidths: "Column widths would move outside worksheet limits.",
};

/** The first fault is thrown, in the order of the members below. */
export function movedSheet(sheet: WorksheetModel, edit: AxisEdit): WorksheetModel {
  const { cells, validations, conditionalFormats, printSetup, autoFilter, merges } = sheet;
  const { tables, charts, cutCells } = sheet;
  const sizes = edit.axis === "row" ? "rowHeights" : "columnWidths";

  function withRule<Rule extends ValidationRule | ConditionalFormatRule>(rule: Rule) {
    const ref = movedRef(rule.ref, edit);
    if (ref === undefined) return undefined;
    const moved = withChanges(rule, { ref } as Partial<Rule>);
    if (!("formula" in rule) || !rule.formula) return moved;
    const formula = movedRuleFormula(rule.ref, rule.formula, sheet.name, edit);
    return formula === rule.formula ? moved : { ...moved, formula };
  }
  function withRef<Part extends { name: string; ref: string }>(part: Part) {
    const ref = movedRef(part.ref, edit);
    return ref === undefined ? undefined : withChanges(part, { ref } as Partial<Part>);
  }

  return withChanges(sheet, {
    cells: withTableHeadings(movedEntries(cells, edit, failures.cells), sheet, edit),
    ...(validations && { validations: withEntries(validations, withRule) }),
    ...(conditionalFormats && { conditionalFormats: withEntries(conditionalFormats, withRule) }),
    ...(printSetup && { printSetup: movedPrintSetup(printSetup, edit) }),
    ...(autoFilter && { autoFilter: movedFilter(autoFilter, edit) }),
    ...(merges && { merges: withEntries(merges, (merge) => movedMerge(merge, edit)) }),
    ...(sheet[sizes] && { [sizes]: movedEntries(sheet[sizes], edit, failures[sizes]) }),
    ...(tables && { tables: withEntries(tables, withRef) }),
    ...(charts && { charts: withEntries(charts, withRef) }),
    ...(cutCells && { cutCells: movedRef(cutCells, edit) }),
  });
}

/** A filter needs its heading row and something below it. */
function movedFilter(filter: AutoFilter, edit: AxisEdit): AutoFilter | undefined {
  const area = movedArea(filter.ref, edit);
  if (!area) return undefined;
  if (edit.axis === "row") {
    const isHeadingGone = movedIndex(dataRange(filter.ref).start.row, edit) === undefined;
    if (isHeadingGone || area.start.row === area.end.row) return undefined;
    return withChanges(filter, { ref: areaText(area) });
  }
  const columns = withEntries(filter.columns, (condition) => {
    const column = movedIndex(condition.column, edit);
    return column === undefined ? undefined : withChanges(condition, { column });
  });
  return withChanges(filter, { ref: areaText(area), columns });
}

function movedMerge(merge: string, edit: AxisEdit): string | undefined {
  const area = movedArea(merge, edit);
  return area && rangeCells(area) > 1 ? areaText(area) : undefined;
}
