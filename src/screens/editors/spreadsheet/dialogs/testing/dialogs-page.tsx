// The spreadsheet editor with a button for each of its dialogs.

import { Ribbon, RibbonGroup } from "../../../ribbon/ribbon";
import { RibbonButton } from "../../../ribbon/ribbon-button";
import type { OpenWorkbook } from "../../open-workbook";
import { spreadsheetParts } from "../../spreadsheet-parts";
import { useOpenWorkbook } from "../../use-workbook";
import { CellSizeControl } from "../cell-size-control";
import { FillCommands, FlashFillButton } from "../fill-commands";
import { NumberFormatControl } from "../number-format-control";
import {
  showCellNoteDialog,
  showCreateAnalysisDialog,
  showDataFeaturesDialog,
  showInsertFunctionDialog,
  showNameManagerDialog,
  showNotesList,
  showPageSetupDialog,
} from "../show-dialogs";

const dialogs: Record<string, (workbook: OpenWorkbook) => void> = {
  Note: showCellNoteDialog,
  "All notes": showNotesList,
  Table: (workbook) => showCreateAnalysisDialog(workbook, "table"),
  Chart: (workbook) => showCreateAnalysisDialog(workbook, "chart"),
  Summary: (workbook) => showCreateAnalysisDialog(workbook, "pivot"),
  Filter: (workbook) => showDataFeaturesDialog(workbook, "filter"),
  Validation: (workbook) => showDataFeaturesDialog(workbook, "validation"),
  Conditional: (workbook) => showDataFeaturesDialog(workbook, "conditional"),
  "Page setup": showPageSetupDialog,
  Function: showInsertFunctionDialog,
  Names: showNameManagerDialog,
};

spreadsheetParts.Ribbon = function AllDialogs() {
  const workbook = useOpenWorkbook();
  return (
    <Ribbon>
      <NumberFormatControl />
      <FillCommands />
      <CellSizeControl />
      <RibbonGroup caption="Dialogs" layout="lines">
        <FlashFillButton />
        {Object.entries(dialogs).map(([label, show]) => (
          <RibbonButton key={label} label={label} onClick={() => show(workbook)} />
        ))}
      </RibbonGroup>
    </Ribbon>
  );
};

await import("../../testing/editor-page");
