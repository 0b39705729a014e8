// Chooses the number format of cells, and shows what the active cell would look like.

import { useState } from "react";
import { formatRange } from "../../../../workbook/edits/cells/format-range";
import { formatCellValue } from "../../../../workbook/formats/format-cell-value";
import {
  numberFormatCode,
  numberFormatOptions,
  validateNumberFormat,
  type NumberFormatFields,
} from "../../../../workbook/formats/number-format";
import type {
  CellType,
  CellValue,
  NumberFormatCategory,
} from "../../../../workbook/model/workbook-model";
import { failureMessage } from "../../../failure-message";
import { FormDialog } from "../../dialogs/form-dialog";
import { ChoiceField, TextField, type Choices } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";

/** The active cell, as far as its number format matters. */
type FormattedCell = {
  format: NumberFormatFields;
  value: CellValue; // of a formula, the result
  type: CellType | undefined; // as stored; none for formulas
};

type FormatCellsDialogProps = {
  cell: FormattedCell;
  date1904: boolean;
  onApply: (patch: NumberFormatFields) => Promise<void>;
  onClose: () => void;
};

const categories: Choices<NumberFormatCategory> = numberFormatOptions.map(
  ({ key, label }) => [key, label] as const,
);

const sampleNumber = 1234.567; // for cells without a value

export function FormatCellsDialog({ cell, date1904, onApply, onClose }: FormatCellsDialogProps) {
  const [category, setCategory] = useState(cell.format.numberFormat ?? "general");
  const [customCode, setCustomCode] = useState(() => numberFormatCode(cell.format));
  const patch: NumberFormatFields =
    category === "custom"
      ? { numberFormat: category, formatCode: customCode }
      : { numberFormat: category };
  const problem = problemOf(patch);

  /** A custom code starts from the one of the category before. */
  function choose(category: NumberFormatCategory) {
    setCategory(category);
    if (category !== "custom") setCustomCode(numberFormatCode({ numberFormat: category }));
  }

  function sample(): string {
    if (cell.value === "") return formatCellValue(sampleNumber, patch, { date1904 });
    return formatCellValue(cell.value, patch, { date1904, ...(cell.type && { type: cell.type }) });
  }

  return (
    <FormDialog
      title="Format Cells"
      action="Apply format"
      incomplete={problem !== undefined}
      onApply={() => onApply(validateNumberFormat(patch))}
      onClose={onClose}
    >
      <div className="field-grid">
        <ChoiceField
          caption="Category"
          label="Format category"
          choices={categories}
          value={category}
          onChange={choose}
        />
        <TextField
          caption="Format code"
          label="Number format code"
          isCode
          maxLength={256}
          value={customCode}
          onChange={(code) => {
            setCategory("custom");
            setCustomCode(code);
          }}
        />
      </div>
      <div className="number-sample">
        <span aria-hidden="true">Sample</span>
        <output aria-label="Number format preview" className={problem && "field-error"}>
          {problem ?? sample()}
        </output>
      </div>
      <p className="field-hint">
        Formatting changes how a value appears. The stored value stays the same.
      </p>
    </FormDialog>
  );
}

function problemOf(format: NumberFormatFields): string | undefined {
  try {
    validateNumberFormat(format);
    return undefined;
  } catch (failure) {
    return failureMessage(failure);
  }
}

export function openFormatCells(workbook: OpenWorkbook) {
  workbook.showDialog(() => {
    const { activeCell, values, model } = workbook;
    const { format = {}, formula, type } = values.cell(activeCell) ?? {};
    return (
      <FormatCellsDialog
        cell={{ format, value: values.value(activeCell), type: formula ? undefined : type }}
        date1904={model.date1904 === true}
        onApply={(patch) =>
          workbook.submitEdit((model, { sheetIndex, selection }) =>
            formatRange(model, sheetIndex, selection, patch),
          )
        }
        onClose={() => workbook.showDialog(null)}
      />
    );
  });
}
