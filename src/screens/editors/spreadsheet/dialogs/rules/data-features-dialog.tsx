// The filter, the entry checks and the conditional formats of a worksheet. Each form adds
// one entry; below it stands what there is already.

import {
  setWorksheetDataFeature,
  type DataFeature,
} from "../../../../../workbook/edits/worksheets/data-feature";
import type { WorksheetModel } from "../../../../../workbook/model/workbook-model";
import type { OpenWorkbook } from "../../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../../use-workbook";
import type { SheetValues } from "../../values/sheet-values";
import { ConditionalFormatDialog } from "./conditional-format-dialog";
import { FilterDialog } from "./filter-dialog";
import { ValidationDialog } from "./validation-dialog";

export type DataFeatureMode = "filter" | "validation" | "conditional";

/**
 * Replaces the whole filter or list of rules, or removes the filter with null. The new one
 * is made from the latest, so that quick changes behind each other all hold. A refusal is
 * reported, too.
 */
type ChangeDataFeature = <Feature extends DataFeature>(
  feature: Feature,
  change: (latest: WorksheetModel[Feature]) => WorksheetModel[Feature] | null,
) => Promise<void>;

export type DataFeatureDialogProps = {
  /** The latest worksheet and what its cells show. */
  values: SheetValues;
  /** The selection. */
  range: string;
  onApply: ChangeDataFeature;
  onClose: () => void;
};

const dialogs = {
  filter: FilterDialog,
  validation: ValidationDialog,
  conditional: ConditionalFormatDialog,
};

export function DataFeaturesDialog({
  mode,
  ...props
}: DataFeatureDialogProps & { mode: DataFeatureMode }) {
  const Dialog = dialogs[mode];
  return <Dialog {...props} />;
}

export function openDataFeatures(workbook: OpenWorkbook, mode: DataFeatureMode) {
  workbook.showDialog(() => <DataFeatures mode={mode} range={workbook.selection} />);
}

function DataFeatures({ mode, range }: { mode: DataFeatureMode; range: string }) {
  const workbook = useOpenWorkbook();
  const values = useWorkbook(({ values }) => values);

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
      values={values}
      range={range}
      onApply={change}
      onClose={() => workbook.showDialog(null)}
    />
  );
}
