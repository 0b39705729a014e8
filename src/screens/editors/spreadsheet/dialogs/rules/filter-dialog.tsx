// Filters the rows of a range by one column after the other.

import { useState } from "react";
import {
  cellName,
  type CellRectangle,
  dataRange,
  getColName,
} from "../../../../../formula/cell-address";
import type { AutoFilter, AutoFilterColumn } from "../../../../../workbook/model/data-rules";
import { FormDialog } from "../../../dialogs/form-dialog";
import { ChoiceField, type Choices } from "../../../dialogs/form-fields";
import type { SheetValues } from "../../values/sheet-values";
import {
  allOperators,
  comparisonLabels,
  comparisonOf,
  ConditionEditor,
  firstCondition,
  type ConditionDraft,
} from "./condition-editor";
import type { DataFeatureDialogProps } from "./data-features-dialog";
import { limitTexts, withReadLimits } from "./limits";
import { RemovableList } from "./removable-list";
import { RuleRangeField } from "./rule-range-field";

const mostColumns = 256;

export function FilterDialog({ values, range, onApply, onClose }: DataFeatureDialogProps) {
  const { sheet } = values;
  const filter = sheet.autoFilter;
  const [ref, setRef] = useState(filter?.ref ?? range);
  const [chosen, setChosen] = useState<number>();
  const [condition, setCondition] = useState<ConditionDraft>(firstCondition);
  const columns = columnChoices(values, ref);
  // One that was chosen for another range may be gone.
  const column = columns.find(([column]) => column === chosen)?.[0] ?? columns[0]?.[0] ?? 0;

  return (
    <FormDialog
      title="Filter worksheet rows"
      action="Apply filter"
      onApply={() => {
        const rows = rowsOf(ref, column);
        const limits = withReadLimits(comparisonOf(condition), values, rows);
        return onApply("autoFilter", (latest) => withColumn(latest, ref, { column, ...limits }));
      }}
      onClose={onClose}
      below={
        filter && (
          <ActiveFilters filter={filter} values={values} onApply={onApply} onClose={onClose} />
        )
      }
    >
      <div className="field-grid">
        <RuleRangeField value={ref} onChange={setRef} />
        <ChoiceField
          caption="Filter column"
          choices={columns}
          value={column}
          onChange={setChosen}
        />
      </div>
      <ConditionEditor operators={allOperators} value={condition} onChange={setCondition} />
    </FormDialog>
  );
}

/** None while the range can't be read. */
function columnChoices({ value, text }: SheetValues, ref: string): Choices<number> {
  try {
    const { start, end } = dataRange(ref);
    const count = Math.min(end.col - start.col + 1, mostColumns);
    return Array.from({ length: count }, (_, at) => {
      const column = start.col + at;
      const letters = getColName(column);
      const address = cellName(start.row, column);
      const heading = value(address) ? text(address) : `Column ${letters}`;
      return [column, `${letters} — ${heading}`] as const;
    });
  } catch {
    return [];
  }
}

/** Another range starts a new filter; a column that was filtered gets the new condition. */
function withColumn(
  latest: AutoFilter | undefined,
  ref: string,
  added: AutoFilterColumn,
): AutoFilter {
  const columns = latest?.ref === ref ? latest.columns : [];
  return { ref, columns: [...columns.filter(({ column }) => column !== added.column), added] };
}

/** The cells of a column that the filter looks at. */
function rowsOf(ref: string, column: number): CellRectangle {
  const { start, end } = dataRange(ref);
  return { start: { row: start.row + 1, col: column }, end: { ...end, col: column } };
}

type ActiveFiltersProps = { filter: AutoFilter } & Pick<
  DataFeatureDialogProps,
  "values" | "onApply" | "onClose"
>;

function ActiveFilters({ filter, values, onApply, onClose }: ActiveFiltersProps) {
  const remove = (removed: AutoFilterColumn) =>
    onApply("autoFilter", (latest) =>
      latest
        ? { ...latest, columns: latest.columns.filter(({ column }) => column !== removed.column) }
        : null,
    );

  return (
    <div className="active-filters">
      <RemovableList
        caption="Active column filters"
        entries={filter.columns.map((condition) => {
          const { column, operator } = condition;
          const limits = limitTexts(condition, values, rowsOf(filter.ref, column));
          return `${getColName(column)}: ${comparisonLabels[operator]} ${limits}`;
        })}
        onRemove={(index) => remove(filter.columns[index]!)}
      />
      <button
        type="button"
        // A refusal is reported, and leaves the dialog open.
        onClick={() => void onApply("autoFilter", () => null).then(onClose, () => {})}
      >
        Clear all filters
      </button>
    </div>
  );
}
