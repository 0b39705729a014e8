// "Find cell" goes to an address, or to the first cell of the worksheet that shows a text.

import { flushSync } from "react-dom";
import { cellName } from "../../../../formula/cell-address";
import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

export function openFindCell(workbook: OpenWorkbook) {
  workbook.props.report(""); // an old message would hide a new one that is the same
  workbook.showDialog(<FindDialog />);
}

function FindDialog() {
  const workbook = useOpenWorkbook();
  const text = useWorkbook(({ view }) => view.findText);

  function find(): Refusal {
    const address = addressIn(text) ?? cellWithText(workbook, text);
    if (!address) {
      const refusal = "No matching cell found.";
      workbook.report(refusal);
      return refusal;
    }
    workbook.props.report("");
    workbook.selectCell(address);
    // Closed first, the dialog gives the keyboard back to where it was.
    flushSync(() => workbook.showDialog(null));
    workbook.scrollCellIntoView(address);
    workbook.focusGrid();
    return undefined;
  }

  return (
    <FormDialog
      title="Find cell"
      action="Find"
      cancel={false}
      incomplete={!text}
      onApply={find}
      onClose={() => workbook.showDialog(null)}
    >
      <TextField
        caption="Cell address or text"
        placeholder="A100 or text to find"
        isCode
        value={text}
        onChange={(findText) => workbook.setView({ findText })}
      />
    </FormDialog>
  );
}

function addressIn(text: string): string | undefined {
  try {
    const { start, count } = cellRange(text);
    return count === 1 ? cellName(start.row, start.col) : undefined;
  } catch {
    return undefined;
  }
}

/** Looks through the cells in the order in which they are stored. */
function cellWithText({ sheet, values }: OpenWorkbook, text: string): string | undefined {
  const wanted = searched(text);
  return Object.keys(sheet.cells).find((address) =>
    searched(values.text(address)).includes(wanted),
  );
}

/** Between thousands may be narrow blanks, which no keyboard has. */
function searched(text: string): string {
  return text.toLowerCase().replace(/\s/g, " ");
}
