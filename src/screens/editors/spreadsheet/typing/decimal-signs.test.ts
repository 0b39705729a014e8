import { expect, test } from "vitest";
import { spellingIn } from "../../../../workbook/formats/local-spelling";
import { decimalKeyText } from "./decimal-signs";

const german = spellingIn("de-DE");

test.each([
  [".", "12", ","],
  [",", "=A1*1", "."],
  ["Delete", "12", "Delete"],
])(
  "the decimal key of a German number pad with “%s” types behind “%s” “%s”",
  (key, text, typed) => {
    expect(decimalKeyText({ code: "NumpadDecimal", key }, text, german)).toBe(typed);
  },
);
