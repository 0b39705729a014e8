// A comparison: an operator and as many values as it takes.

import type {
  Comparison,
  ComparisonOperator,
  NumericOperator,
} from "../../../../../workbook/model/data-rules";
import { valueCount } from "../../../../../workbook/rules/check-condition";
import { comparisonOperators, numericOperators } from "../../../../../workbook/rules/comparison";
import { ChoiceField, TextField, type Choices } from "../../../dialogs/form-fields";

export const comparisonLabels: Readonly<Record<ComparisonOperator, string>> = {
  equal: "Equals",
  notEqual: "Does not equal",
  greaterThan: "Greater than",
  greaterThanOrEqual: "Greater than or equal to",
  lessThan: "Less than",
  lessThanOrEqual: "Less than or equal to",
  between: "Between",
  notBetween: "Not between",
  contains: "Contains text",
  notContains: "Does not contain text",
  startsWith: "Starts with",
  blank: "Is blank",
  notBlank: "Is not blank",
};

/** Both values are kept while the operator takes fewer. */
export type ConditionDraft<Operator extends ComparisonOperator = ComparisonOperator> = {
  operator: Operator;
  values: [string, string];
};

export const firstCondition: ConditionDraft<NumericOperator> = {
  operator: "equal",
  values: ["", ""],
};

export function comparisonOf<Operator extends ComparisonOperator>({
  operator,
  values,
}: ConditionDraft<Operator>): Comparison & { operator: Operator } {
  return { operator, values: values.slice(0, valueCount(operator)) };
}

type ConditionEditorProps<Operator extends ComparisonOperator> = {
  operators: Choices<Operator>;
  value: ConditionDraft<Operator>;
  onChange: (condition: ConditionDraft<Operator>) => void;
};

export const allOperators = labelled(comparisonOperators);
export const onlyNumeric = labelled(numericOperators);

function labelled<Operator extends ComparisonOperator>(operators: readonly Operator[]) {
  return operators.map((operator) => [operator, comparisonLabels[operator]] as const);
}

export function ConditionEditor<Operator extends ComparisonOperator>(
  props: ConditionEditorProps<Operator>,
) {
  const { operators, value: condition, onChange } = props;
  const { operator, values } = condition;
  const [first, second] = values;
  const count = valueCount(operator);
  return (
    <div className="field-grid choice-with-values">
      <ChoiceField
        caption="Condition"
        choices={operators}
        value={operator}
        onChange={(operator) => onChange({ operator, values })}
      />
      {count > 0 && (
        <TextField
          caption={count === 2 ? "Minimum" : "Value"}
          label="Comparison value"
          maxLength={255}
          value={first}
          onChange={(first) => onChange({ operator, values: [first, second] })}
        />
      )}
      {count === 2 && (
        <TextField
          caption="Maximum"
          maxLength={255}
          value={second}
          onChange={(second) => onChange({ operator, values: [first, second] })}
        />
      )}
    </div>
  );
}
