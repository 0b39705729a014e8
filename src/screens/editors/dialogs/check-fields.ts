// The hints at fields that are wrong. The browser has hints of its own, but in the language of the
// user's system, while all words of this window are English.

import { numberLanguage } from "../../../core/model/user-language";
import { localFormat } from "../../date-and-time";
import { typedNumber } from "./typed-number";

// Fields for dates count by this calendar, also where another one is usual, as in Iran.
const calendar = "gregory";
const day = localFormat({ calendar, dateStyle: "medium" });
const dateAndTime = localFormat({ calendar, dateStyle: "medium", timeStyle: "short" });

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

export type NumberLimits = {
  min?: number | undefined;
  max?: number | undefined;
  /** Absent, any number between the limits will do. */
  step?: number | undefined;
  /** True when left out. */
  required?: boolean | undefined;
};

/** Shows a hint at the first field that is wrong. */
export function checkFields(form: HTMLFormElement): boolean {
  for (const field of form.querySelectorAll<Field>("input, select, textarea")) {
    const hint = hintFor(field);
    field.setCustomValidity(hint);
    if (!hint) continue;
    field.addEventListener("input", () => field.setCustomValidity(""), { once: true });
    // The browser takes away a hint that comes while a key is still being pressed.
    setTimeout(() => field.reportValidity());
    return false;
  }
  return true;
}

function hintFor(field: Field): string {
  field.setCustomValidity(""); // of the last check
  if (field.disabled) return "";
  if (field.dataset.fault) return field.dataset.fault; // as number fields know themselves
  if (field.checkValidity()) return "";
  const { badInput, rangeUnderflow, rangeOverflow } = field.validity;
  const { min, max } = field as HTMLInputElement;
  if (badInput) return "This date isn’t complete, or doesn’t exist.";
  if (rangeUnderflow) return `Enter ${writtenDate(min)} or later.`;
  if (rangeOverflow) return `Enter ${writtenDate(max)} or earlier.`;
  return "Fill in this field.";
}

/** What is wrong with a number as it is typed. */
export function numberFault(text: string, { min, max, step, required }: NumberLimits): string {
  if (text.trim() === "") return required === false ? "" : "Fill in this field.";
  const number = typedNumber(text);
  if (Number.isNaN(number)) return "Enter a number.";
  if (min !== undefined && number < min) return `Enter ${written(min)} or more.`;
  if (max !== undefined && number > max) return `Enter ${written(max)} or less.`;
  if (step === undefined || isWhole((number - (min ?? 0)) / step)) return "";
  return step === 1 ? "Enter a whole number." : `Enter a number in steps of ${written(step)}.`;
}

const isWhole = (steps: number) => Math.abs(steps - Math.round(steps)) < 1e-6;

const written = (number: number) =>
  number.toLocaleString(numberLanguage, { maximumFractionDigits: 6 });

/** A day, or a day with its time, as people write it. */
function writtenDate(value: string): string {
  if (value.includes("T")) return dateAndTime.format(new Date(value));
  return day.format(new Date(`${value}T00:00`));
}
