// @vitest-environment jsdom
import { expect, test } from "vitest";
import { checkFields } from "./check-fields";

test.each([
  [`<input required>`, "Fill in this field."],
  [`<input type="number" min="2" value="1">`, "Enter 2 or more."],
  [`<input type="number" max="1000" value="1001">`, "Enter 1,000 or less."],
  [`<input type="number" min="0" step="1" value="1.5">`, "Enter a whole number."],
  [`<input type="date" min="2026-05-02" value="2026-05-01">`, "Enter May 2, 2026 or later."],
  [`<input type="number" min="2" value="1" data-untouched>`, ""],
])("%s says “%s”, until it is right", (html, hint) => {
  const form = document.createElement("form");
  form.innerHTML = html;
  const field = form.querySelector("input")!;
  expect(checkFields(form)).toBe(hint === "");
  expect(hint ? field.validationMessage : "").toBe(hint);
  field.value = field.type === "date" ? "2026-05-03" : "3";
  expect(checkFields(form)).toBe(true);
});
