// Restricts what may be entered into cells.

import { useState } from "react";
import { dataRange } from "../../../../../formula/cell-address";
import { longestFormula } from "../../../../../functions/formula-policy";
import type { NumericOperator, ValidationRule } from "../../../../../workbook/model/data-rules";
import { FormDialog } from "../../../dialogs/form-dialog";
import { CheckField, ChoiceField, TextField, type Choices } from "../../../dialogs/form-fields";
import type { SheetValues } from "../../values/sheet-values";
import {
  comparisonOf,
  ConditionEditor,
  firstCondition,
  onlyNumeric,
  type ConditionDraft,
} from "./condition-editor";
import type { DataFeatureDialogProps } from "./data-features-dialog";
import { ExistingRules } from "./existing-rules";
import { withReadLimits } from "./limits";
import { firstRuleFormula, readableFormula, RuleFormulaField } from "./rule-formula-field";
import { RuleRangeField } from "./rule-range-field";

type ValidationDraft = {
  type: ValidationRule["type"];
  listMode: "fixed" | "source";
  choices: string; // one on each line
  source: string;
  condition: ConditionDraft<NumericOperator>;
  formula: string;
  allowBlank: boolean;
  message: string;
};

const types: Choices<ValidationRule["type"]> = [
  ["list", "List of choices"],
  ["whole", "Whole numbers"],
  ["decimal", "Decimal numbers"],
  ["textLength", "Text length"],
  ["custom", "Custom formula"],
];

const listModes: Choices<ValidationDraft["listMode"]> = [
  ["fixed", "Enter choices"],
  ["source", "Range or dependent list"],
];

// 100 more than the choices may have together, for the lines between them.
const longestChoices = 353;

export function ValidationDialog({ values, range, onApply, onClose }: DataFeatureDialogProps) {
  const [ref, setRef] = useState(range);
  const [draft, setDraft] = useState<ValidationDraft>(() => ({
    type: "list",
    listMode: "fixed",
    choices: "",
    source: "=Choices",
    condition: firstCondition,
    formula: firstRuleFormula(range),
    allowBlank: true,
    message: "",
  }));
  const { type, listMode, condition } = draft;
  const edit = (changes: Partial<ValidationDraft>) => setDraft({ ...draft, ...changes });

  return (
    <FormDialog
      title="Data validation"
      action="Add rule"
      onApply={() => onApply("validations", (rules = []) => [...rules, ruleOf(ref, draft, values)])}
      onClose={onClose}
      below={
        <ExistingRules
          rules={values.sheet.validations}
          values={values}
          onChange={(change) => onApply("validations", change)}
        />
      }
    >
      <div className="field-grid">
        <RuleRangeField value={ref} onChange={setRef} />
        <ChoiceField
          caption="Allowed values"
          choices={types}
          value={type}
          onChange={(type) => edit({ type, condition: { ...condition, operator: "between" } })}
        />
      </div>
      {type === "list" && (
        <>
          <ChoiceField
            caption="List choices"
            label="List source mode"
            choices={listModes}
            value={listMode}
            onChange={(listMode) => edit({ listMode })}
          />
          {listMode === "fixed" ? (
            <TextField
              caption="Choices, one per line"
              lines={5}
              maxLength={longestChoices}
              value={draft.choices}
              onChange={(choices) => edit({ choices })}
            />
          ) : (
            <>
              <TextField
                caption="Source"
                label="Validation list source"
                isCode
                maxLength={longestFormula}
                value={draft.source}
                onChange={(source) => edit({ source })}
              />
              <p className="field-hint">
                {
                  'Use a single row or column, a defined range, or an IF formula selecting ranges. Example: =IF($A2="Fruit",Fruits,Vegetables)'
                }
              </p>
            </>
          )}
        </>
      )}
      {type === "custom" && (
        <RuleFormulaField value={draft.formula} onChange={(formula) => edit({ formula })} />
      )}
      {type !== "list" && type !== "custom" && (
        <ConditionEditor
          operators={onlyNumeric}
          value={condition}
          onChange={(condition) => edit({ condition })}
        />
      )}
      <CheckField
        caption="Allow empty cells"
        value={draft.allowBlank}
        onChange={(allowBlank) => edit({ allowBlank })}
      />
      <TextField
        caption="Message for an invalid entry"
        maxLength={255}
        value={draft.message}
        onChange={(message) => edit({ message })}
      />
    </FormDialog>
  );
}

function ruleOf(ref: string, draft: ValidationDraft, values: SheetValues): ValidationRule {
  const { type, allowBlank, message } = draft;
  const base = { ref, allowBlank, message };
  switch (type) {
    case "list":
      return draft.listMode === "fixed"
        ? { ...base, type, items: linesOf(draft.choices) }
        : { ...base, type, formula: readableFormula(draft.source) };
    case "custom":
      return { ...base, type, formula: readableFormula(draft.formula) };
    case "whole":
    case "decimal":
    case "textLength":
      return {
        ...base,
        type,
        ...withReadLimits(comparisonOf(draft.condition), values, dataRange(ref)),
      };
  }
}

function linesOf(text: string): string[] {
  return text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
}
