import { expect, test } from "vitest";
import { chartSvg, drawChart } from "./chart-picture";

const series = (...values: (number | null)[]) => ({
  labels: values.map((_, row) => `Row ${row}`),
  series: [{ name: "Sales", values }],
});
const count = (picture: string, part: string) => picture.split(part).length - 1;

test("values that are all zero still get a scale and thin columns", () => {
  const picture = drawChart({ type: "bar", name: "Nothing" }, series(0, 0));
  for (const label of ["0", "0.25", "0.5", "0.75", "1"])
    expect(picture).toContain(`>${label}</text>`);
  expect(picture).toContain('y="283" width="243" height="0.4"');
});

test("negative columns hang from the zero line", () => {
  const picture = drawChart({ type: "bar", name: "Losses" }, series(-4));
  expect(picture).toContain('y="48" width="487" height="235"');
});

test("a gap cuts a line in two, and a lone value is a dot", () => {
  const picture = drawChart({ type: "line", name: "Visits" }, series(1, 2, null, 3));
  expect(count(picture, "<polyline")).toBe(2);
  expect(count(picture, '<circle cx="593.75" cy="48"')).toBe(1);
});

test("at most ten categories are labelled", () => {
  const picture = drawChart({ type: "line", name: "Days" }, series(...Array(11).fill(1)));
  expect(picture.match(/>Row \d+</g)).toEqual([0, 2, 4, 6, 8, 10].map((row) => `>Row ${row}<`));
});

test("a half slice takes the short way round", () => {
  const picture = drawChart({ type: "pie", name: "Shares" }, series(1, 1, 2));
  expect(picture).toContain("M 240 174 L 240 59 A 115 115 0 0 1 355 174 Z");
  expect(count(picture, "0 1 1")).toBe(0);
});

test("a lone value fills the pie, and no value says so", () => {
  const lone = drawChart({ type: "pie", name: "One" }, series(0, 5, null));
  expect(lone).toContain('<circle cx="240" cy="174" r="115" fill="#cf6929"/>');
  const none = drawChart({ type: "pie", name: "None" }, series(0, null));
  expect(none).toContain("No non-zero values");
  expect(none).toContain(">Row 1</text>");
});

test("names can't break out of the picture", () => {
  const picture = drawChart({ type: "bar", name: '<b>"&' }, series(1));
  expect(count(picture, "&lt;b&gt;&quot;&amp;")).toBe(3);
});

test("a long label is never cut inside a character", () => {
  const data = { labels: [`${"x".repeat(11)}😀`], series: [{ name: "Sales", values: [1] }] };
  expect(drawChart({ type: "bar", name: "Moods" }, data)).toContain(`>${"x".repeat(11)}</text>`);
});

test("rows that the filter hides are in no chart", () => {
  const rows = ["Month", "Jan", "Feb"].map((value, at) => [`A${at + 1}`, { value }]);
  const sheet = {
    name: "Sheet1",
    cells: Object.fromEntries([...rows, ["B2", { value: 5 }], ["B3", { value: 7 }]]),
    autoFilter: {
      ref: "A1:B3",
      columns: [{ column: 1, operator: "greaterThan" as const, values: ["6"] }],
    },
  };
  const chart = { type: "bar" as const, name: "Sales", ref: "A1:B3" };
  const picture = chartSvg({ kind: "workbook", sheets: [sheet] }, 0, chart);
  expect(picture.match(/Jan|Feb/g)).toEqual(["Feb"]);
});
