// The hints at fields that are wrong. The browser has hints of its own, but in the language of the
// user's system, while all words of this window are English.

import { localFormat } from "../../date-and-time";

// Fields for dates count by this calendar, also where another one is usual, as in Iran.
const calendar = "gregory";
const day = localFormat({ calendar, dateStyle: "medium" });
const dateAndTime = localFormat({ calendar, dateStyle: "medium", timeStyle: "short" });

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/**
 * Shows a hint at the first field that is wrong. A field that nobody touched is never wrong: files
 * hold values that no step of a field would reach.
 */
export function checkFields(form: HTMLFormElement): boolean {
  for (const field of form.querySelectorAll<Field>("input, select, textarea")) {
    field.setCustomValidity(""); // of the last check
    if ("untouched" in field.dataset || field.checkValidity()) continue;
    field.setCustomValidity(hintFor(field));
    field.addEventListener("input", () => field.setCustomValidity(""), { once: true });
    field.reportValidity();
    return false;
  }
  return true;
}

function hintFor(field: Field): string {
  const { badInput, rangeUnderflow, rangeOverflow, stepMismatch } = field.validity;
  const { type, min, max, step } = field as HTMLInputElement;
  const isNumber = type === "number";
  if (badInput) return isNumber ? "Enter a number." : "This date isn’t complete, or doesn’t exist.";
  if (rangeUnderflow) return `Enter ${written(min)} or ${isNumber ? "more" : "later"}.`;
  if (rangeOverflow) return `Enter ${written(max)} or ${isNumber ? "less" : "earlier"}.`;
  if (stepMismatch && step === "1") return "Enter a whole number.";
  if (stepMismatch) return `Enter a number in steps of ${written(step)}.`;
  return "Fill in this field.";
}

/** A number, a day, or a day with its time, as people write it. */
function written(value: string): string {
  if (value.includes("T")) return dateAndTime.format(new Date(value));
  if (/^\d+-/.test(value)) return day.format(new Date(`${value}T00:00`));
  return Number(value).toLocaleString();
}
