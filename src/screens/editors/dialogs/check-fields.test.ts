// @vitest-environment jsdom
import { expect, test } from "vitest";
import { checkFields, numberFault } from "./check-fields";

test.each([
  [`<input required>`, "Fill in this field."],
  [`<input data-fault="Enter a number.">`, "Enter a number."],
  [`<input type="date" min="2026-05-02" value="2026-05-01">`, "Enter May 2, 2026 or later."],
])("%s says “%s”, until it is right", (html, hint) => {
  const form = document.createElement("form");
  form.innerHTML = html;
  const field = form.querySelector("input")!;
  expect(checkFields(form)).toBe(hint === "");
  expect(hint ? field.validationMessage : "").toBe(hint);
  field.value = field.type === "date" ? "2026-05-03" : "3";
  delete field.dataset.fault;
  expect(checkFields(form)).toBe(true);
});

test.each([
  ["1", { min: 2 }, "Enter 2 or more."],
  ["1001", { max: 1000 }, "Enter 1,000 or less."],
  ["0", { min: 0.000_001 }, "Enter 0.000001 or more."],
  ["1.5", { min: 0, step: 1 }, "Enter a whole number."],
  ["0.3", { min: 0, step: 0.1 }, ""],
  ["0.35", { min: 0, step: 0.1 }, "Enter a number in steps of 0.1."],
  ["1 cm", {}, "Enter a number."],
  ["", {}, "Fill in this field."],
  ["", { required: false }, ""],
])("of “%s” with %o is said “%s”", (text, limits, fault) => {
  expect(numberFault(text, limits)).toBe(fault);
});
