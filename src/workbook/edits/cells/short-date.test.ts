import { expect, test } from "vitest";
import { spellingIn } from "../../formats/local-spelling";
import { formatFromCode } from "../../formats/number-format";
import { wholeDate } from "./short-date";

const year = new Date().getFullYear();
const heading = { value: "Day", type: "text" } as const;
const cellLike = (code: string) => ({ value: 46_000, format: formatFromCode(code) });

test.each([
  ["nl-NL", "d-m-yyyy", "7-1", `7-1-${year}`],
  ["nl-NL", "d-m-yyyy", "31 dec", "31 dec"],
  ["pl-PL", "dd.mm.yyyy", "07.01", `07.01.${year}`],
  ["sv-SE", "yyyy-mm-dd", "01-07", `${year}-01-07`],
  ["sv-SE", "yyyy-mm-dd", "7/1", `7/1/${year}`],
  ["en-US", "m/d/yyyy", "1/7", `1/7/${year}`],
])("in %s, below or over %s, %s is a day and shows its year", (language, code, text, whole) => {
  const typing = { spelling: spellingIn(language) };
  const date = cellLike(code);
  for (const cells of [{ above: date, heading }, { before: date }])
    expect(wholeDate(text, cells, typing)).toEqual({ text: whole, code });
  const left = { value: "Flat", type: "text" } as const;
  expect(wholeDate(text, { above: date, heading: date, left }, typing)).toEqual({
    text: whole,
    code,
  });
  expect(wholeDate(text, { above: date, heading, left }, typing)).toBe(undefined);
  expect(wholeDate(text, { above: date }, typing)).toBe(undefined); // maybe the result of a match
  expect(wholeDate(text, { left: cellLike(code) }, typing)).toBe(undefined); // maybe a flat
});

test.each([
  ["nl-NL", "d-m-yyyy", "31-2"],
  ["nl-NL", "d-m-yyyy", "7-1-2026"],
  ["nl-NL", "d mmm", "7-1"], // as somebody chose
  ["nl-NL", "0.00", "7-1"],
  ["de-CH", "dd.mm.yyyy", "7.1"], // a number there
  ["en-US", "mmm yy", "Room 12"],
])("in %s, below %s, %s is what it is elsewhere", (language, code, text) => {
  const typing = { spelling: spellingIn(language) };
  expect(wholeDate(text, { above: cellLike(code), heading }, typing)).toBe(undefined);
});
