// The rules that a worksheet has, each described in one line.

import { dataRange } from "../../../../../formula/cell-address";
import type {
  Comparison,
  ConditionalFormatRule,
  ValidationRule,
} from "../../../../../workbook/model/data-rules";
import { worksheetIconSets } from "../../../../../workbook/rules/icon-sets";
import type { SheetValues } from "../../values/sheet-values";
import { comparisonLabels } from "./condition-editor";
import { limitTexts } from "./limits";
import { RemovableList } from "./removable-list";

type ExistingRulesProps<Rule> = {
  rules: Rule[] | undefined;
  values: SheetValues;
  onChange: (change: (latest: Rule[] | undefined) => Rule[]) => Promise<void>;
};

export function ExistingRules<Rule extends ValidationRule | ConditionalFormatRule>({
  rules = [],
  values,
  onChange,
}: ExistingRulesProps<Rule>) {
  if (rules.length === 0) return null;
  const remove = (removed: Rule) =>
    onChange((latest = []) => latest.filter((rule) => rule !== removed));
  return (
    <RemovableList
      caption="Existing rules"
      entries={rules.map((rule) => {
        const limits = "values" in rule ? limitsOf(rule, values) : "";
        return `${rule.ref}: ${description(rule)} ${limits}`;
      })}
      onRemove={(index) => remove(rules[index]!)}
    />
  );
}

/** Those of a length are no values of the cells. */
function limitsOf(
  rule: Extract<ValidationRule | ConditionalFormatRule, Comparison>,
  values: SheetValues,
) {
  const isLength = "type" in rule && rule.type === "textLength";
  return isLength ? rule.values.join(" – ") : limitTexts(rule, values, dataRange(rule.ref));
}

function description(rule: ValidationRule | ConditionalFormatRule): string {
  if ("type" in rule) {
    if (rule.type === "list") return rule.formula ?? "List of choices";
    return rule.type === "custom" ? rule.formula : comparisonLabels[rule.operator];
  }
  switch (rule.kind) {
    case "formula":
      return rule.formula;
    case "iconSet":
      return worksheetIconSets.get(rule.iconSet)!;
    case "dataBar":
      return "Data bars";
    case "colorScale":
      return "Color scale";
    case undefined:
      return comparisonLabels[rule.operator];
  }
}
