// Continues cells into a range around them, in one of many ways.

import { useState } from "react";
import { autoFillTypes, type AutoFillType } from "../../../../../workbook/fill/autofill-types";
import { autoFillWorksheet } from "../../../../../workbook/fill/autofill-worksheet";
import { FormDialog } from "../../../dialogs/form-dialog";
import { ChoiceField, TextField, type Choices } from "../../../dialogs/form-fields";
import type { OpenWorkbook } from "../../open-workbook";
import { rangeText } from "./range-text";

/**
 * Both ranges have been through `rangeText` by the time they are here, so " a1:a20 " arrives as
 * "A1:A20".
 */
type AutoFillRequest = {
  source: string;
  destination: string; // with the starting cells
  type: CellFillType;
};

/** Flash Fill has a dialog of its own. */
type CellFillType = Exclude<AutoFillType, "flash">;

type AutoFillDialogProps = {
  /** The selection. */
  range: string;
  onApply: (request: AutoFillRequest) => Promise<void>;
  onClose: () => void;
};

/**
 * The cast is needed because `filter` doesn't narrow the type of the keys and `map` yields arrays
 * rather than pairs. The compiler therefore can't check this list: its condition has to stay in
 * step with the `Exclude` in `CellFillType`.
 */
const types = autoFillTypes
  .filter(({ key }) => key !== "flash")
  .map(({ key, label }) => [key, label]) as unknown as Choices<CellFillType>;

/**
 * Keeps both ranges as typed and converts them only on sending, so the text doesn't change under
 * the cursor. If either is blank or only spaces, the dialog counts as incomplete.
 */
export function AutoFillDialog({ range, onApply, onClose }: AutoFillDialogProps) {
  const [source, setSource] = useState(range);
  // Starts equal to the starting cells, which it has to include anyway. The keyboard begins in
  // this field, since extending it is the usual next step: A1:A2 becomes A1:A20, for example.
  const [destination, setDestination] = useState(range);
  const [type, setType] = useState<CellFillType>("default");
  return (
    <FormDialog
      title="AutoFill"
      action="Fill cells"
      incomplete={!source.trim() || !destination.trim()}
      staysWhileBusy
      onApply={() =>
        onApply({ source: rangeText(source), destination: rangeText(destination), type })
      }
      onClose={onClose}
    >
      <p>
        Start with a value, a formula, or several cells showing a pattern. Extend the destination
        down, up, left or right. The destination must include the starting cells.
      </p>
      <div className="field-grid">
        <TextField
          caption="Starting cells"
          label="AutoFill starting cells"
          isCode
          maxLength={30}
          placeholder="A1:A2"
          value={source}
          onChange={setSource}
        />
        <TextField
          caption="Destination"
          label="AutoFill destination"
          isCode
          autoFocus
          maxLength={30}
          placeholder="A1:A20"
          value={destination}
          onChange={setDestination}
        />
      </div>
      <ChoiceField
        caption="Fill type"
        label="AutoFill type"
        choices={types}
        value={type}
        onChange={setType}
      />
    </FormDialog>
  );
}

/**
 * The edit takes its model and worksheet index from `submitEdit` when it runs, not from the time
 * of opening. The promise is returned to the dialog, which can so wait for the result and keep the
 * entries when the edit is refused.
 */
export function openAutoFill(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <AutoFillDialog
      range={workbook.selection}
      onApply={({ source, destination, type }) =>
        workbook.submitEdit((model, { sheetIndex }) =>
          autoFillWorksheet(model, sheetIndex, source, destination, { type }),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
