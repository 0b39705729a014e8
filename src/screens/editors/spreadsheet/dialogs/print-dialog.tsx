// Asks how a worksheet goes to the printer, into the preview or into a PDF.

import { worksheetPrintSetup } from "../../../../workbook/print/print-setup";
import { FormDialog } from "../../dialogs/form-dialog";
import { CheckField, ChoiceField } from "../../dialogs/form-fields";
import { PaperField } from "../../dialogs/page-fields";
import type { PrintMode } from "../../editor-props";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import type { WorkbookView } from "../workbook-view";

const actions: Record<PrintMode, string> = {
  preview: "Preview",
  print: "Print…",
  pdf: "Export PDF…",
};

/** Starts with the page of the worksheet. What to print is as it was chosen last time. */
export function openPrintWorksheet(workbook: OpenWorkbook, mode: PrintMode) {
  const { paper, landscape, gridlines } = worksheetPrintSetup(workbook.sheet.printSetup);
  workbook.setView({ print: { ...workbook.view.print, mode, paper, landscape, gridlines } });
  workbook.showDialog(<PrintDialog />);
}

function PrintDialog() {
  const workbook = useOpenWorkbook();
  const { mode, scope, ...page } = useWorkbook(({ view }) => view.print);
  const { sheet, sheetIndex, selection } = workbook;
  const { area } = sheet.printSetup ?? {};
  const set = (changes: Partial<WorkbookView["print"]>) =>
    workbook.setView({ print: { ...workbook.view.print, ...changes } });

  return (
    <FormDialog
      title="Print worksheet"
      action={actions[mode]}
      onApply={() => {
        const range = scope === "selection" ? selection : "";
        workbook.props.onPrint(mode, { sheetIndex, range, ...page });
      }}
      onClose={() => workbook.showDialog(null)}
    >
      <p>
        <strong>{sheet.name}</strong>
      </p>
      <ChoiceField
        caption="Print scope"
        label="Print scope"
        choices={[
          ["sheet", area ? `Saved print area: ${area}` : "Active worksheet"],
          ["selection", `Selected range: ${selection}`],
        ]}
        value={scope}
        onChange={(scope) => set({ scope })}
      />
      <PaperField label="Print paper" value={page.paper} onChange={(paper) => set({ paper })} />
      <div className="field-checks">
        <CheckField
          caption="Landscape"
          value={page.landscape}
          onChange={(landscape) => set({ landscape })}
        />
        <CheckField
          caption="Gridlines"
          value={page.gridlines}
          onChange={(gridlines) => set({ gridlines })}
        />
      </div>
    </FormDialog>
  );
}
