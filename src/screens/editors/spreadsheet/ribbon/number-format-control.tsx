import { formatRange } from "../../../../workbook/edits/cells/format-range";
import { numberFormatOptions } from "../../../../workbook/formats/number-format";
import type { NumberFormatCategory } from "../../../../workbook/model/workbook-model";
import { RibbonGroup } from "../../ribbon/ribbon";
import { RibbonButton } from "../../ribbon/ribbon-button";
import { RibbonList } from "../../ribbon/ribbon-fields";
import { openFormatCells } from "../dialogs/format-cells-dialog";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { useControlProblem } from "./control-problem";
import { activeFormat } from "./rules";

const categories = numberFormatOptions.map(({ key, label }) => ({ value: key, text: label }));

/** Applies a number format at once, or opens the dialog for a code of one's own. */
export function NumberFormatControl() {
  const workbook = useOpenWorkbook();
  const disabled = useWorkbook(({ isEditable }) => !isEditable);
  const category = useWorkbook((workbook) => activeFormat(workbook).numberFormat ?? "general");
  const [problem, showProblem] = useControlProblem();

  function choose(category: string) {
    showProblem();
    workbook.focusGrid();
    if (category === "custom") return openFormatCells(workbook);
    const numberFormat = category as NumberFormatCategory;
    workbook
      .submitEdit((model, { sheetIndex, selection }) =>
        formatRange(model, sheetIndex, selection, { numberFormat }),
      )
      .catch(showProblem);
  }

  return (
    <RibbonGroup caption="Number format" layout="lines">
      <RibbonList
        label="Number format"
        options={categories}
        value={category}
        disabled={disabled}
        onChoose={choose}
      />
      <RibbonButton
        label="Format Cells…"
        disabled={disabled}
        onClick={() => openFormatCells(workbook)}
      />
      {problem}
    </RibbonGroup>
  );
}
