import { TextField } from "../../../dialogs/form-fields";

type RuleRangeFieldProps = { value: string; onChange: (ref: string) => void };

/** The cells of a filter or rule. */
export function RuleRangeField({ value, onChange }: RuleRangeFieldProps) {
  return (
    <TextField
      caption="Cell range"
      label="Rule cell range"
      isCode
      isUpperCase
      maxLength={30}
      placeholder="A1:D20"
      value={value}
      onChange={onChange}
    />
  );
}
