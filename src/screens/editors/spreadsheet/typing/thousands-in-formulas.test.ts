import { expect, test } from "vitest";
import { spellingIn } from "../../../../workbook/formats/local-spelling";
import { misreadThousand } from "./thousands-in-formulas";

const taken = "This formula takes 1.250 for 1,25. Write 1250 if you mean that.";

test.each([
  ["de-DE", "=1.250+300", taken],
  ["de-DE", '=SUMIF(A2:A9,">1.250")', taken],
  ["de-DE", '=COUNTIF(A2:A9,">1,125")', "This formula takes 1,125 for 1125. Write 1.125."],
  ["de-DE", '=A1*1.125&TEXT(A2,"0.000")', ""],
  ["de-DE", "='Konto 1.250'!A1*2", ""],
  ["en-US", "=1.250+300", ""],
])("in %s, of %s is said: %s", (language, formula, sentence) => {
  expect(misreadThousand(formula, spellingIn(language))).toBe(sentence);
});
