import { useFindKeys } from "../../find-keys";
import { EditorRibbon } from "../../ribbon/editor-ribbon";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { spreadsheetControls } from "./controls";
import { showFindDialog } from "./find-dialog";
import "./spreadsheet-ribbon.css";

/** These tabs have nothing but tiles. */
const tileTabs = new Set(["File", "Insert", "Page Layout"]);

export function SpreadsheetRibbon() {
  const workbook = useOpenWorkbook();
  const tab = useWorkbook(({ view }) => view.ribbonTab);
  useFindKeys(
    () => Boolean(workbook.grid?.isShown()),
    () => showFindDialog(workbook),
  );
  return (
    <EditorRibbon
      label="Spreadsheet tools"
      file={workbook}
      tabs={spreadsheetControls}
      shown={tab}
      onChoose={(ribbonTab) => workbook.setView({ ribbonTab })}
      className={tileTabs.has(tab) ? "sheet-tool-ribbon" : undefined}
    />
  );
}
