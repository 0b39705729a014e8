import { expect, test } from "vitest";
import { formatLanguage } from "./user-language";

test.each([
  [{ LANG: "de_AT.UTF-8" }, "de-AT"],
  [{ LANG: "en_US.UTF-8", LC_TIME: "de_DE.UTF-8" }, "de-DE"],
  [{ LANG: "fr_FR@euro", LC_ALL: "C.UTF-8" }, "fr-FR"], // where its own isn't installed
  [{ LANG: "nn_NO.UTF-8" }, "nb-NO"], // browsers know Norwegian, but not this one
  [{ LANG: "is_IS.UTF-8" }, "en-GB"],
  [{ LANG: "eu_ES.UTF-8" }, "es-ES"],
  [{ LANG: "xx" }, "en-US"],
  [{ LANG: "C" }, undefined],
])("with %j, dates are written as in %s", (environment, language) => {
  expect(formatLanguage(environment)).toBe(language);
});

test("numbers are written as their own setting says, whatever dates look like", () => {
  const environment = { LANG: "en_US.UTF-8", LC_TIME: "de_DE.UTF-8" };
  expect(formatLanguage(environment, "LC_NUMERIC")).toBe("en-US");
  expect(formatLanguage({ ...environment, LC_NUMERIC: "de_CH" }, "LC_NUMERIC")).toBe("de-CH");
});
