// Sets the height of the selected rows or the width of the selected columns.

import { useState } from "react";
import { dataRange, getColName } from "../../../../formula/cell-address";
import {
  resizeCells,
  type ResizeRequest,
} from "../../../../workbook/edits/rows-and-columns/resize-cells";
import type { WorksheetModel } from "../../../../workbook/model/workbook-model";
import { usualColumnWidth, usualRowHeight } from "../../../../workbook/model/worksheet-dimensions";
import { FormDialog } from "../../dialogs/form-dialog";
import { CheckField, NumberField } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";

type CellSizeDialogProps = {
  axis: ResizeRequest["axis"];
  sheet: WorksheetModel;
  /** The selection, from its top left to its bottom right. */
  range: string;
  onApply: (request: ResizeRequest) => Promise<void>;
  onClose: () => void;
};

const texts = {
  row: {
    title: "Row Height",
    lines: "Rows",
    size: { caption: "Height (points)", label: "Row height in points", min: 6, max: 409.5 },
    automatic: "Use default row height",
  },
  column: {
    title: "Column Width",
    lines: "Columns",
    size: { caption: "Width (characters)", label: "Column width in characters", min: 4, max: 100 },
    automatic: "Use default column width",
  },
};

export function CellSizeDialog({ axis, sheet, range, onApply, onClose }: CellSizeDialogProps) {
  const { first, last, size } = selectedLines(axis, sheet, range);
  const [value, setValue] = useState(size);
  const [automatic, setAutomatic] = useState(false);
  const text = texts[axis];
  return (
    <FormDialog
      title={text.title}
      action="Apply size"
      onApply={() => onApply({ axis, value, automatic })}
      onClose={onClose}
    >
      <p>{`${text.lines} ${first === last ? first : `${first}–${last}`}`}</p>
      <NumberField
        {...text.size}
        step={0.5}
        disabled={automatic}
        value={value}
        onChange={setValue}
      />
      <CheckField caption={text.automatic} value={automatic} onChange={setAutomatic} />
    </FormDialog>
  );
}

/** The names of the first and the last one, and the size of the first. */
function selectedLines(axis: ResizeRequest["axis"], sheet: WorksheetModel, range: string) {
  const { start, end } = dataRange(range);
  if (axis === "row") {
    const first = `${start.row + 1}`;
    const size = sheet.rowHeights?.[first] ?? sheet.defaultRowHeight ?? usualRowHeight;
    return { first, last: `${end.row + 1}`, size };
  }
  const first = getColName(start.col);
  const size = sheet.columnWidths?.[first] ?? sheet.defaultColumnWidth ?? usualColumnWidth;
  return { first, last: getColName(end.col), size };
}

export function openCellSize(workbook: OpenWorkbook, axis: ResizeRequest["axis"]) {
  workbook.showDialog(() => (
    <CellSizeDialog
      axis={axis}
      sheet={workbook.sheet}
      range={workbook.selection}
      onApply={(request) =>
        workbook.submitEdit((model, { sheetIndex, selection }) =>
          resizeCells(model, sheetIndex, selection, request),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
