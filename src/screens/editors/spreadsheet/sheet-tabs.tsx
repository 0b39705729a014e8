// The worksheets of the workbook, and how many cells are selected. A click leaves the
// keyboard to the grid.

import { Plus } from "lucide-react";
import { useEffect, useRef } from "react";
import { numberLanguage } from "../../../core/model/user-language";
import { scrollSideways } from "../../look/scroll-sideways";
import { keepKeyboard } from "../keep-keyboard";
import { openNewWorksheet } from "./dialogs/worksheet-dialogs";
import { useOpenWorkbook, useWorkbook } from "./use-workbook";

export function SheetTabs() {
  const workbook = useOpenWorkbook();
  const sheets = useWorkbook(({ model }) => model.sheets);
  const shown = useWorkbook(({ sheetIndex }) => sheetIndex);
  const isEditable = useWorkbook((workbook) => workbook.isEditable);
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => showTab(list.current!, shown), [shown]);
  return (
    <nav className="sheet-tabs" aria-label="Workbook worksheets" onMouseDown={keepKeyboard}>
      <div ref={list} className="sheet-tab-list scrolling-row" onWheel={scrollSideways}>
        {sheets.map(({ name }, index) => (
          <button
            key={name}
            type="button"
            className={index === shown ? "selected" : undefined}
            aria-current={index === shown ? "true" : undefined}
            onClick={() => workbook.showSheet(index)}
          >
            {name}
          </button>
        ))}
      </div>
      <button
        type="button"
        aria-label="Add worksheet"
        title="Add worksheet"
        disabled={!isEditable}
        onClick={() => openNewWorksheet(workbook)}
      >
        <Plus size={16} aria-hidden="true" />
      </button>
      <SelectedCount />
    </nav>
  );
}

/** Undo, search and new worksheets lead to tabs that may be out of sight. */
function showTab(list: HTMLElement, index: number) {
  const { offsetLeft: start, offsetWidth: width } = list.children[index] as HTMLElement;
  list.scrollLeft = Math.min(start, Math.max(list.scrollLeft, start + width - list.clientWidth));
}

function SelectedCount() {
  const count = useWorkbook(({ selectedRange }) => selectedRange.count);
  return <span className="selected-count">{count.toLocaleString(numberLanguage)} selected</span>;
}
