// Every control of the spreadsheet ribbon with its rules: when it is enabled and pressed,
// what it shows and what it does. A read-only workbook shows all of them; those without
// `enabled` work.

import {
  ArrowDownAZ,
  ArrowDownZA,
  BetweenHorizontalEnd,
  BetweenHorizontalStart,
  BetweenVerticalEnd,
  BetweenVerticalStart,
  Bold,
  ChartPie,
  Eraser,
  Funnel,
  FunnelX,
  Grid2x2Plus,
  Grid2x2X,
  Italic,
  ListChecks,
  NotebookText,
  Paintbrush,
  PencilLine,
  Redo2,
  RotateCcw,
  SeparatorHorizontal,
  SeparatorVertical,
  Sigma,
  SquareDashed,
  TableCellsMerge,
  TableCellsSplit,
  TableColumnsSplit,
  TableRowsSplit,
  Tag,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignStart,
  Underline,
  Undo2,
  type LucideIcon,
} from "lucide-react";
import type { Axis } from "../../../../formula/rewriting/moved-range";
import { mergeCells, unmergeCells } from "../../../../workbook/edits/cells/merged-cells";
import { setCellNote } from "../../../../workbook/edits/cells/set-cell-note";
import { sumBelow } from "../../../../workbook/edits/cells/sum-below";
import { setWorksheetDataFeature } from "../../../../workbook/edits/worksheets/data-feature";
import { freezeTopRow } from "../../../../workbook/edits/worksheets/freeze-top-row";
import { insertPageBreak } from "../../../../workbook/edits/worksheets/print-settings";
import type { RibbonTable } from "../../ribbon/editor-ribbon";
import { openAndSave, printControls } from "../../ribbon/file-controls";
import { macrosRibbonGroup } from "../../ribbon/macros-ribbon-group";
import type { RibbonControl } from "../../ribbon/ribbon-control";
import { openCellNote } from "../dialogs/cell-note-dialog";
import { openCreateAnalysis } from "../dialogs/create-analysis-dialog";
import { openExportWorkbook } from "../dialogs/export-dialog";
import { openFindCell } from "../dialogs/find-dialog";
import { openInsertFunction } from "../dialogs/insert-function-dialog";
import { openNameManager } from "../dialogs/name-manager-dialog";
import { openNotesList } from "../dialogs/notes-list";
import { openPrintWorksheet } from "../dialogs/print-dialog";
import { openDataFeatures } from "../dialogs/rules/data-features-dialog";
import {
  openDeleteWorksheet,
  openNewWorksheet,
  openRenameWorksheet,
} from "../dialogs/worksheet-dialogs";
import { openPageSetup } from "../dialogs/worksheet-page-setup-dialog";
import type { OpenWorkbook } from "../open-workbook";
import type { TabName } from "../workbook-view";
import { CellSizeControl } from "./cell-size-control";
import { FillCommands, FlashFillButton } from "./fill-commands";
import { macroEditor } from "./macro-editor";
import { NumberFormatControl } from "./number-format-control";
import { RangeBox } from "./range-box";
import {
  activeCell,
  activeFormat,
  changePrintSetup,
  deleteLines,
  editSelection,
  fontOptions,
  fontSize,
  fontSizeOptions,
  format,
  insertLines,
  isEditable,
  isPrintSetupEditable,
  isStructureEditable,
  sortSelection,
} from "./rules";

type Control = RibbonControl<OpenWorkbook>;

export const ribbonTabs: RibbonTable<OpenWorkbook, TabName> = {
  File: [
    {
      caption: "Workbook",
      controls: openAndSave("XLS"),
    },
    {
      caption: "Print",
      controls: printControls(openPrintWorksheet),
    },
    {
      caption: "Export",
      controls: [{ button: "Export workbook…", enabled: isEditable, does: openExportWorkbook }],
    },
  ],

  Home: [
    {
      layout: "icons",
      controls: [
        [
          {
            button: "Undo",
            icon: Undo2,
            enabled: ({ canUndo }) => canUndo,
            does: ({ undo }) => undo(),
          },
        ],
        [
          {
            button: "Redo",
            icon: Redo2,
            enabled: ({ canRedo }) => canRedo,
            does: ({ redo }) => redo(),
          },
        ],
      ],
    },
    {
      caption: "Font",
      layout: "icons",
      controls: [
        [
          {
            list: "Cell font",
            holds: "name",
            enabled: isEditable,
            value: (workbook) => activeFormat(workbook).font ?? "Arial",
            options: fontOptions,
            chosen: (workbook, font) => format(workbook, { font }),
          },
          {
            list: "Cell font size",
            holds: "number",
            enabled: isEditable,
            value: (workbook) => String(fontSize(workbook)),
            options: fontSizeOptions,
            chosen: (workbook, size) => format(workbook, { size: Number(size) }),
          },
        ],
        [
          toggle("Bold", "bold", Bold),
          toggle("Italic", "italic", Italic),
          toggle("Underline", "underline", Underline),
          {
            color: "Cell text color",
            caption: "Text",
            colors: "text",
            enabled: isEditable,
            value: (workbook) => activeFormat(workbook).color ?? "#17233b",
            chosen: (workbook, color) => format(workbook, { color }),
          },
          {
            color: "Cell fill color",
            caption: "Fill",
            colors: "ground",
            enabled: isEditable,
            value: (workbook) => activeFormat(workbook).fill ?? "#ffffff",
            chosen: (workbook, fill) => format(workbook, { fill }),
          },
        ],
      ],
    },
    {
      caption: "Alignment",
      layout: "icons",
      controls: [
        [
          align("left", TextAlignStart),
          align("center", TextAlignCenter),
          align("right", TextAlignEnd),
        ],
        [
          toggle("Wrap text", "wrap"),
          {
            button: "Merge cells",
            icon: TableCellsMerge,
            enabled: isEditable,
            does: editSelection(mergeCells),
          },
        ],
      ],
    },
    NumberFormatControl,
    { layout: "icons", controls: [RangeBox] },
    FillCommands,
    CellSizeControl,
  ],

  Insert: [
    {
      caption: "Tables and charts",
      controls: [
        {
          button: "Table",
          enabled: isStructureEditable,
          does: (workbook) => openCreateAnalysis(workbook, "table"),
        },
        {
          button: "Chart",
          enabled: isStructureEditable,
          does: (workbook) => openCreateAnalysis(workbook, "chart"),
        },
        {
          button: "Pivot summary",
          icon: ChartPie,
          enabled: isStructureEditable,
          does: (workbook) => openCreateAnalysis(workbook, "pivot"),
        },
      ],
    },
    {
      caption: "Rows",
      controls: [
        insert("Insert rows above", BetweenHorizontalEnd, "row", "before"),
        insert("Insert rows below", BetweenHorizontalStart, "row", "after"),
        remove("Delete selected rows", TableRowsSplit, "row"),
      ],
    },
    {
      caption: "Columns",
      controls: [
        insert("Insert columns left", BetweenVerticalEnd, "column", "before"),
        insert("Insert columns right", BetweenVerticalStart, "column", "after"),
        remove("Delete selected columns", TableColumnsSplit, "column"),
      ],
    },
    {
      caption: "Worksheet",
      controls: [
        {
          button: "New worksheet",
          icon: Grid2x2Plus,
          enabled: isEditable,
          does: openNewWorksheet,
        },
        {
          button: "Rename worksheet",
          icon: PencilLine,
          enabled: isEditable,
          does: openRenameWorksheet,
        },
        {
          button: "Delete worksheet",
          icon: Grid2x2X,
          enabled: (workbook) => isStructureEditable(workbook) && workbook.model.sheets.length > 1,
          does: openDeleteWorksheet,
        },
      ],
    },
    {
      caption: "Cells",
      controls: [
        {
          button: "Unmerge selection",
          icon: TableCellsSplit,
          enabled: isEditable,
          does: editSelection(unmergeCells),
        },
      ],
    },
  ],

  "Page Layout": [
    {
      caption: "Page",
      controls: [{ button: "Page setup", enabled: isPrintSetupEditable, does: openPageSetup }],
    },
    {
      caption: "Print area",
      controls: [
        {
          button: "Set print area",
          icon: SquareDashed,
          enabled: isPrintSetupEditable,
          does: (workbook) => changePrintSetup(workbook, (selection) => ({ area: selection })),
        },
        {
          button: "Clear print area",
          icon: Eraser,
          enabled: (workbook) =>
            isPrintSetupEditable(workbook) && Boolean(workbook.sheet.printSetup?.area),
          does: (workbook) => changePrintSetup(workbook, () => ({ area: "" })),
        },
      ],
    },
    {
      caption: "Page breaks",
      controls: [
        pageBreak("row", /^[A-Z]+1$/, SeparatorHorizontal),
        pageBreak("column", /^A\d/, SeparatorVertical),
        {
          button: "Reset page breaks",
          icon: RotateCcw,
          enabled: isPrintSetupEditable,
          does: (workbook) =>
            changePrintSetup(workbook, () => ({ rowBreaks: [], columnBreaks: [] })),
        },
      ],
    },
  ],

  Formulas: [
    {
      caption: "Functions",
      controls: [
        {
          button: "Sum below selection",
          icon: Sigma,
          enabled: isEditable,
          does: editSelection(sumBelow),
        },
        { button: "Insert function", enabled: isEditable, does: openInsertFunction },
      ],
    },
    {
      caption: "Names",
      controls: [{ button: "Name Manager", icon: Tag, enabled: isEditable, does: openNameManager }],
    },
    {
      controls: [
        {
          hint: () =>
            'Enter formulas with =. Examples: =SUM(A1:A10), =IF(B1>0,"Yes","No"), =Sheet2!A1.',
        },
      ],
    },
  ],

  Data: [
    { caption: "Fill", controls: [FlashFillButton] },
    {
      caption: "Sort",
      layout: "lines",
      controls: [
        sort("Sort A–Z", false, ArrowDownAZ),
        sort("Sort Z–A", true, ArrowDownZA),
        {
          check: "First row is a heading",
          value: ({ view }) => view.sortHeading,
          chosen: (workbook, sortHeading) => workbook.setView({ sortHeading }),
        },
      ],
    },
    {
      caption: "Filter",
      controls: [
        {
          button: "Filter rows",
          icon: Funnel,
          enabled: isStructureEditable,
          pressed: ({ sheet }) => sheet.autoFilter !== undefined,
          does: (workbook) => openDataFeatures(workbook, "filter"),
        },
        {
          button: "Clear filters",
          icon: FunnelX,
          enabled: (workbook) =>
            isStructureEditable(workbook) && workbook.sheet.autoFilter !== undefined,
          does: (workbook) =>
            workbook.queueEdit((model, { sheetIndex }) =>
              setWorksheetDataFeature(model, sheetIndex, "autoFilter", null),
            ),
        },
      ],
    },
    {
      caption: "Rules",
      controls: [
        {
          button: "Data validation",
          icon: ListChecks,
          enabled: isStructureEditable,
          does: (workbook) => openDataFeatures(workbook, "validation"),
        },
        {
          button: "Conditional formatting",
          icon: Paintbrush,
          enabled: isStructureEditable,
          does: (workbook) => openDataFeatures(workbook, "conditional"),
        },
      ],
    },
  ],

  Review: [
    {
      caption: "Notes",
      controls: [
        {
          button: (workbook) => (activeCell(workbook).note ? "Edit note" : "New note"),
          enabled: isStructureEditable,
          does: openCellNote,
        },
        {
          button: "Remove note",
          enabled: (workbook) =>
            isStructureEditable(workbook) && activeCell(workbook).note !== undefined,
          does: (workbook) =>
            workbook.queueEdit((model, { sheetIndex, activeCell }) =>
              setCellNote(model, sheetIndex, activeCell),
            ),
        },
        { button: "Show all notes", icon: NotebookText, does: openNotesList },
      ],
    },
  ],

  View: [
    {
      caption: "Window",
      controls: [{ button: "Full Screen", does: ({ props }) => props.onFullScreen() }],
    },
    {
      caption: "Worksheet",
      layout: "lines",
      controls: [
        {
          check: "Freeze top row",
          enabled: isEditable,
          value: ({ sheet }) => sheet.freezeTopRow === true,
          chosen: (workbook, isFrozen) =>
            workbook.queueEdit((model, { sheetIndex }) =>
              freezeTopRow(model, sheetIndex, isFrozen),
            ),
        },
        { button: "Find cell", does: openFindCell },
      ],
    },
    {
      controls: [
        {
          hint: () => "Large sheets render as you scroll. File data stays in the local workbook.",
        },
      ],
    },
  ],

  Developer: [macrosRibbonGroup(macroEditor)],
};

// ── Controls of one kind ─────────────────────────────────────────────────────

function toggle(
  button: string,
  flag: "bold" | "italic" | "underline" | "wrap",
  icon?: LucideIcon,
): Control {
  return {
    button,
    icon,
    enabled: isEditable,
    pressed: (workbook) => activeFormat(workbook)[flag] === true,
    does: (workbook) => format(workbook, (active) => ({ [flag]: !active[flag] })),
  };
}

function align(side: "left" | "center" | "right", icon: LucideIcon): Control {
  return {
    button: `Align ${side}`,
    icon,
    enabled: isEditable,
    pressed: (workbook) => activeFormat(workbook).align === side,
    does: (workbook) => format(workbook, { align: side }),
  };
}

function insert(button: string, icon: LucideIcon, axis: Axis, side: "before" | "after"): Control {
  return {
    button,
    icon,
    enabled: isStructureEditable,
    does: (workbook) => insertLines(workbook, axis, side),
  };
}

function remove(button: string, icon: LucideIcon, axis: Axis): Control {
  return {
    button,
    icon,
    enabled: isStructureEditable,
    does: (workbook) => deleteLines(workbook, axis),
  };
}

/** Nothing can break before the first row or column. */
function pageBreak(kind: "row" | "column", first: RegExp, icon: LucideIcon): Control {
  return {
    button: `Break before ${kind}`,
    icon,
    enabled: (workbook) => isPrintSetupEditable(workbook) && !first.test(workbook.activeCell),
    does: (workbook) =>
      workbook.queueEdit((model, { sheetIndex, activeCell }) =>
        insertPageBreak(model, sheetIndex, activeCell, kind),
      ),
  };
}

function sort(button: string, descending: boolean, icon: LucideIcon): Control {
  return {
    button,
    icon,
    enabled: isEditable,
    does: (workbook) => sortSelection(workbook, descending).catch(() => {}), // it was reported
  };
}
