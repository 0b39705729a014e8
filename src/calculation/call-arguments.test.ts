import { expect, test } from "vitest";
import { argumentTexts } from "./call-arguments";

test.each([
  ["1, ,2", ["1", "", "2"]],
  [",", ["", ""]],
  [" ", []],
  ['"a,b",(1,2)', ['"a,b"', "(1,2)"]],
  ["Sales[a,b],[x,y]", ["Sales[a,b]", "[x,y]"]],
  ["Sales[it's],Sales[5\" (or],1", ["Sales[it's]", 'Sales[5" (or]', "1"]],
  ["'Bob''s, Ann'!A1,2", ["'Bob''s, Ann'!A1", "2"]],
])("the arguments %s", (text, expected) => {
  expect(argumentTexts(text)).toEqual(expected);
});

test.each(['"a', "(1", "1)", "1)(", "[", "]"])("%s is left open", (text) => {
  expect(() => argumentTexts(text)).toThrow("#VALUE!");
});
