// How a worksheet is printed.

import { useState } from "react";
import { setWorksheetPrintSetup } from "../../../../workbook/edits/worksheets/print-settings";
import type { PrintScaling, WorksheetPrintSetup } from "../../../../workbook/model/print-setup";
import type { WorksheetModel } from "../../../../workbook/model/workbook-model";
import { longestHeader, worksheetPrintSetup } from "../../../../workbook/print/print-setup";
import { FormDialog } from "../../dialogs/form-dialog";
import {
  CheckField,
  ChoiceField,
  NumberField,
  TextField,
  type Choices,
} from "../../dialogs/form-fields";
import { HeaderFields, MarginFields, PaperField } from "../../dialogs/page-fields";
import { useUnfinished } from "../../dialogs/use-unfinished";
import type { OpenWorkbook } from "../open-workbook";

type WorksheetPageSetupDialogProps = {
  sheet: WorksheetModel;
  /** The selection. */
  range: string;
  /** Told the setup with the header and footer that are being written, or null. */
  onWrite: (setup: WorksheetPrintSetup | null) => void;
  onApply: (setup: WorksheetPrintSetup) => Promise<void>;
  onClose: () => void;
};

const pageOrders: Choices<WorksheetPrintSetup["pageOrder"]> = [
  ["downThenOver", "Down, then over"],
  ["overThenDown", "Over, then down"],
];

const scalingModes: Choices<PrintScaling["mode"]> = [
  ["fit", "Fit to pages"],
  ["percent", "Percentage"],
];

const switches = [
  ["gridlines", "Print gridlines"],
  ["horizontalCentered", "Center horizontally"],
  ["pageNumbers", "Print page numbers"],
  ["verticalCentered", "Center vertically"],
  ["headings", "Print row and column headings"],
] as const;

export function WorksheetPageSetupDialog(props: WorksheetPageSetupDialogProps) {
  const { sheet, range, onWrite, onApply, onClose } = props;
  const [before] = useState(() => worksheetPrintSetup(sheet.printSetup));
  const [setup, setSetup] = useState(before);
  const [rowBreaks, setRowBreaks] = useState(setup.rowBreaks.join(", "));
  const [columnBreaks, setColumnBreaks] = useState(setup.columnBreaks.join(", "));
  const edit = (changes: Partial<WorksheetPrintSetup>) => setSetup({ ...setup, ...changes });
  const isWritten = setup.header !== before.header || setup.footer !== before.footer;
  useUnfinished(isWritten ? setup : null, onWrite);
  const isIgnoringBreaks =
    setup.scaling.mode === "fit" && (rowBreaks.trim() || columnBreaks.trim()) !== "";

  function apply() {
    const rows = piecesOf(rowBreaks).map(Number);
    const columns = piecesOf(columnBreaks.toUpperCase());
    return onApply(worksheetPrintSetup({ ...setup, rowBreaks: rows, columnBreaks: columns }));
  }

  return (
    <FormDialog
      title="Worksheet page setup"
      action="Save page setup"
      wide
      onApply={apply}
      onClose={onClose}
      isUnsaved={isWritten}
    >
      <div className="page-setup">
        <div className="field-column">
          <div className="field-grid">
            <PaperField
              label="Worksheet paper"
              value={setup.paper}
              onChange={(paper) => edit({ paper })}
            />
            <CheckField
              caption="Landscape"
              value={setup.landscape}
              onChange={(landscape) => edit({ landscape })}
            />
            <MarginFields
              unit="in"
              label={(side) => `${side} print margin`}
              required={false}
              value={setup}
              onChange={edit}
            />
          </div>
          <ScalingFields value={setup.scaling} onChange={(scaling) => edit({ scaling })} />
          <HeaderFields
            label="Worksheet print header"
            maxLength={longestHeader}
            value={setup}
            onChange={edit}
          />
        </div>
        <div className="field-column">
          <div className="print-area">
            <TextField
              caption="Print area"
              isCode
              isUpperCase
              placeholder="Entire used worksheet"
              value={setup.area}
              onChange={(area) => edit({ area })}
            />
            <div>
              <button type="button" onClick={() => edit({ area: range })}>
                Use selected range
              </button>
              <button type="button" onClick={() => edit({ area: "" })}>
                Clear print area
              </button>
            </div>
          </div>
          <div className="field-grid">
            <TextField
              caption="Rows to repeat at top"
              isCode
              placeholder="1:2"
              value={setup.repeatRows}
              onChange={(repeatRows) => edit({ repeatRows })}
            />
            <TextField
              caption="Columns to repeat at left"
              isCode
              isUpperCase
              placeholder="A:B"
              value={setup.repeatColumns}
              onChange={(repeatColumns) => edit({ repeatColumns })}
            />
            <TextField
              caption="Start new pages before rows"
              label="Manual row page breaks"
              isCode
              placeholder="20, 40"
              value={rowBreaks}
              onChange={setRowBreaks}
            />
            <TextField
              caption="Start new pages before columns"
              label="Manual column page breaks"
              isCode
              placeholder="F, L"
              value={columnBreaks}
              onChange={setColumnBreaks}
            />
          </div>
          {isIgnoringBreaks && (
            <p className="field-hint" role="status">
              Fit to pages ignores manual page breaks. Choose Percentage to use them.
            </p>
          )}
          <ChoiceField
            caption="Page order"
            label="Worksheet page order"
            choices={pageOrders}
            value={setup.pageOrder}
            onChange={(pageOrder) => edit({ pageOrder })}
          />
          <div className="print-switches">
            {switches.map(([name, caption]) => (
              <CheckField
                key={name}
                caption={caption}
                value={setup[name]}
                onChange={(isOn) => edit({ [name]: isOn })}
              />
            ))}
          </div>
        </div>
      </div>
    </FormDialog>
  );
}

function piecesOf(text: string): string[] {
  return text.split(/[\s,;]+/).filter(Boolean);
}

type ScalingFieldsProps = { value: PrintScaling; onChange: (scaling: PrintScaling) => void };

/** The numbers of the other mode are kept. */
function ScalingFields({ value: scaling, onChange }: ScalingFieldsProps) {
  const pages = [
    ["wide", "Pages wide"],
    ["tall", "Pages tall"],
  ] as const;
  return (
    <>
      <div className="field-grid choice-with-values">
        <ChoiceField
          caption="Scaling"
          label="Print scaling mode"
          choices={scalingModes}
          value={scaling.mode}
          onChange={(mode) => onChange({ ...scaling, mode })}
        />
        {scaling.mode === "percent" ? (
          <NumberField
            caption="Percent of normal size"
            label="Print scale percent"
            min={10}
            max={400}
            step={1}
            value={scaling.percent}
            onChange={(percent) => onChange({ ...scaling, percent })}
          />
        ) : (
          pages.map(([name, caption]) => (
            <NumberField
              key={name}
              caption={caption}
              min={0}
              max={100}
              step={1}
              value={scaling[name]}
              onChange={(count) => onChange({ ...scaling, [name]: count })}
            />
          ))
        )}
      </div>
      {scaling.mode === "fit" && (
        <p className="field-hint">
          Use 0 for no limit. Fit to pages reduces the worksheet without enlarging it.
        </p>
      )}
    </>
  );
}

export function openPageSetup(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <WorksheetPageSetupDialog
      sheet={workbook.sheet}
      range={workbook.selection}
      onWrite={(setup) =>
        workbook.draftEdit(
          // The other fields may hold half an address.
          setup &&
            ((model, { sheetIndex }) => {
              const { printSetup } = model.sheets[sheetIndex]!;
              const { header, footer } = setup;
              return setWorksheetPrintSetup(model, sheetIndex, { ...printSetup, header, footer });
            }),
        )
      }
      onApply={(setup) =>
        workbook.submitEdit((model, { sheetIndex }) =>
          setWorksheetPrintSetup(model, sheetIndex, setup),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
