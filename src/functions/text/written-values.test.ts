import { expect, test } from "vitest";
import { americanSpelling } from "../../workbook/formats/local-spelling";
import { writtenNumber } from "./written-values";

test.each([
  ["1,250.00", 1250],
  ["$12.00", 12],
  ["-$ 5", -5],
  ["15 %", 0.15],
  ["%15", 0.15],
  ["12,50 €", 12.5],
  ["1.250,00", 1250],
  ["1 250.50", 1250.5],
  [" 42", 42],
  [".5", 0.5],
  ["7:30", 0.3125],
  ["9:15 PM", 0.885416666666667],
  ["1:02.35", 62.35 / 86_400],
  ["1:02,35", 62.35 / 86_400],
  ["01:01:02.350", 3662.35 / 86_400],
  ["2024-01-31", 45322],
  ["2024-01-31 18:00", 45322.75],
  ["2024-01-31T18:00", 45322.75],
  ["31.1.2024", 45322],
  ["2024.01.31.", 45322],
  ["2024. 1. 31.", 45322],
  ["1/31/2024", 45322],
  ["1/31/24", 45322],
  ["31.01.24", 45322],
  ["1/31/87", 31808],
  ["1/1/2024", 45292], // the same day in every country
  ["Jan 31, 2024", 45322],
  ["31 January 2024", 45322],
])("%j means %d", (text, number) => {
  const written = writtenNumber(text, false);
  expect(written).toMatchObject({ number: expect.closeTo(number, 12) as number });
});

test.each(["5/6/2024", "5/6/24"])("the day of %s is unclear", (text) => {
  expect(writtenNumber(text, false)).toBe("unclear date");
});

test.each([
  ...["007", "+49 171 123456", "0171 1234567", "(555) 123-4567", "555-1234"],
  ...[
    "1.",
    "1.2.3",
    "2024.1.31",
    "5.1.26",
    "12-34",
    "3/4",
    "30/2/2024",
    "31.2.2024",
    "13:15 PM",
    "7:75",
    "7:75.5",
  ],
  ...["Room 5", "A1", "MARCH1", "2 Marbles 2024"],
  ...["", "%", "5 apples", "March 2024", "xyz 5, 2024", "1,2,3", "99¢"],
])("%j is no amount", (text) => {
  expect(writtenNumber(text, false)).toBeUndefined();
});

test("2009.12.25 is a day where people write it so, and otherwise a code", () => {
  const inFilesOf = (language: string) =>
    writtenNumber("2009.12.25", false, { ...americanSpelling, language, dateSign: "." });
  expect(inFilesOf("hu-HU")).toMatchObject({ number: 40_172 });
  expect(inFilesOf("en-US")).toBeUndefined();
});

test.each(["25,50 $", "$ 25.50", "9,975 %", "(1 200,50 €)"])(
  "%s leaves no bare blank in its number format, which others take for thousands",
  (text) => {
    const { code } = writtenNumber(text, false) as { code: string };
    expect(code.replace(/"[^"]*"/g, "")).toMatch(/^[^ ]+$/);
  },
);
