import { expect, test } from "vitest";
import { spellingIn } from "../../../workbook/formats/local-spelling";
import { cellWithText } from "./written-texts";

function valuesIn(language: string, texts: readonly string[]) {
  const spelling = spellingIn(language);
  return texts.map((text) => cellWithText(text, {}, false, spelling).value);
}

test.each([
  [
    "de-DE",
    ["1,789", "2.500", "7,125%", "1,250 €", "1/2/2026", "13/2/2026", "10.2025", "1:25.000"],
  ],
  ["en-GB", ["1/2/2026", "13/2/2026 8:30"]],
  ["ja-JP", ["05/06/07"]],
])("in %s, a macro may mean something else than its user with %j", (language, texts) => {
  expect(valuesIn(language, texts)).toEqual(texts);
});

const secondOfJanuary = 46_024;

test.each([
  ["de-DE", ["1.5", "12,50", "0,999", "1.250,00"], ["1.5", "12.50", "0.999", 1250]],
  ["de-DE", ["2026-01-02", "02.01.2026"], [secondOfJanuary, secondOfJanuary]],
  ["en-GB", ["1,250", "2026-01-02"], [1250, secondOfJanuary]],
  ["en-US", ["1,250", "1/2/2026"], [1250, secondOfJanuary]],
  ["fr-FR", ["2.500"], ["2.500"]],
])("in %s, %j are %j", (language, texts, values) => {
  expect(valuesIn(language, texts)).toEqual(values);
});
