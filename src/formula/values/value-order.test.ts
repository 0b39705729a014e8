import { expect, test } from "vitest";
import { calculated } from "../../calculation/testing/small-workbook";
import { firstDigits, isSameNumber, numberKeys } from "./same-number";

const cells = {
  ...{ A1: 4.35, A2: 1.1, A3: 5.45, A4: "=A1+A2", A5: 5.46 },
  ...{ B1: "Äpfel", B2: "Zander", B3: "Mai", B4: "10", B5: "9" },
};

test.each([
  ["A1+A2=A3", true],
  ["A1+A2<>A3", false],
  ["A1+A2>A3", false],
  ["A1+A2<=A3", true],
  ["A1+A2<A5", true],
  ["(A1+A2)/3=A1/3+A2/3", true],
  ["COUNTIF(A1:A5,A3)", 2],
  ["COUNTIF(A1:A5,A1+A2)", 2],
  ['COUNTIF(A1:A5,"<>"&A3)', 3],
  ['COUNTIF(A1:A5,">"&A3)', 1],
  ['COUNTIFS(A1:A5,A1+A2,A1:A5,">=5.45")', 2],
  ["MATCH(A1+A2,A1:A5,0)", 3],
  ["XMATCH(A1+A2,A1:A5,0,-1)", 4],
  ["SWITCH(A4,5.45,1,2)", 1],
  ["900719925474099=900719925474098", false], // whole numbers are exact
  ["0.30000000000001=0.3", false],
  ["1/83000000=0", false],
  ['"x"*1<>5', "#NUM!"], // no number, and so neither equal nor unequal
  ['B1>"Z"', true], // in every language
  ['"a"="ä"', false],
  ['"a"<"ä"', true],
  ["B4<B5", true], // digits in texts are characters
  ['COUNTIF(B1:B5,"<M")', 2],
  ['COUNTIF(B1:B5,">=mai")', 3],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

test.each([
  ['A2="weiß"', true],
  ['COUNTIF(A1:A3,"weiß")', 2],
  ['SUMIF(A1:A3,"Weiss",B1:B3)', 10],
  ['SUMIFS(B1:B3,A1:A3,"Wei?",B1:B3,">0")', 22],
  ['COUNTIF(A1:A3,"*ss")', 1],
  ['COUNTIF(A1:A3,"<>weiß")', 1],
  ['MATCH("weiß",A1:A3,0)', 2],
  ['VLOOKUP("Wei?",A1:B3,2,FALSE)', 20],
  ['XMATCH("*ß",A1:A3,2)', 2],
  ['SWITCH(A2,"Weiss",1,"WEIß",2)', 2],
])("Weiss and Weiß are two people: %s is %j", (formula, expected) => {
  const people = { A1: "Weiss", A2: "Weiß", A3: "WEIß", B1: 10, B2: 20, B3: 2 };
  expect(calculated(`=${formula}`, { Sheet1: people })).toBe(expected);
});

test("equal numbers share a key", () => {
  for (let cents = 1; cents < 100_000; cents += 7)
    for (const scale of [1e-300, 0.01, 1 / 3, 1e305]) {
      const number = cents * scale;
      const other = number * (1 - 2 ** -49);
      expect(isSameNumber(number, other)).toBe(true);
      expect(numberKeys(number)).toContain(firstDigits(other));
    }
});
