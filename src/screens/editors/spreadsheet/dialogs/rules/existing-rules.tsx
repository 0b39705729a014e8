// The rules that a worksheet has, each described in one line.

import type {
  ConditionalFormatRule,
  ValidationRule,
} from "../../../../../workbook/model/data-rules";
import { worksheetIconSets } from "../../../../../workbook/rules/icon-sets";
import { comparisonLabels } from "./condition-editor";
import { RemovableList } from "./removable-list";

type ExistingRulesProps<Rule> = {
  rules: Rule[] | undefined;
  onChange: (change: (latest: Rule[] | undefined) => Rule[]) => Promise<void>;
};

export function ExistingRules<Rule extends ValidationRule | ConditionalFormatRule>({
  rules = [],
  onChange,
}: ExistingRulesProps<Rule>) {
  if (rules.length === 0) return null;
  const remove = (removed: Rule) =>
    onChange((latest = []) => latest.filter((rule) => rule !== removed));
  return (
    <RemovableList
      caption="Existing rules"
      entries={rules.map((rule) => {
        const values = "values" in rule ? rule.values.join(" – ") : "";
        return `${rule.ref}: ${description(rule)} ${values}`;
      })}
      onRemove={(index) => remove(rules[index]!)}
    />
  );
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
