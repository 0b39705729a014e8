import { useFindKeys } from "../../find-keys";
import { EditorRibbon } from "../../ribbon/editor-ribbon";
import { openFindCell } from "../dialogs/find-dialog";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { ribbonTabs } from "./controls";
import "./spreadsheet-ribbon.css";

/** These tabs have nothing but tiles. */
const tileTabs = new Set(["File", "Insert", "Page Layout"]);

export function SpreadsheetRibbon() {
  const workbook = useOpenWorkbook();
  const tab = useWorkbook(({ view }) => view.ribbonTab);
  useFindKeys(
    () => Boolean(workbook.grid?.isShown()),
    () => openFindCell(workbook),
  );
  return (
    <EditorRibbon
      label="Spreadsheet tools"
      file={workbook}
      tabs={ribbonTabs}
      shown={tab}
      onChoose={(ribbonTab) => workbook.setView({ ribbonTab })}
      className={tileTabs.has(tab) ? "sheet-tool-ribbon" : undefined}
    />
  );
}
