import { expect, test } from "vitest";
import { formatting } from "./formatting";

test("keeps what was asked for, ready for Office parts", () => {
  const format = { bold: false, color: "#28ab9c", font: "Arial", size: 10.5, wrap: true };
  expect(formatting(format)).toEqual({ bold: false, color: "28AB9C", font: "Arial", size: 10.5 });
  expect(formatting()).toEqual({});
});

test.each<[unknown, string]>([
  [[], "Invalid formatting"],
  [{ bold: 1 }, "Invalid font style"],
  [{ fill: "#fff" }, "Use a six-digit color"],
  [{ font: "A<b>" }, "Invalid font name"],
  [{ size: 5.9 }, "Font size must be 6–96"],
  [{ size: null }, "Font size must be 6–96"],
  [{ align: "middle" }, "Invalid alignment"],
  [{ numberFormat: "custom" }, "Invalid number format"],
])("refuses %j", (format, sentence) => {
  expect(() => formatting(format)).toThrow(sentence);
});
