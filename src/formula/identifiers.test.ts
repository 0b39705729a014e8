import { expect, test } from "vitest";
import { gridCellReference, reservedWorkbookName } from "./identifiers";

test.each([
  ["XFD1048576", { col: 16_383, row: 1_048_575, address: "XFD1048576" }],
  ["$b$012", { col: 1, row: 11, address: "B12" }],
  ["XFE1", undefined],
  ["A0", undefined],
  ["A1048577", undefined],
  ["AAAA1", undefined],
  ["A1:B2", undefined],
])("gridCellReference(%s) is %j", (text, expected) => {
  expect(gridCellReference(text)).toEqual(expected);
});

test.each([
  "r1c1",
  "R99999999C99999999",
  "RC",
  "R5C",
  "R10",
  "C5",
  "c",
  "true",
  "A1",
  "$A$1",
  "_XLNM.Print_Area",
  "R12Total",
  "C16385",
])("%s can't be a defined name", (name) => expect(reservedWorkbookName(name)).toBe(true));

test.each(["R0C1", "R1.5", "R12.5", "Total", "C16385x", "Sales2024", "TRUEST", "Ré1"])(
  "%s can be a defined name",
  (name) => expect(reservedWorkbookName(name)).toBe(false),
);
