// Asks for the format of a copy, and for what such a copy holds.

import { FormDialog } from "../../dialogs/form-dialog";
import { CheckField, ChoiceField, type Choices } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import type { WorkbookView } from "../workbook-view";

export const spreadsheetExportFormats = [
  "csv",
  "tsv",
  "txt",
  "strictxlsx",
  "strictxltx",
  "xls",
  "xlt",
  "xlsb",
  "ods",
  "xml",
  "html",
  "mhtml",
  "dif",
  "slk",
  "prn",
  "dbf",
];

/** These hold nothing but the values of one worksheet, so there is more to choose. */
const delimited = new Set(["csv", "tsv", "txt"]);

const formats: Choices<string> = spreadsheetExportFormats.map((format) => [format, label(format)]);

function label(format: string): string {
  const strict = /^strict(.+)/.exec(format);
  return strict ? `Strict ${strict[1]!.toUpperCase()}` : format.toUpperCase();
}

function title(format: string): string {
  if (format === "xlt") return "Export XLT template copy";
  if (format.startsWith("strict")) return `Export ${label(format)} copy`;
  return `Export ${label(format)} data`;
}

function explanation(format: string, sheetName: string): string {
  if (delimited.has(format))
    return `Export values from ${sheetName}. Formatting and formulas stay in your XLSX file.`;
  if (format === "xlt")
    return "Create a legacy Excel template from all worksheets. Keep your XLSX original; the next dialog explains format limits.";
  return "Create a converted copy. Keep XLSX as your editable original; the next dialog explains format limits.";
}

export function openExportWorkbook(workbook: OpenWorkbook) {
  workbook.showDialog(<ExportDialog />);
}

function ExportDialog() {
  const workbook = useOpenWorkbook();
  const { format, scope, ...options } = useWorkbook(({ view }) => view.export);
  const { sheet, sheetIndex, selection } = workbook;
  const set = (changes: Partial<WorkbookView["export"]>) =>
    workbook.setView({ export: { ...workbook.view.export, ...changes } });

  return (
    <FormDialog
      title={title(format)}
      action={`Export ${label(format)}`}
      onApply={() => {
        const range = scope === "selection" ? selection : "";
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
      {delimited.has(format) && (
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
