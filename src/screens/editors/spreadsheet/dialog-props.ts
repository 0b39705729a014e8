// What the ribbon gives to each control and dialog of the spreadsheet editor. They only
// collect and check what the user wants; their callbacks apply it. A callback that gives a
// promise fails with the sentence for the user, and the dialog stays open with it.

import type { WorkbookEngine } from "../../../formula/types";
import type { DataFeature } from "../../../workbook/edits/data-feature";
import type { NameRequest } from "../../../workbook/edits/defined-names";
import type { ResizeRequest } from "../../../workbook/edits/resize-cells";
import type { AutoFillType } from "../../../workbook/fill/autofill-types";
import type { FillDirection } from "../../../workbook/fill/fill-worksheet";
import type { FlashFillResult } from "../../../workbook/fill/flash-fill-worksheet";
import type { SeriesOptions } from "../../../workbook/fill/series-worksheet";
import type { NumberFormatFields } from "../../../workbook/formats/number-format";
import type { WorksheetPrintSetup } from "../../../workbook/model/print-setup";
import type {
  CellFormat,
  CellNote,
  CellType,
  CellValue,
  WorkbookModel,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";

type Closes = { onClose: () => void };

/** The selection's text, as in the range box. */
type OfRange = { range: string };

type MayBeOff = { disabled: boolean };

// --- Notes ------------------------------------------------------------------------

export type CellNoteDialogProps = Closes & {
  note: CellNote | undefined;
  address: string;
  /** As typed. Closes the dialog when the note is stored. */
  onApply: (note: CellNote) => void;
};

// --- Fill -------------------------------------------------------------------------

export type SeriesRequest = Omit<SeriesOptions, "onCell">;

export type AutoFillRequest = {
  source: string;
  destination: string;
  type: Exclude<AutoFillType, "flash">;
};

export type FlashFillRequest = {
  ref: string;
  sourceRef: string; // empty for all columns to the left
  header: boolean;
};

/** It can be applied while the workbook is the very one it was made from. */
export type FlashFillPreview = FlashFillResult & { base: WorkbookModel; sheetIndex: number };

export type SeriesButtonProps = MayBeOff &
  OfRange & { date1904: boolean; onApply: (request: SeriesRequest) => Promise<void> };

export type AutoFillButtonProps = MayBeOff &
  OfRange & { onApply: (request: AutoFillRequest) => Promise<void> };

export type FlashFillButtonProps = MayBeOff &
  OfRange & {
    onPreview: (request: FlashFillRequest) => Promise<FlashFillPreview>;
    onApply: (preview: FlashFillPreview) => Promise<void>;
  };

export type FillCommandsProps = MayBeOff &
  OfRange & {
    date1904: boolean;
    onFill: (direction: FillDirection) => void;
    onSeries: SeriesButtonProps["onApply"];
    onAutoFill: AutoFillButtonProps["onApply"];
  };

export type FillSeriesDialogProps = Closes & Omit<SeriesButtonProps, "disabled">;
export type AutoFillDialogProps = Closes & Omit<AutoFillButtonProps, "disabled">;
export type FlashFillDialogProps = Closes & Omit<FlashFillButtonProps, "disabled">;

// --- Cell size and number format ----------------------------------------------------

export type CellSizeControlProps = MayBeOff &
  OfRange & { sheet: WorksheetModel; onApply: (request: ResizeRequest) => Promise<void> };

export type CellSizeDialogProps = Closes &
  Omit<CellSizeControlProps, "disabled"> & { axis: ResizeRequest["axis"] };

export type NumberFormatControlProps = MayBeOff & {
  format: CellFormat; // of the active cell
  value: CellValue; // of a formula, the result
  type: CellType | undefined; // as stored; none for formulas
  date1904: boolean;
  onApply: (patch: NumberFormatFields) => Promise<void>;
};

export type FormatCellsDialogProps = Closes & Omit<NumberFormatControlProps, "disabled">;

// --- Functions, tables, charts, summaries -------------------------------------------

export type InsertFunctionDialogProps = Closes &
  OfRange & {
    /** Only `evaluate(formula, address)` is needed. Each call has a budget of its own. */
    engine: Pick<WorkbookEngine, "evaluate">;
    address: string;
    /** Closes the dialog when the formula is in the cell. */
    onInsert: (formula: string) => void;
  };

export type AnalysisMode = "table" | "chart" | "pivot";

export type CreateAnalysisDialogProps = Closes &
  OfRange & {
    mode: AnalysisMode;
    model: WorkbookModel;
    index: number; // of the active worksheet
    onApply: (model: WorkbookModel) => Promise<void>;
  };

// --- Filters, validation, conditional formats -----------------------------------------

export type DataFeatureMode = "filter" | "validation" | "conditional";

export type DataFeaturesDialogProps = Closes &
  OfRange & {
    mode: DataFeatureMode;
    sheet: WorksheetModel; // always the latest, so that two quick removals both hold
    /** Takes the whole new list, or null for no filter. `close` is true when left out. */
    onApply: <Feature extends DataFeature>(
      key: Feature,
      value: WorksheetModel[Feature] | null,
      close?: boolean,
    ) => void;
  };

// --- Page setup and names ---------------------------------------------------------------

export type WorksheetPageSetupDialogProps = Closes &
  OfRange & {
    sheet: WorksheetModel;
    /** Closes the dialog when the setup is stored. */
    onApply: (setup: WorksheetPrintSetup) => void;
  };

/** `originalName` is there while an existing name is edited. */
export type NameEntry = NameRequest & { originalName?: string };

export type NameManagerDialogProps = Closes &
  OfRange & {
    model: WorkbookModel; // the latest
    sheetName: string;
    activeCell: string;
    onApply: (entry: NameEntry) => Promise<void>;
    onRemove: (name: string, scope: string) => Promise<void>;
  };
