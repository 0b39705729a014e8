import { expect, test } from "vitest";
import { spellingIn } from "../../../../workbook/formats/local-spelling";
import { misreadFormat } from "./formats-in-formulas";

test.each([
  ['TEXT(A1,"0,00")', "0,00", "0.00"],
  ['"Total "&TEXT(SUM(A1:A9),"€ #.##0,00")', "€ #.##0,00", "€ #,##0.00"],
  ['TEXT(A1,"#.##0")', "#.##0", "#,##0"],
  ['IF(A1>0,TEXT(A1,"# ##0,00 kr."),"0,00")', "# ##0,00 kr.", "#,##0.00\\ kr."],
])("who writes decimal commas reads how TEXT takes the format in %s", (formula, read, meant) => {
  const said = `This formula reads "${read}" as Americans do. Write "${meant}".`;
  expect(misreadFormat(`=${formula}`, spellingIn("nl-NL"))).toBe(said);
  expect(misreadFormat(`=${formula}`, spellingIn("en-US"))).toBe("");
});

test.each(['TEXT(A1,"#,##0.00")', 'TEXT(A1,"0,000.0")', 'IF(A1=0,"0,00",TEXT(A1,"0.00"))'])(
  "%s is meant",
  (formula) => expect(misreadFormat(`=${formula}`, spellingIn("nl-NL"))).toBe(""),
);
