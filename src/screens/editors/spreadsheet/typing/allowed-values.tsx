// The choices of a cell whose validation rule is a list.

import type { KeyboardEvent } from "react";
import { enterChoice } from "../../../../workbook/edits/cells/enter-choice";
import { choiceText, offeredChoices } from "../../../../workbook/look/list-choices";
import type { ListValidation } from "../../../../workbook/model/data-rules";
import { inDataRange } from "../../../../workbook/rules/rule-range";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

export function AllowedValues() {
  const rule = useWorkbook(listRule);
  return rule && <ChoiceList rule={rule} />;
}

function listRule({ isEditable, sheet, activeCell }: OpenWorkbook): ListValidation | undefined {
  if (!isEditable) return undefined;
  return sheet.validations?.find(
    (rule): rule is ListValidation => rule.type === "list" && inDataRange(rule.ref, activeCell),
  );
}

function ChoiceList({ rule }: { rule: ListValidation }) {
  const workbook = useOpenWorkbook();
  const activeCell = useWorkbook((workbook) => workbook.activeCell);
  const values = useWorkbook((workbook) => workbook.values);
  const { formula, value = "" } = values.cell(activeCell) ?? {};
  const content = formula || (typeof value === "boolean" ? choiceText(value) : String(value));
  const { items, error } = offeredChoices(rule, activeCell, values.validation, values.model);

  function choose(item: string) {
    const { entry = item } = items.find((each) => each.item === item) ?? {};
    void workbook.queueEdit((model, { sheetIndex }) =>
      enterChoice(model, sheetIndex, activeCell, entry),
    );
    workbook.focusGrid();
  }

  /** Closed, the list would take the next choice with each arrow key. */
  function openByKey(event: KeyboardEvent<HTMLSelectElement>) {
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
    event.preventDefault();
    event.currentTarget.showPicker();
  }

  return (
    <>
      <select
        aria-label={`Allowed values for ${activeCell}`}
        title={error || undefined}
        disabled={error !== ""}
        value={content}
        onChange={({ target }) => choose(target.value)}
        onKeyDown={openByKey}
      >
        {!items.some(({ item }) => item === content) && (
          <option value={content} disabled={content !== "" || !rule.allowBlank}>
            {values.text(activeCell) || "Choose a value"}
          </option>
        )}
        {rule.allowBlank && content !== "" && <option value="">Empty cell</option>}
        {items.map(({ item, shown }) => (
          <option key={item} value={item}>
            {shown}
          </option>
        ))}
      </select>
      {error && (
        <span className="field-error" role="status">
          {error}
        </span>
      )}
    </>
  );
}
