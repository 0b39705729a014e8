import { expect, test } from "vitest";
import { spellingIn } from "../../../workbook/formats/local-spelling";
import { numberText, typedNumber } from "./typed-number";

test.each([
  ["de-DE", "18,5", 18.5],
  ["de-DE", "18.5", 18.5], // as on some number pads
  ["de-DE", "1.250", 1250],
  ["de-DE", "1.250,5", 1250.5],
  ["en-US", "18,5", 18.5],
  ["en-US", "1,250", 1250],
  ["en-US", "0,125", 0.125],
  ["en-US", "1,050.05", 1050.05],
  ["en-US", "-007.050", -7.05],
  ["en-US", ".05", 0.05],
  ["fr-FR", "1 250,5", 1250.5],
  ["de-CH", "-,5", -0.5],
  ["en-US", "1.2.3", NaN],
  ["en-US", "1e5", NaN],
  ["en-US", "", NaN],
])("in %s, “%s” is %d", (language, text, number) => {
  expect(typedNumber(text, spellingIn(language))).toBe(number);
});

test("a field shows what can be typed there", () => {
  expect(numberText(1250.1234, spellingIn("de-DE"))).toBe("1250,123");
});
