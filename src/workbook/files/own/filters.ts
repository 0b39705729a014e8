// Writes the filter of a worksheet.

import type { AutoFilter, ComparisonOperator } from "../../model/data-rules";
import type { WorksheetTable } from "../../model/analysis";
import type { WorksheetModel } from "../../model/workbook-model";
import { rangesOverlap } from "../../../formula/cell-area";
import { dataRange } from "../../../formula/cell-address";
import { attributeText } from "./worksheet-markup";

/** One comparison, or two that must hold together ("1") or of which one must ("0"). */
type Conditions = { compare: [operator: string, value: string][]; and?: "1" | "0" };

const one = (operator: string, value: string): Conditions => ({ compare: [[operator, value]] });

const conditions: Record<ComparisonOperator, (first: string, second: string) => Conditions> = {
  equal: (value) => one("equal", literally(value)),
  notEqual: (value) => one("notEqual", literally(value)),
  greaterThan: (value) => one("greaterThan", value),
  greaterThanOrEqual: (value) => one("greaterThanOrEqual", value),
  lessThan: (value) => one("lessThan", value),
  lessThanOrEqual: (value) => one("lessThanOrEqual", value),
  between: (first, second) => ({
    compare: [
      ["greaterThanOrEqual", first],
      ["lessThanOrEqual", second],
    ],
    and: "1",
  }),
  notBetween: (first, second) => ({
    compare: [
      ["lessThan", first],
      ["greaterThan", second],
    ],
    and: "0",
  }),
  contains: (value) => one("equal", `*${literally(value)}*`),
  notContains: (value) => one("notEqual", `*${literally(value)}*`),
  startsWith: (value) => one("equal", `${literally(value)}*`),
  blank: () => one("equal", ""),
  notBlank: () => one("notEqual", ""),
};

/** The text as a pattern that matches nothing else. */
export function literally(text: string): string {
  return text.replace(/[~*?]/g, "~$&");
}

export function filterXml(filter: AutoFilter | undefined): string {
  if (!filter) return "";
  const { start } = dataRange(filter.ref);
  const columns = filter.columns.map(({ column, operator, values: [first = "", second = ""] }) => {
    const { compare, and } = conditions[operator](first, second);
    const comparisons = compare.map(
      ([name, value]) => `<customFilter operator="${name}" val="${attributeText(value)}"/>`,
    );
    return (
      `<filterColumn colId="${column - start.col}">` +
      `<customFilters${and ? ` and="${and}"` : ""}>${comparisons.join("")}</customFilters></filterColumn>`
    );
  });
  return `<autoFilter ref="${filter.ref}">${columns.join("")}</autoFilter>`;
}

/**
 * The filter that the worksheet itself has in a file. Programs don't take one over a
 * table: there it becomes the table's own.
 */
export function sheetFilter({ autoFilter, tables = [] }: WorksheetModel): AutoFilter | undefined {
  return tables.some(({ ref }) => isFiltered(ref, autoFilter))
    ? undefined
    : autoFilter || undefined;
}

/** The filter of a table, with the conditions that the worksheet's filter has for its columns. */
export function tableFilter({ autoFilter }: WorksheetModel, { ref }: WorksheetTable): AutoFilter {
  const { start, end } = dataRange(ref);
  const columns = isFiltered(ref, autoFilter) ? autoFilter!.columns : [];
  return {
    ref,
    columns: columns.filter(({ column }) => column >= start.col && column <= end.col),
  };
}

function isFiltered(ref: string, filter: AutoFilter | undefined): boolean {
  return !!filter && rangesOverlap(dataRange(ref), dataRange(filter.ref));
}
