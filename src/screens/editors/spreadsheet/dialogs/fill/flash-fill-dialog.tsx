// Shows how the examples in a column would go on, and fills them in when that is right.

import { useState } from "react";
import {
  flashFillWorksheet,
  type FlashFillResult,
} from "../../../../../workbook/fill/flash-fill-worksheet";
import type { WorkbookModel } from "../../../../../workbook/model/workbook-model";
import { DialogForm } from "../../../dialogs/dialog-form";
import { useDialogWork } from "../../../dialogs/dialog-work";
import { CheckField, TextField } from "../../../dialogs/form-fields";
import type { OpenWorkbook } from "../../open-workbook";
import { rangeText } from "./range-text";

type FlashFillRequest = {
  ref: string;
  sourceRef: string; // empty for the columns beside the output
  header: boolean;
};

/** It can be applied while the workbook is the very one it was made from. */
type FlashFillPreview = FlashFillResult & { base: WorkbookModel; sheetIndex: number };

type FlashFillDialogProps = {
  /** The selection. */
  range: string;
  onPreview: (request: FlashFillRequest) => Promise<FlashFillPreview>;
  onApply: (preview: FlashFillPreview) => Promise<void>;
  onClose: () => void;
};

const mostShown = 100;

function FlashFillDialog({ range, onPreview, onApply, onClose }: FlashFillDialogProps) {
  const work = useDialogWork();
  const [request, setRequest] = useState<FlashFillRequest>({
    ref: range,
    sourceRef: "",
    header: false,
  });
  const [preview, setPreview] = useState<FlashFillPreview>();
  const isOutputGiven = rangeText(request.ref) !== "";

  /** A preview is only for the fields as they were. */
  function edit(changes: Partial<FlashFillRequest>) {
    setRequest({ ...request, ...changes });
    setPreview(undefined);
    work.forgetRefusal();
  }

  const makePreview = () =>
    work.run(async () => {
      const { ref, sourceRef, header } = request;
      setPreview(await onPreview({ ref: rangeText(ref), sourceRef: rangeText(sourceRef), header }));
    });

  async function apply() {
    if (await work.run(() => onApply(preview!))) onClose();
  }

  return (
    <DialogForm
      title="Flash Fill"
      work={work}
      onSubmit={() => void (isOutputGiven && makePreview())}
      onClose={() => {
        if (!work.isBusy) onClose();
      }}
      actions={
        <>
          <button type="button" disabled={work.isBusy} onClick={onClose}>
            Cancel
          </button>
          <button type="submit" disabled={work.isBusy || !isOutputGiven}>
            Preview pattern
          </button>
          <button
            type="button"
            className="primary"
            disabled={work.isBusy || !preview?.changes.length}
            onClick={() => void apply()}
          >
            Apply Flash Fill
          </button>
        </>
      }
    >
      <p>
        Type one or more examples in an output column beside your source data. Preview how the same
        pattern fills the remaining blank cells. Existing examples stay unchanged.
      </p>
      <TextField
        caption="Output range"
        label="Flash Fill output range"
        isCode
        maxLength={30}
        placeholder="C2:C100"
        value={request.ref}
        onChange={(ref) => edit({ ref })}
      />
      <TextField
        caption="Source range (optional)"
        label="Flash Fill source range"
        isCode
        maxLength={30}
        placeholder="A2:B100; blank uses neighboring data"
        value={request.sourceRef}
        onChange={(sourceRef) => edit({ sourceRef })}
      />
      <CheckField
        caption="First selected row is a heading"
        value={request.header}
        onChange={(header) => edit({ header })}
      />
      {preview && <PreviewTable preview={preview} />}
    </DialogForm>
  );
}

function PreviewTable({ preview }: { preview: FlashFillPreview }) {
  const { changes, exampleCount, sources } = preview;
  const examples = `${exampleCount} example${exampleCount === 1 ? "" : "s"}`;
  return (
    <section className="flash-fill-preview" aria-label="Flash Fill preview">
      <p role="status">
        {`${examples} · ${changes.length} blank cells to fill · source ${sources.join(", ")}`}
      </p>
      <div className="preview-table" tabIndex={0} role="group" aria-label="New texts">
        <table>
          <thead>
            <tr>
              <th scope="col">Cell</th>
              <th scope="col">New text</th>
            </tr>
          </thead>
          <tbody>
            {changes.slice(0, mostShown).map(({ address, value }) => (
              <tr key={address}>
                <td>{address}</td>
                <td>{value}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {changes.length > mostShown && (
        <p className="field-hint">
          {`Showing the first 100 results. All ${changes.length} results use the same inferred pattern.`}
        </p>
      )}
    </section>
  );
}

export function openFlashFill(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <FlashFillDialog
      range={workbook.selection}
      onPreview={(request) => previewFlashFill(workbook, request)}
      onApply={({ base, sheetIndex, model: filled }) =>
        workbook.submitEdit((model, place) => {
          if (model !== base || place.sheetIndex !== sheetIndex)
            throw new Error("The worksheet changed after this preview. Preview Flash Fill again.");
          return filled;
        })
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}

async function previewFlashFill(workbook: OpenWorkbook, { ref, ...options }: FlashFillRequest) {
  const { model: base, sheetIndex } = workbook;
  try {
    return { ...flashFillWorksheet(base, sheetIndex, ref, options), base, sheetIndex };
  } catch (failure) {
    workbook.report(failure);
    throw failure;
  }
}
