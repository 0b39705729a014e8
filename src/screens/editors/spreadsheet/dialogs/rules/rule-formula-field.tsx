import { calculatedTree } from "../../../../../formula/formula-tree";
import { Refusal } from "../../../../../formula/refusal";
import { longestFormula } from "../../../../../functions/formula-policy";
import { TextField } from "../../../dialogs/form-fields";

type RuleFormulaFieldProps = { value: string; onChange: (formula: string) => void };

/** A condition for all cells of a rule, written for the first of them. */
export function RuleFormulaField({ value, onChange }: RuleFormulaFieldProps) {
  return (
    <TextField
      caption="Formula (relative to the first cell)"
      label="Rule formula"
      isCode
      maxLength={longestFormula}
      value={value}
      onChange={onChange}
    />
  );
}

export function firstRuleFormula(selection: string): string {
  return `=${selection.split(":")[0]}>0`;
}

/** Fails with the reason for one that can't be read: its rule would never hold. */
export function readableFormula(formula: string): string {
  try {
    calculatedTree(formula);
  } catch (failure) {
    throw failure instanceof Refusal ? new Error(failure.reason) : failure;
  }
  return formula;
}
