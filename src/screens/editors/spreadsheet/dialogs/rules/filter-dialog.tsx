// Filters the rows of a range by one column after the other.

import { useState } from "react";
import { cellName, dataRange, getColName } from "../../../../../formula/cell-address";
import { formatCellValue } from "../../../../../workbook/formats/format-cell-value";
import { isNumberText } from "../../../../../workbook/model/number-text";
import type { AutoFilter, AutoFilterColumn } from "../../../../../workbook/model/data-rules";
import type { WorksheetModel } from "../../../../../workbook/model/workbook-model";
import { FormDialog } from "../../../dialogs/form-dialog";
import { ChoiceField, type Choices } from "../../../dialogs/form-fields";
import {
  allOperators,
  comparisonLabels,
  comparisonOf,
  ConditionEditor,
  firstCondition,
  type ConditionDraft,
} from "./condition-editor";
import type { DataFeatureDialogProps } from "./data-features-dialog";
import { RemovableList } from "./removable-list";
import { RuleRangeField } from "./rule-range-field";

const mostColumns = 256;

export function FilterDialog({ sheet, date1904, range, onApply, onClose }: DataFeatureDialogProps) {
  const filter = sheet.autoFilter;
  const [ref, setRef] = useState(filter?.ref ?? range);
  const [chosen, setChosen] = useState<number>();
  const [condition, setCondition] = useState<ConditionDraft>(firstCondition);
  const columns = columnChoices(sheet, ref);
  // One that was chosen for another range may be gone.
  const column = columns.find(([column]) => column === chosen)?.[0] ?? columns[0]?.[0] ?? 0;

  return (
    <FormDialog
      title="Filter worksheet rows"
      action="Apply filter"
      onApply={() =>
        onApply("autoFilter", (latest) =>
          withColumn(latest, ref, { column, ...comparisonOf(condition, { date1904 }) }),
        )
      }
      onClose={onClose}
      below={
        filter && (
          <ActiveFilters
            filter={filter}
            sheet={sheet}
            date1904={date1904}
            onApply={onApply}
            onClose={onClose}
          />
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
function columnChoices({ cells }: WorksheetModel, ref: string): Choices<number> {
  try {
    const { start, end } = dataRange(ref);
    const count = Math.min(end.col - start.col + 1, mostColumns);
    return Array.from({ length: count }, (_, at) => {
      const column = start.col + at;
      const letters = getColName(column);
      const heading = cells[cellName(start.row, column)]?.value || `Column ${letters}`;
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

type ActiveFiltersProps = { filter: AutoFilter } & Pick<
  DataFeatureDialogProps,
  "sheet" | "date1904" | "onApply" | "onClose"
>;

function ActiveFilters({ filter, sheet, date1904, onApply, onClose }: ActiveFiltersProps) {
  const firstRow = dataRange(filter.ref).start.row + 1;
  /** As the first cell of the column shows it. */
  const shownLimit = (value: string, column: number) => {
    const { format } = sheet.cells[cellName(firstRow, column)] ?? {};
    return isNumberText(value)
      ? formatCellValue(value, format, { date1904: date1904 === true, type: "number" })
      : value;
  };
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
        entries={filter.columns.map(
          ({ column, operator, values }) =>
            `${getColName(column)}: ${comparisonLabels[operator]} ${values.map((value) => shownLimit(value, column)).join(" – ")}`,
        )}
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
