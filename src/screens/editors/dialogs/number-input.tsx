// The field for a number, in all dialogs and tools.

import { useState, type ComponentProps, type KeyboardEvent } from "react";
import { numberFault, type NumberLimits } from "./check-fields";
import { numberText, typedNumber } from "./typed-number";

type NumberInputProps = NumberLimits &
  Pick<ComponentProps<"input">, "aria-label" | "disabled" | "onBlur"> & {
    value: number;
    onChange: (value: number) => void;
  };

/**
 * An empty field is NaN, and so is what is no number. The given value may have more digits than the
 * field shows, or miss its steps and limits: it stays exactly as it is until somebody enters
 * another one.
 */
export function NumberInput(props: NumberInputProps) {
  const { value, min, max, step, required = true, onChange, ...field } = props;
  const limits = { min, max, step, required };
  const [given] = useState(value);
  const [typed, setTyped] = useState<{ text: string; value: number }>();
  // The dialog may have set another value since.
  const isTyped = typed !== undefined && Object.is(typed.value, value);
  const text = isTyped ? typed.text : numberText(value);
  const isUntouched = !Number.isNaN(value) && (!isTyped || value === given);
  const fault = isUntouched ? "" : numberFault(text, limits);

  function change(text: string) {
    const entered = text === numberText(given) ? given : typedNumber(text);
    setTyped({ text, value: entered });
    onChange(entered);
  }

  function goByStep(event: KeyboardEvent) {
    const way = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!way || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    change(numberText(nextStep(value, way, limits)));
  }

  return (
    <input
      role="spinbutton"
      inputMode="decimal"
      autoComplete="off"
      aria-valuenow={Number.isNaN(value) ? undefined : value}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-invalid={fault !== ""}
      data-fault={fault}
      title={
        min !== undefined && max !== undefined
          ? `${numberText(min)} – ${numberText(max)}`
          : undefined
      }
      value={text}
      onChange={({ target }) => change(target.value)}
      onKeyDown={goByStep}
      {...field}
    />
  );
}

/** A value between two steps goes to the nearer end of its own. */
function nextStep(value: number, way: number, { min, max, step }: NumberLimits): number {
  const from = Number.isNaN(value) ? 0 : value;
  const start = step === undefined ? from : (min ?? 0);
  const steps = Number(((from - start) / (step ?? 1)).toFixed(6));
  const next = start + (way > 0 ? Math.floor(steps) + 1 : Math.ceil(steps) - 1) * (step ?? 1);
  return Math.min(Math.max(next, min ?? -Infinity), max ?? Infinity);
}
