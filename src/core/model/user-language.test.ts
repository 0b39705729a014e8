import { expect, test } from "vitest";
import { formatLanguage, languagesOfBrowsers } from "./user-language";

test.each([
  [{ LANG: "de_AT.UTF-8" }, "de-AT"],
  [{ LANG: "en_US.UTF-8", LC_TIME: "de_DE.UTF-8" }, "de-DE"],
  [{ LANG: "fr_FR@euro", LC_ALL: "C.UTF-8" }, "fr-FR"], // where its own isn't installed
  [{ LANG: "de_DE.UTF-8", LC_TIME: "en_DK.UTF-8" }, "en-SE"], // 2027-01-05
  [{ LANG: "nn_NO.UTF-8" }, "nb-NO"], // browsers know Norwegian, but not this one
  [{ LANG: "is_IS.UTF-8" }, "en-GB"],
  [{ LANG: "bs_BA.UTF-8" }, "hr-BA"], // 5. 1. 2027. and 12,50 KM
  [{ LANG: "xx" }, "en-US"],
  [{ LANG: "C" }, undefined],
])("with %j, dates are written as in %s", (environment, language) => {
  expect(formatLanguage(environment)).toBe(language);
});

test("numbers are written as their own setting says, whatever dates look like", () => {
  const environment = { LANG: "en_US.UTF-8", LC_TIME: "en_DK.UTF-8" };
  expect(formatLanguage(environment, "LC_NUMERIC")).toBe("en-US");
  expect(formatLanguage({ ...environment, LC_NUMERIC: "de_CH" }, "LC_NUMERIC")).toBe("de-CH");
  expect(formatLanguage({ LANG: "fr_CH.UTF-8" }, "LC_NUMERIC")).toBe("de-CH"); // 1'250.50
  expect(formatLanguage({ LANG: "en_ZA.UTF-8" }, "LC_NUMERIC")).toBe("en-GB"); // R1,250.50
});

test.each([
  ["is_IS", "1.500,5"],
  ["mk_MK", "1.500,5"],
  ["ka_GE", "1 500,5"],
  ["my_MM", "1,500.5"],
])("browsers don't know the language of %s, and its numbers are written %s", (LANG, written) => {
  const language = formatLanguage({ LANG }, "LC_NUMERIC")!;
  expect(languagesOfBrowsers).toContain(new Intl.Locale(language).language);
  expect((1500.5).toLocaleString(language).replace(/\s/, " ")).toBe(written);
});
