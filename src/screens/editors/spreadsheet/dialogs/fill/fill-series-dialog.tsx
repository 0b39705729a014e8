// Continues the first cell of each selected row or column by steps.

import { useState } from "react";
import { strictWorksheetDate } from "../../../../../core/model/strict-worksheet-date";
import { seriesWorksheet, type SeriesOptions } from "../../../../../workbook/fill/series-worksheet";
import { FormDialog } from "../../../dialogs/form-dialog";
import {
  CheckField,
  ChoiceField,
  NumberField,
  TextField,
  type Choices,
} from "../../../dialogs/form-fields";
import { typedNumber } from "../../../dialogs/typed-number";
import type { OpenWorkbook } from "../../open-workbook";

/** The unit is only used for dates. */
type SeriesRequest = Required<Omit<SeriesOptions, "onCell" | "stop">> & { stop?: number };

type FillSeriesDialogProps = {
  /** The selection. */
  range: string;
  date1904: boolean;
  onApply: (request: SeriesRequest) => Promise<void>;
  onClose: () => void;
};

const orientations: Choices<SeriesRequest["orientation"]> = [
  ["columns", "Columns (down)"],
  ["rows", "Rows (right)"],
];

const types: Choices<SeriesRequest["type"]> = [
  ["linear", "Linear — add the step"],
  ["growth", "Growth — multiply by the step"],
  ["date", "Date"],
];

const units: Choices<SeriesRequest["unit"]> = [
  ["day", "Day"],
  ["weekday", "Weekday (Monday–Friday)"],
  ["month", "Month"],
  ["year", "Year"],
];

const firstSeries: SeriesRequest = {
  orientation: "columns",
  type: "linear",
  unit: "day",
  trend: false,
  step: 1,
  copyFormat: true,
};

export function FillSeriesDialog({ range, date1904, onApply, onClose }: FillSeriesDialogProps) {
  const [series, setSeries] = useState(firstSeries);
  const [stop, setStop] = useState("");
  const { orientation, type, unit, trend, step, copyFormat } = series;
  const edit = (changes: Partial<SeriesRequest>) => setSeries({ ...series, ...changes });
  const isDate = type === "date";

  function changeType(type: SeriesRequest["type"]) {
    edit({ type, trend: trend && type !== "date" });
    setStop("");
  }

  function apply() {
    if (trend) return onApply({ ...series, step: 1 });
    if (Number.isNaN(step)) throw new Error("Enter a step value.");
    const end = stop.trim();
    if (!end) return onApply(series);
    const last = isDate ? strictWorksheetDate(end, date1904).serial : typedNumber(end);
    return onApply({ ...series, stop: last });
  }

  return (
    <FormDialog title="Fill series" action="Fill series" onApply={apply} onClose={onClose}>
      <p>
        {`Selection: ${range}. `}
        {trend
          ? "Fit the existing numbers and replace every cell in each selected row or column, including the starting values."
          : `Each ${orientation === "rows" ? "row" : "column"} starts with its first cell. Formula starts use their current numeric result; new cells contain values.`}
      </p>
      <div className="field-grid">
        <ChoiceField
          caption="Series in"
          label="Series direction"
          choices={orientations}
          value={orientation}
          onChange={(orientation) => edit({ orientation })}
        />
        <ChoiceField
          caption="Type"
          label="Series type"
          choices={types}
          value={type}
          onChange={changeType}
        />
        {isDate && (
          <ChoiceField
            caption="Date unit"
            label="Series date unit"
            choices={units}
            value={unit}
            onChange={(unit) => edit({ unit })}
          />
        )}
      </div>
      {!isDate && (
        <CheckField
          caption="Fit a trend using existing numbers"
          label="Fit a trend"
          value={trend}
          onChange={(trend) => edit({ trend })}
        />
      )}
      <div className="field-grid">
        <NumberField
          caption="Step value"
          label="Series step"
          required={false}
          {...(isDate && { step: 1 })}
          disabled={trend}
          value={step}
          onChange={(step) => edit({ step })}
        />
        <TextField
          caption={isDate ? "Stop date (YYYY-MM-DD, optional)" : "Stop value (optional)"}
          label="Series stop"
          isCode
          placeholder={isDate ? "2026-12-31" : "Fill to the end of the selection"}
          disabled={trend}
          value={stop}
          onChange={setStop}
        />
      </div>
      <CheckField
        caption="Copy starting cell format"
        value={copyFormat}
        onChange={(copyFormat) => edit({ copyFormat })}
      />
      <p className="field-hint">
        {trend
          ? "Step and Stop are ignored while fitting a trend."
          : "Cells beyond the stop value stay unchanged."}
        {" Merged, filtered, table, rule and note ranges are protected."}
      </p>
    </FormDialog>
  );
}

export function openFillSeries(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <FillSeriesDialog
      range={workbook.selection}
      date1904={workbook.model.date1904 === true}
      onApply={(request) =>
        workbook.submitEdit((model, { sheetIndex, selection }) =>
          seriesWorksheet(model, sheetIndex, selection, request),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
