import { expect, test } from "vitest";
import { calculated } from "./testing/small-workbook";

test.each([
  ["XOR(TRUE,1)", false],
  ['XOR(TRUE,"FALSE")', false], // a text that isn't empty is true
  ["XOR()", false],
  ['IFBLANK(A9,"none")', "none"],
  ["IFBLANK(0,5)", 0],
  ['HOUR("2024-01-15T10:30")', 10],
  ['MINUTE("2024-01-15T10:30")', 30],
  ['WEEKDAY("2024-01-15T10:30")', 2],
  ['HOUR("x")', "#NUM!"],
  ['DATEDIF("2024-01-01","2024-03-01","d")', 60],
  ['DATEDIF("2024-01-01","2024-03-01","M")', 2],
  ['DATEDIF("2024-03-01","2024-01-01","YD")', -60],
  ['EDATE("2024-01-31T14:30",1)', "2024-03-02"], // runs over the end of February
  ['EOMONTH("2024-01-15T14:30",0)', "2024-01-31"],
  ['EOMONTH("x",0)', "#ERROR!"],
  ["MODE(3,1,2)", 1],
  ["MODE(2.5,1.5)", 2.5],
  ["MODE(-1,5,-1,5)", 5],
  ['MODE("3 apples",3)', 3],
  ['MODE(TRUE,"")', "#NUM!"],
  ["PERCENTILE(A1:A4,0.5,99)", 2.5],
  ["PERCENTILE(A1:A4,1.5)", "#NUM!"],
  ['PERCENTILE(A1:A4,"x")', "#NUM!"],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: { A1: 4, A2: 1, A3: 3, A4: 2 } })).toBe(expected);
});

test("chance keeps within its limits and looks at no argument that it doesn't need", () => {
  const die = calculated("=RANDBETWEEN(1.9,6.9)") as number;
  expect([1, 2, 3, 4, 5, 6]).toContain(die);
  expect(calculated("=RAND(1/0)")).toBeLessThan(1);
  expect(calculated("=RAND()=RAND()")).toBe(false);
});
