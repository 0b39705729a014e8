// Asks for the format of a copy, and for what such a copy holds.

import {
  delimiters,
  isDelimitedFormat,
  offeredFormats,
  spreadsheetFormats,
} from "../../../../core/model/export-formats";
import { FormDialog } from "../../dialogs/form-dialog";
import { CheckField, ChoiceField, type Choices } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import type { WorkbookView } from "../workbook-view";

/**
 * The delimited formats come first, then the spreadsheet ones. `as const` makes each pair a fixed
 * tuple, as `Choices` requires, instead of an array of strings.
 */
const formats: Choices<string> = [
  ...Object.keys(delimiters).map((format) => [format, label(format)] as const),
  ...offeredFormats(spreadsheetFormats),
];

/**
 * A format without a `choice` of its own is shown by its key in capital letters, so "csv" would
 * read CSV.
 */
function label(format: string): string {
  return spreadsheetFormats.get(format)?.choice ?? format.toUpperCase();
}

/**
 * The template is handled before the general rule, which would otherwise call it data. Keys that
 * start with "strict" are called copies.
 */
function title(format: string): string {
  if (format === "xlt") return "Export XLT template copy";
  return `Export ${label(format)} ${format.startsWith("strict") ? "copy" : "data"}`;
}

/**
 * A format's own note wins. The general sentence is for formats that have none, and names the
 * worksheet the values come from.
 */
function explanation(format: string, sheetName: string): string {
  return (
    spreadsheetFormats.get(format)?.note ??
    `Export values from ${sheetName}. Formatting and formulas stay in your XLSX file.`
  );
}

export function openExportWorkbook(workbook: OpenWorkbook) {
  workbook.showDialog(<ExportDialog />);
}

/**
 * The choices live in the workbook's view and not in the dialog, so closing it doesn't reset them.
 * Each change goes through `set` and comes back through `useWorkbook`, which draws the dialog
 * again.
 */
function ExportDialog() {
  const workbook = useOpenWorkbook();
  // `options` is whatever remains of the stored choices beside format and scope, among them the
  // two check marks, and is handed on to the export as it is.
  const { format, scope, ...options } = useWorkbook(({ view }) => view.export);
  const { sheet, sheetIndex, selection } = workbook;
  // Merges into the choices as they are at the moment of the change. Passing `changes` alone would
  // replace the whole `export` record and lose the others.
  const set = (changes: Partial<WorkbookView["export"]>) =>
    workbook.setView({ export: { ...workbook.view.export, ...changes } });

  return (
    <FormDialog
      title={title(format)}
      action={`Export ${label(format)}`}
      onApply={() => {
        // An empty range stands for the whole worksheet. The selection is the one at the last
        // drawing, the same that the scope list shows.
        const range = scope === "selection" ? selection : "";
        // `bom` comes after the spread, so it is true whatever the stored options hold.
        workbook.props.onExport(format, { sheetIndex, range, ...options, bom: true });
      }}
      onClose={() => workbook.showDialog(null)}
    >
      <ChoiceField
        caption="File format"
        choices={formats}
        value={format}
        onChange={(format) => set({ format })}
      />
      <p>{explanation(format, sheet.name)}</p>
      {isDelimitedFormat(format) && (
        <>
          <ChoiceField
            caption="Scope"
            choices={[
              ["sheet", "Active worksheet"],
              ["selection", `Selected range: ${selection}`],
            ]}
            value={scope}
            onChange={(scope) => set({ scope })}
          />
          <div className="field-checks">
            <CheckField
              caption="Visible rows only"
              value={options.visibleOnly}
              onChange={(visibleOnly) => set({ visibleOnly })}
            />
            <CheckField
              caption="Protect formula-like text with an apostrophe"
              value={options.protectFormulas}
              onChange={(protectFormulas) => set({ protectFormulas })}
            />
          </div>
        </>
      )}
    </FormDialog>
  );
}
