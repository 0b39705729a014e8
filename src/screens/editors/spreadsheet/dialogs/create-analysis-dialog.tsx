// Makes a table, a chart or a summary from a range whose first row holds headings.

import { useMemo, useState } from "react";
import { pivotSummary } from "../../../../workbook/analysis/pivot-summary";
import { rangeHeadings } from "../../../../workbook/analysis/range-rows";
import { valueNames } from "../../../../workbook/analysis/value-text";
import {
  addWorksheetChart,
  addWorksheetTable,
} from "../../../../workbook/edits/worksheets/analysis-objects";
import type { PivotAggregate, WorksheetChart } from "../../../../workbook/model/analysis";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { FormDialog } from "../../dialogs/form-dialog";
import { ChoiceField, TextField, type Choices } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";

/**
 * The mode picks three things together: the entry in `texts`, the extra fields the dialog draws,
 * and the branch that `create` runs. It is fixed when the dialog opens, as no field changes it.
 */
type AnalysisMode = "table" | "chart" | "pivot";

type CreateAnalysisDialogProps = {
  mode: AnalysisMode;
  model: WorkbookModel;
  /** Of the active worksheet. */
  sheetIndex: number;
  /** The selection. */
  range: string;
  /**
   * Receives the edit as a function, not a finished model. The owner decides which model it runs
   * on, so the result need not be built from the `model` prop that the headings were read from.
   */
  onApply: (create: (model: WorkbookModel) => WorkbookModel) => Promise<void>;
  onClose: () => void;
};

/**
 * `firstName` is what the name field starts with, and `longest` limits how many characters can be
 * typed there.
 */
const texts = {
  table: { title: "Create table", name: "Table name", firstName: "Table1", longest: 64 },
  chart: { title: "Create chart", name: "Chart title", firstName: "Chart", longest: 120 },
  pivot: {
    title: "Create pivot summary",
    name: "Summary worksheet name",
    firstName: "Pivot summary",
    longest: 31,
  },
};

const chartTypes: Choices<WorksheetChart["type"]> = [
  ["bar", "Columns"],
  ["line", "Lines"],
  ["pie", "Pie"],
];

/**
 * `as const` keeps the five names as literals; as plain strings they would not fit
 * `Choices<PivotAggregate>`. Each name serves as both the stored value and the caption.
 */
const calculations: Choices<PivotAggregate> = (
  ["sum", "count", "average", "min", "max"] as const
).map((name) => [name, name]);

/**
 * One component serves the three modes. The chart and pivot state exists in each of them, because
 * hooks have to run in the same order at every render, but `create` reads only what its mode
 * needs.
 */
function CreateAnalysisDialog(props: CreateAnalysisDialogProps) {
  const { mode, model, sheetIndex, range, onApply, onClose } = props;
  const text = texts[mode];
  const [name, setName] = useState(text.firstName);
  // The selection is only the starting text. From here on the headings and the edit both use
  // `ref`, so a later change of the `range` prop doesn't reach them.
  const [ref, setRef] = useState(range);
  const [chartType, setChartType] = useState<WorksheetChart["type"]>("bar");
  // Both fields are column positions within the range, counted from 0, not worksheet columns. For
  // A1:B3 headed Name and Points, the start values group by Name and sum Points.
  const [pivot, setPivot] = useState({
    rowField: 0,
    valueField: 1,
    aggregate: "sum" as PivotAggregate,
  });
  // Headings are read in pivot mode only, and again for each change of `ref`, which means while
  // the range is still being typed. Typing a name doesn't read them again.
  const fields = useMemo(
    () => (mode === "pivot" ? headingChoices(model, sheetIndex, ref) : []),
    [mode, model, sheetIndex, ref],
  );

  // The parameter hides the `model` prop on purpose of scope: the edit must build on the model it
  // is given, while `ref`, `name`, `chartType` and `pivot` come from the render in which Create
  // was pressed.
  function create(model: WorkbookModel): WorkbookModel {
    switch (mode) {
      case "table":
        return addWorksheetTable(model, sheetIndex, ref, name);
      case "chart":
        return addWorksheetChart(model, sheetIndex, ref, chartType, name);
      case "pivot":
        return pivotSummary(model, sheetIndex, ref, { ...pivot, name });
    }
  }

  return (
    <FormDialog
      title={text.title}
      action="Create"
      onApply={() => onApply(create)}
      onClose={onClose}
    >
      <TextField caption={text.name} maxLength={text.longest} value={name} onChange={setName} />
      <TextField
        caption="Source range (first row contains headings)"
        isCode
        isUpperCase
        value={ref}
        onChange={setRef}
      />
      {mode === "chart" && (
        <ChoiceField
          caption="Chart type"
          choices={chartTypes}
          value={chartType}
          onChange={setChartType}
        />
      )}
      {mode === "pivot" && (
        <>
          <div className="field-grid">
            <ChoiceField
              caption="Group rows by"
              choices={fields}
              value={pivot.rowField}
              onChange={(rowField) => setPivot({ ...pivot, rowField })}
            />
            <ChoiceField
              caption="Summarize values from"
              choices={fields}
              value={pivot.valueField}
              onChange={(valueField) => setPivot({ ...pivot, valueField })}
            />
            <ChoiceField
              caption="Calculation"
              choices={calculations}
              value={pivot.aggregate}
              onChange={(aggregate) => setPivot({ ...pivot, aggregate })}
            />
          </div>
          <p className="field-hint">
            The summary opens in a separate worksheet. Refresh it after source changes. It is saved
            as ordinary cells, compatible with XLSX readers.
          </p>
        </>
      )}
    </FormDialog>
  );
}

/** None while the range can't be read. */
function headingChoices(model: WorkbookModel, sheetIndex: number, ref: string): Choices<number> {
  // This runs during render, on half-typed ranges too. An error that escaped here would break the
  // drawing of the dialog, so the lists are empty until the range can be read.
  try {
    const nameOf = valueNames(model, sheetIndex, ref);
    // `at` becomes the value of the choice and later the `rowField` or `valueField` given to
    // `pivotSummary`, so the order of the headings must stay that of the columns. Row 0 is the
    // heading row itself.
    return rangeHeadings(model, sheetIndex, ref).map((heading, at) => [at, nameOf(heading, 0, at)]);
  } catch {
    return [];
  }
}

export function openCreateAnalysis(workbook: OpenWorkbook, mode: AnalysisMode) {
  async function apply(create: (model: WorkbookModel) => WorkbookModel) {
    // The second function gets the sheets after the edit. The summary is taken to be the last one:
    // with one worksheet before, there are two now and index 1 is shown at A1. For a table or a
    // chart, `{}` asks for no move.
    await workbook.applyEdit(create, ({ sheets }) =>
      mode === "pivot" ? { sheetIndex: sheets.length - 1, activeCell: "A1", selection: "A1" } : {},
    );
    // Comes after the `await`, so an edit that is refused doesn't open the panel; the rejection
    // goes on to the dialog instead.
    workbook.setView({ analysisPanel: true });
  }
  // Given as a function, so model, worksheet and selection are read from the workbook when the
  // dialog is drawn rather than when the command was chosen.
  workbook.showDialog(() => (
    <CreateAnalysisDialog
      mode={mode}
      model={workbook.model}
      sheetIndex={workbook.sheetIndex}
      range={workbook.selection}
      onApply={apply}
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
