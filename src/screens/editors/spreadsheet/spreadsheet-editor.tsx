// The screen of one open workbook. Everything in it is a part of its own that reads the
// open workbook; this frame only gives them their places.

import { memo, useEffect, useLayoutEffect, useState } from "react";
import type { SpreadsheetEditorProps } from "../editor-props";
import { OfficeFonts } from "../office-fonts";
import { forgetCutCells } from "./edits/cut-cells";
import { OpenWorkbook } from "./open-workbook";
import "./spreadsheet-editor.css";
import { spreadsheetParts } from "./spreadsheet-parts";
import { useWorkbook, WorkbookContext } from "./use-workbook";

export function SpreadsheetEditor(props: SpreadsheetEditorProps) {
  // The window keeps one editor for each file.
  const [workbook] = useState(() => new OpenWorkbook(props));
  const { registerFlush } = props;

  useLayoutEffect(() => {
    workbook.props = props;
  });

  useEffect(() => {
    registerFlush(workbook.flush);
    return () => registerFlush(null);
  }, [workbook, registerFlush]);

  useEffect(() => () => forgetCutCells(workbook), [workbook]);

  // A file that was just opened takes what is typed next.
  useEffect(() => workbook.focusGrid(), [workbook]);

  useEffect(() => {
    window.addEventListener("mouseup", workbook.releasePointer);
    return () => window.removeEventListener("mouseup", workbook.releasePointer);
  }, [workbook]);

  return <SpreadsheetScreen workbook={workbook} />;
}

/** Not drawn again for new properties: its parts know what they depend on. */
const SpreadsheetScreen = memo(function SpreadsheetScreen({
  workbook,
}: {
  workbook: OpenWorkbook;
}) {
  const { Ribbon, FormulaBar, AnalysisPanel, Grid, CalculationAlert, SheetTabs } = spreadsheetParts;
  return (
    <WorkbookContext value={workbook}>
      <OfficeFonts />
      <Ribbon />
      <FormulaBar />
      <AnalysisPanel />
      <Grid />
      <CalculationAlert />
      <SheetTabs />
      <OpenDialog />
    </WorkbookContext>
  );
});

function OpenDialog() {
  return useWorkbook(({ view }) => view.dialog);
}
