// The fields of dialogs, each with its caption. A field shows the value it is given and
// tells every change at once; what all fields mean together is the dialog's business.

import { useId, type ReactNode } from "react";
import { TextArea, TextLine } from "../../look/text-area";
import { capitalize } from "../capitalize";
import type { NumberLimits } from "./check-fields";
import { NumberInput } from "./number-input";

type FieldProps<Value> = {
  caption: string;
  /** The accessible name, where it says more than the caption. */
  label?: string;
  value: Value;
  disabled?: boolean;
  onChange: (value: Value) => void;
};

type TextFieldProps = FieldProps<string> & {
  maxLength?: number;
  required?: boolean;
  readOnly?: boolean;
  placeholder?: string;
  /** Gets the keyboard in place of the first field. */
  autoFocus?: boolean;
  /** How many lines are in sight. */
  lines?: number;
  /** A text that may be too long for one line, but has no line breaks. */
  isOneLine?: boolean;
  /** For names, addresses and formulas: no words of a language. */
  isCode?: boolean;
  /** What is typed turns into capital letters. */
  isUpperCase?: boolean;
};

type TextControl = HTMLInputElement | HTMLTextAreaElement;

export function TextField(props: TextFieldProps) {
  const { caption, label, lines, isOneLine, isCode, isUpperCase, onChange, ...field } = props;
  const Control = lines ? TextArea : TextLine;
  return (
    <label>
      {caption}
      <Control
        // Or its name would go on with what is written.
        aria-label={label ?? caption}
        rows={lines}
        data-is-one-line={isOneLine || undefined}
        {...(isCode ? { spellCheck: false, autoComplete: "off" } : { dir: "auto" })}
        {...field}
        onChange={({ target }: { target: TextControl }) => {
          onChange(isUpperCase ? capitalize(target) : target.value);
        }}
      />
    </label>
  );
}

/** An empty field is NaN. */
export function NumberField({ caption, label, ...field }: FieldProps<number> & NumberLimits) {
  return (
    <label>
      {caption}
      <NumberInput aria-label={label} {...field} />
    </label>
  );
}

/** Values with their texts, in the order of the list. */
export type Choices<Value> = readonly (readonly [Value, string])[];

type ChoiceFieldProps<Value> = FieldProps<Value> & { choices: Choices<Value> };

export function ChoiceField<Value extends string | number>({
  caption,
  label,
  choices,
  onChange,
  ...field
}: ChoiceFieldProps<Value>) {
  return (
    <label>
      {caption}
      <select
        // Or its name would go on with the choices.
        aria-label={label ?? caption}
        {...field}
        onChange={({ target }) => onChange(choices[target.selectedIndex]![0])}
      >
        {choices.map(([value, text]) => (
          <option key={value} value={value}>
            {text}
          </option>
        ))}
      </select>
    </label>
  );
}

export function CheckField({ caption, label, value, onChange, disabled }: FieldProps<boolean>) {
  return (
    <label>
      <input
        type="checkbox"
        aria-label={label}
        checked={value}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
      />
      {caption}
    </label>
  );
}

type FieldGroupProps = { caption: string; hint?: string; children: ReactNode };

/** Fields about one thing, with a sentence on how they work. */
export function FieldGroup({ caption, hint, children }: FieldGroupProps) {
  const id = useId();
  return (
    <fieldset aria-describedby={hint && id}>
      <legend>{caption}</legend>
      {hint && (
        <p className="field-hint" id={id}>
          {hint}
        </p>
      )}
      <div className="field-grid">{children}</div>
    </fieldset>
  );
}
