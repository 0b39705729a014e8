// Fills the selection: by copying its first cells, as a series, or by continuing a pattern.

import { fillWorksheet, type FillDirection } from "../../../../workbook/fill/fill-worksheet";
import { RibbonGroup } from "../../ribbon/ribbon";
import { RibbonButton } from "../../ribbon/ribbon-button";
import { RibbonList } from "../../ribbon/ribbon-fields";
import { openAutoFill } from "../dialogs/fill/autofill-dialog";
import { openFillSeries } from "../dialogs/fill/fill-series-dialog";
import { openFlashFill } from "../dialogs/fill/flash-fill-dialog";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

const directions = [
  { value: "", text: "Choose direction…" },
  { value: "down", text: "Down" },
  { value: "up", text: "Up" },
  { value: "right", text: "Right" },
  { value: "left", text: "Left" },
];

export function FillCommands() {
  const workbook = useOpenWorkbook();
  const disabled = useWorkbook(({ isEditable }) => !isEditable);

  function fill(direction: string) {
    if (!direction) return;
    workbook.focusGrid();
    void workbook.queueEdit((model, { sheetIndex, selection }) =>
      fillWorksheet(model, sheetIndex, selection, direction as FillDirection),
    );
  }

  return (
    <RibbonGroup caption="Fill selection" layout="lines">
      <RibbonList
        label="Fill selection"
        wide
        options={directions}
        value=""
        disabled={disabled}
        onChoose={fill}
      />
      <RibbonButton label="Series…" disabled={disabled} onClick={() => openFillSeries(workbook)} />
      <RibbonButton label="AutoFill…" disabled={disabled} onClick={() => openAutoFill(workbook)} />
    </RibbonGroup>
  );
}

export function FlashFillButton() {
  const workbook = useOpenWorkbook();
  const disabled = useWorkbook(({ isEditable }) => !isEditable);
  return (
    <RibbonButton label="Flash Fill…" disabled={disabled} onClick={() => openFlashFill(workbook)} />
  );
}
