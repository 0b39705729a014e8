// Opens the dialogs of a workbook and makes their edits. A refusal returns to the dialog,
// which stays open; it is reported, too, unless it is only about what was entered there.

import { flushSync } from "react-dom";
import { setWorksheetDataFeature } from "../../../../workbook/edits/worksheets/data-feature";
import {
  defineWorkbookName,
  deleteWorkbookName,
} from "../../../../workbook/edits/names/defined-names";
import { enterCellText } from "../../../../workbook/edits/cells/cell-input";
import { setWorksheetPrintSetup } from "../../../../workbook/edits/worksheets/print-settings";
import { formatRange } from "../../../../workbook/edits/cells/format-range";
import { renameWorkbookName } from "../../../../workbook/edits/names/rename-name";
import {
  resizeCells,
  type ResizeRequest,
} from "../../../../workbook/edits/rows-and-columns/resize-cells";
import { setCellNote } from "../../../../workbook/edits/cells/set-cell-note";
import { autoFillWorksheet } from "../../../../workbook/fill/autofill-worksheet";
import { flashFillWorksheet } from "../../../../workbook/fill/flash-fill-worksheet";
import { seriesWorksheet } from "../../../../workbook/fill/series-worksheet";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { AutoFillDialog } from "./autofill-dialog";
import { CellNoteDialog } from "./cell-note-dialog";
import { CellSizeDialog } from "./cell-size-dialog";
import { CreateAnalysisDialog, type AnalysisMode } from "./create-analysis-dialog";
import {
  DataFeaturesDialog,
  type ChangeDataFeature,
  type DataFeatureMode,
} from "./data-features-dialog";
import { FillSeriesDialog } from "./fill-series-dialog";
import "./dialogs.css";
import { FlashFillDialog, type FlashFillRequest } from "./flash-fill-dialog";
import { FormatCellsDialog } from "./format-cells-dialog";
import { InsertFunctionDialog } from "./insert-function-dialog";
import { NameManagerDialog, type NameEntry } from "./name-manager-dialog";
import { NotesList } from "./notes-list";
import { WorksheetPageSetupDialog } from "./worksheet-page-setup-dialog";

const closing = (workbook: OpenWorkbook) => () => workbook.showDialog(null);

// --- Notes ------------------------------------------------------------------------

export function showCellNoteDialog(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <CellNoteDialog
      address={workbook.activeCell}
      note={workbook.sheet.cells[workbook.activeCell]?.note}
      onApply={(note) =>
        workbook.submitEdit((model, { sheetIndex, activeCell }) =>
          setCellNote(model, sheetIndex, activeCell, note),
        )
      }
      onClose={closing(workbook)}
    />
  ));
}

export function showNotesList(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <NotesList
      sheet={workbook.sheet}
      onOpen={(address) => {
        // Closed first, the list gives the keyboard back to where it was.
        flushSync(() => workbook.showDialog(null));
        workbook.selectCell(address);
        workbook.scrollCellIntoView(address);
        showCellNoteDialog(workbook);
      }}
      onClose={closing(workbook)}
    />
  ));
}

// --- Fill -------------------------------------------------------------------------

export function showFillSeriesDialog(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <FillSeriesDialog
      range={workbook.selection}
      date1904={workbook.model.date1904 === true}
      onApply={(request) =>
        workbook.submitEdit((model, { sheetIndex, selection }) =>
          seriesWorksheet(model, sheetIndex, selection, request),
        )
      }
      onClose={closing(workbook)}
    />
  ));
}

export function showAutoFillDialog(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <AutoFillDialog
      range={workbook.selection}
      onApply={({ source, destination, type }) =>
        workbook.submitEdit((model, { sheetIndex }) =>
          autoFillWorksheet(model, sheetIndex, source, destination, { type }),
        )
      }
      onClose={closing(workbook)}
    />
  ));
}

export function showFlashFillDialog(workbook: OpenWorkbook) {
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
      onClose={closing(workbook)}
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

// --- Cell size and number format ----------------------------------------------------

export function showCellSizeDialog(workbook: OpenWorkbook, axis: ResizeRequest["axis"]) {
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
      onClose={closing(workbook)}
    />
  ));
}

export function showFormatCellsDialog(workbook: OpenWorkbook) {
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
        onClose={closing(workbook)}
      />
    );
  });
}

// --- Functions, tables, charts, summaries -------------------------------------------

export function showInsertFunctionDialog(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <InsertFunctionDialog
      address={workbook.activeCell}
      engine={{ evaluate: workbook.values.preview }}
      onInsert={(formula) =>
        workbook.submitEdit((model, { sheetIndex, activeCell }) =>
          enterCellText(model, sheetIndex, activeCell, formula),
        )
      }
      onClose={closing(workbook)}
    />
  ));
}

export function showCreateAnalysisDialog(workbook: OpenWorkbook, mode: AnalysisMode) {
  async function apply(create: (model: WorkbookModel) => WorkbookModel) {
    await workbook.applyEdit(create, ({ sheets }) =>
      mode === "pivot" ? { sheetIndex: sheets.length - 1, activeCell: "A1", selection: "A1" } : {},
    );
    workbook.setView({ analysisPanel: true });
  }
  workbook.showDialog(() => (
    <CreateAnalysisDialog
      mode={mode}
      model={workbook.model}
      sheetIndex={workbook.sheetIndex}
      range={workbook.selection}
      onApply={apply}
      onClose={closing(workbook)}
    />
  ));
}

// --- Filters, validation, conditional formats -----------------------------------------

export function showDataFeaturesDialog(workbook: OpenWorkbook, mode: DataFeatureMode) {
  workbook.showDialog(() => <DataFeatures mode={mode} range={workbook.selection} />);
}

function DataFeatures({ mode, range }: { mode: DataFeatureMode; range: string }) {
  const workbook = useOpenWorkbook();
  const sheet = useWorkbook(({ sheet }) => sheet);

  const change: ChangeDataFeature = async (feature, change) => {
    const isFilter = feature === "autoFilter";
    await workbook.submitEdit(
      (model, { sheetIndex }) =>
        setWorksheetDataFeature(
          model,
          sheetIndex,
          feature,
          change(model.sheets[sheetIndex]![feature]),
        ),
      isFilter ? { activeCell: "A1", selection: "A1" } : {},
    );
    if (isFilter) workbook.scrollCellIntoView("A1");
  };

  return (
    <DataFeaturesDialog
      mode={mode}
      sheet={sheet}
      range={range}
      onApply={change}
      onClose={closing(workbook)}
    />
  );
}

// --- Page setup and names ---------------------------------------------------------------

export function showPageSetupDialog(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <WorksheetPageSetupDialog
      sheet={workbook.sheet}
      range={workbook.selection}
      onApply={(setup) =>
        workbook.submitEdit((model, { sheetIndex }) =>
          setWorksheetPrintSetup(model, sheetIndex, setup),
        )
      }
      onClose={closing(workbook)}
    />
  ));
}

export function showNameManagerDialog(workbook: OpenWorkbook) {
  workbook.showDialog(() => <NameManager />);
}

function NameManager() {
  const workbook = useOpenWorkbook();
  const model = useWorkbook(({ model }) => model);
  return (
    <NameManagerDialog
      model={model}
      sheetName={workbook.sheet.name}
      range={workbook.selection}
      activeCell={workbook.activeCell}
      onApply={(entry) => workbook.applyEdit((model) => defineName(model, entry))}
      onRemove={(name, scope) =>
        workbook.applyEdit((model) => deleteWorkbookName(model, name, scope))
      }
      onClose={closing(workbook)}
    />
  );
}

function defineName(model: WorkbookModel, { originalName, ...request }: NameEntry): WorkbookModel {
  const { name, scope } = request;
  const isRenamed = originalName !== undefined && originalName !== name;
  return defineWorkbookName(
    isRenamed ? renameWorkbookName(model, { name: originalName, scope, newName: name }) : model,
    request,
  );
}
